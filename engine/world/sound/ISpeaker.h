#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/space/ISpaceObject.h"

namespace kivo {
class GeoObject;
}
namespace kivo::audio {
class ISound;
}

namespace kivo::world {

// These values are stored in scene files. Any other value counts as None.
enum class AreaType : int32_t { None = -1, Sphere = 0, Cylinder = 1, Box = 2 };

// Plays sounds at the position of its node: one sound file, and an event or a music cue in each of two slots. If the
// speaker has an area, it is the ambience of its scene while the listener is inside.
class ISpeaker : public ISpaceObject {
public:
    // For any other slot, the functions do nothing and return false or null.
    static constexpr uint32_t kMainSlot = 0, kEffectSlot = 1, kSlotCount = 2;

    // Both clear the slot first. That is all that an empty name does. A resource with an extension is a sound file,
    // which is loaded with `soundFlags` (bits of audio::SoundFlag). Any other resource is an event. `area` is only used
    // for a 2D event in the main slot of a speaker without an area.
    virtual bool Load(uint32_t slot, const char *resource, uint32_t soundFlags, AreaType area) = 0;
    virtual bool LoadCue(uint32_t slot, const char *name) = 0;
    virtual const char *GetEventName(uint32_t slot) const = 0;
    virtual const char *GetCueName(uint32_t slot) const = 0;
    // The sound file. Loading something else replaces it, in either slot.
    virtual audio::ISound *GetSound() const = 0;

    virtual void Play() = 0;
    virtual void Stop() = 0;
    virtual bool IsPlaying() const = 0;
    // Takes effect with the next move of the node.
    virtual void SetVelocity(const math3d::Vector3 &velocity) = 0;

    virtual uint32_t GetSoundFlags() const = 0;
    // A sound file keeps the flags with which it was loaded. Logs an error if `flags` would change it from 2D to 3D or
    // back, and gives a 3D sound without an area a sphere.
    virtual void SetSoundFlags(uint32_t flags) = 0;
    virtual bool Is3D() const = 0;

    // The area is a shape of size 1, which is transformed by the node.
    virtual void SetAreaType(AreaType type) = 0;
    virtual GeoObject *GetArea() const = 0;
};

} // namespace kivo::world
