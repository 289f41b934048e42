#pragma once

#include <cstdint>

namespace kivo::world {

// Makes the objects of one kind, for all scenes. Lives until the process ends.
class IObjectFactory {
public:
    virtual const char *GetTypeName() const = 0;
    virtual uint32_t GetTypeId() const = 0;
    // Deletes the objects whose deletion its kind puts off; false when there were none.
    virtual bool DeleteReleased() = 0;
    // When the world ends: releases the objects that are still alive.
    virtual void Shutdown() = 0;

protected:
    ~IObjectFactory() = default;
};

} // namespace kivo::world
