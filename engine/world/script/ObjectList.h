#pragma once

#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {

template <uint32_t... typeIds>
bool IsOfKind(ISpaceObject &object) {
    return ((object.GetTypeId() == typeIds) || ...);
}

// Collects the results of a query for a script. Keeps wrappers instead of pointers, because creating a list or tuple
// may start the garbage collector, which may run any script code.
class ObjectList final : public IObjectQuery {
public:
    explicit ObjectList(bool (*isWanted)(ISpaceObject &object)) : isWanted_(isWanted) {}

    bool Visit(ISpaceObject &object, int) override {
        if (!isWanted_(object)) return true;
        if (python::Ref wrapper = PySpaceObject::Wrap(object)) wrappers_.push_back(std::move(wrapper));
        return true;
    }
    python::Ref ToList() const { return python::ListOf(wrappers_); }

private:
    bool (*isWanted_)(ISpaceObject &object);
    std::vector<python::Ref> wrappers_;
};

} // namespace kivo::world
