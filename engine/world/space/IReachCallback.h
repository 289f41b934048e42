#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::python {
class Visitor;
}

namespace kivo::world {

// The callback of ISpaceNode::MoveTo, with the arguments that the script wants to get back. Has one owner.
class IReachCallback {
public:
    // May run script code, so the world never calls it during a GraphOperation.
    virtual void Release() = 0;
    // `target` is a borrowed reference to the wrapper of the object that has arrived.
    virtual void Invoke(_object *target) = 0;
    virtual bool IsSame(const void *callable) const = 0;
    virtual void VisitScripts(python::Visitor &visit) = 0;

protected:
    ~IReachCallback() = default;
};

} // namespace kivo::world
