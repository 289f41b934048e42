#pragma once

#include "engine/world/objects/IObjectFactory.h"
#include "engine/world/space/UniqueNameGenerator.h"

#include <vector>

namespace kivo::world {

class ISpaceObject;

// What the factories of all kinds share: the names of new objects, and the registry of those that live.
class ObjectFactory : public IObjectFactory {
public:
    const char *GetTypeName() const final { return typeName_; }
    uint32_t GetTypeId() const final;
    bool DeleteReleased() override { return false; }
    void Shutdown() override;

    int GetLiveCount() const { return liveCount_; }
    // Every object calls it when it is released.
    void Forget(ISpaceObject &object);

protected:
    // Without a prefix, new objects keep the name that all begin with.
    explicit ObjectFactory(const char *typeName, const char *namePrefix = nullptr)
        : typeName_(typeName), names_(namePrefix) {}
    ~ObjectFactory() = default;

    // Names a new object and enters it.
    void Adopt(ISpaceObject &object);
    // Before Shutdown releases what is left, if anything is.
    virtual void ReportLeaks() {}

    // In the order of their making; what goes meanwhile is left out.
    template <class Visit>
    void ForEachLive(Visit visit) {
        for (size_t i = 0, count = live_.size(); i < count; ++i)
            if (ISpaceObject *object = live_[i]) visit(*object);
    }

private:
    const char *typeName_;
    UniqueNameGenerator names_;
    std::vector<ISpaceObject *> live_; // each knows its slot; null where one was
    int liveCount_ = 0;
    bool isShuttingDown_ = false; // and walks over them
};

} // namespace kivo::world
