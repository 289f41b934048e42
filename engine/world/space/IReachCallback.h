#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::python {
class Visitor;
}

namespace kivo::world {

// What a move-to calls on arrival, with whatever the script wants handed back. It has one owner.
class IReachCallback {
public:
    // May run script code; the world never calls it in the middle of an operation (see GraphOperation).
    virtual void Release() = 0;
    // `target` is the wrapper of the object that has arrived, borrowed.
    virtual void Invoke(_object *target) = 0;
    virtual bool IsSame(const void *callable) const = 0;
    virtual void VisitScripts(python::Visitor &visit) = 0;

protected:
    ~IReachCallback() = default;
};

} // namespace kivo::world
