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

// Scene files know the numbers. Any other is as None.
enum class AreaType : int32_t { None = -1, Sphere = 0, Cylinder = 1, Box = 2 };

// Sounds from the place of its node: one sound file, and in each of two slots an event or a music cue. With an area it
// is its scene's ambience while the listener stands inside.
class ISpeaker : public ISpaceObject {
public:
    // For any other slot nothing happens, and the answer is false or null.
    static constexpr uint32_t kMainSlot = 0, kEffectSlot = 1, kSlotCount = 2;

    // Both empty the slot first, and an empty name does no more. A resource with an extension is a sound file, with
    // these bits of audio::SoundFlag; any other is an event. The area goes to a main event without a place.
    virtual bool Load(uint32_t slot, const char *resource, uint32_t soundFlags, AreaType area) = 0;
    virtual bool LoadCue(uint32_t slot, const char *name) = 0;
    virtual const char *GetEventName(uint32_t slot) const = 0;
    virtual const char *GetCueName(uint32_t slot) const = 0;
    // Whatever is loaded next takes the file's place, in either slot.
    virtual audio::ISound *GetSound() const = 0;

    virtual void Play() = 0;
    virtual void Stop() = 0;
    virtual bool IsPlaying() const = 0;
    // Counts from the next move on.
    virtual void SetVelocity(const math3d::Vector3 &velocity) = 0;

    virtual uint32_t GetSoundFlags() const = 0;
    // Only checks them: a file keeps the flags that it was loaded with.
    virtual void SetSoundFlags(uint32_t flags) = 0;
    virtual bool Is3D() const = 0;

    // A shape of size 1, which the node places.
    virtual void SetAreaType(AreaType type) = 0;
    virtual GeoObject *GetArea() const = 0;
};

} // namespace kivo::world
