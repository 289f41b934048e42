#pragma once

#include <cstdint>

namespace kivo::world {

// Creates the objects of one type, for all scenes. Never destroyed.
class IObjectFactory {
public:
    virtual const char *GetTypeName() const = 0;
    virtual uint32_t GetTypeId() const = 0;
    // Deletes objects whose deletion was postponed. False if there were none.
    virtual bool DeleteReleased() = 0;
    // Called when the world shuts down. Releases the objects that still exist.
    virtual void Shutdown() = 0;

protected:
    ~IObjectFactory() = default;
};

} // namespace kivo::world
