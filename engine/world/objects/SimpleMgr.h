#pragma once

#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/objects/ObjectNameMap.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

// A manager that is only an index of names. Base class of the managers of individual types.
class SimpleMgr : public IObjectMgr {
public:
    // If `typeId` is given, objects of other types are refused.
    explicit SimpleMgr(const char *typeName, uint32_t typeId = TypeId::kNone) : typeName_(typeName), objects_(typeId) {}

    void Release() final { delete this; }
    const char *GetObjType() const final { return typeName_; }
    ISpaceObject *FindObject(const char *name) const final { return objects_.Find(name); }
    int GetObjectCount() const final { return objects_.GetCount(); }
    void QueryObjects(IObjectQuery &query, const char *name = nullptr) final {
        GraphOperation operation;
        objects_.Query(query, name);
    }
    bool AddObject(ISpaceObject *object) override { return objects_.Add(object); }
    bool RemoveObject(ISpaceObject *object) override { return objects_.Remove(object); }
    void Update() override {}

protected:
    // Calls a member function on all visible objects.
    template <class Object, class... Parameters>
    void ForEachVisible(void (Object::*operation)(Parameters...), std::type_identity_t<Parameters>... values) {
        ObjectQuery query([&](ISpaceObject &object, int) {
            if (auto &own = static_cast<Object &>(object); own.IsVisible()) (own.*operation)(values...);
        });
        objects_.Query(query, nullptr);
    }

private:
    const char *typeName_;
    ObjectNameMap objects_;
};

} // namespace kivo::world
