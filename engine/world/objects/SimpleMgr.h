#pragma once

#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/objects/ObjectNameMap.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

// A manager that is a name index and no more. Those of the kinds derive from it.
class SimpleMgr : public IObjectMgr {
public:
    // With a type id, objects of other kinds are refused.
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
    // Calls an operation of its kind on all objects that are shown.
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
