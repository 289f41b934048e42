#pragma once

#include "engine/world/objects/IObjectFactory.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/space/UniqueNameGenerator.h"

namespace kivo::world {

class ISpaceObject;

// What the factories of all kinds share: the names of new objects, and the registry of those that live.
class ObjectFactory : public IObjectFactory {
public:
    const char *GetTypeName() const final { return typeName_; }
    uint32_t GetTypeId() const final;
    bool DeleteReleased() override { return false; }
    void Shutdown() override;

    int GetLiveCount() const { return live_.GetCount(); }
    // Every object calls it when it is released.
    void Forget(ISpaceObject &object) { live_.Remove(&object); }

protected:
    // Without a prefix, new objects keep the name that all begin with.
    explicit ObjectFactory(const char *typeName, const char *namePrefix = nullptr)
        : typeName_(typeName), names_(namePrefix) {}
    ~ObjectFactory() = default;

    // Names a new object and enters it.
    void Adopt(ISpaceObject &object);
    // Before Shutdown releases what is left, if anything is.
    virtual void ReportLeaks() {}

    OrderedSet<ISpaceObject> live_;

private:
    const char *typeName_;
    UniqueNameGenerator names_;
};

} // namespace kivo::world
