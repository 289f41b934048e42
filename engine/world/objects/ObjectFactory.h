#pragma once

#include "engine/world/objects/IObjectFactory.h"
#include "engine/world/space/UniqueNameGenerator.h"

#include <vector>

namespace kivo::world {

class ISpaceObject;

// Base class of all factories. Names new objects, and keeps a list of the existing ones.
class ObjectFactory : public IObjectFactory {
public:
    const char *GetTypeName() const final { return typeName_; }
    uint32_t GetTypeId() const final;
    bool DeleteReleased() override { return false; }
    void Shutdown() override;

    int GetLiveCount() const { return liveCount_; }
    // Called by every object when it is released.
    void RemoveLive(ISpaceObject &object);

protected:
    // If `namePrefix` is null, new objects keep their default name.
    explicit ObjectFactory(const char *typeName, const char *namePrefix = nullptr)
        : typeName_(typeName), names_(namePrefix) {}
    ~ObjectFactory() = default;

    // Names a new object and adds it to the list.
    void Adopt(ISpaceObject &object);
    // Called by Shutdown if there are objects left, before it releases them.
    virtual void ReportLeaks() {}

    // Visits the objects in the order of their creation. Skips those that are created or destroyed meanwhile.
    template <class Visit>
    void ForEachLive(Visit visit) {
        for (size_t i = 0, count = live_.size(); i < count; ++i)
            if (ISpaceObject *object = live_[i]) visit(*object);
    }

private:
    const char *typeName_;
    UniqueNameGenerator names_;
    std::vector<ISpaceObject *> live_; // an object knows its index; null where one was removed
    int liveCount_ = 0;
    bool isShuttingDown_ = false; // Shutdown is looping over live_
};

} // namespace kivo::world
