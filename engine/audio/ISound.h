#pragma once

#include "engine/audio/SoundTypes.h"
#include "engine/math3d/Forward.h"

namespace kivo::audio {

// One playable instance of a loaded sound file. Made by the audio service. Main thread only.
class ISound {
public:
    // Stops and deletes the sound.
    virtual void Release() = 0;
    virtual uint32_t GetKey() const = 0;   // hash of the name
    virtual uint32_t GetFlags() const = 0; // SoundFlag bits
    virtual bool PlaySound() = 0;          // starts from the beginning
    virtual void Stop() = 0;
    virtual void SetPaused(bool paused) = 0;
    virtual bool IsPlaying() const = 0;
    virtual void Update() = 0;
    virtual uint32_t GetLength() const = 0; // in milliseconds
    virtual float GetFrequency() = 0;       // in Hz
    virtual void SetFrequency(float frequency) = 0;
    virtual float GetVolume() const = 0; // 0 to 1
    virtual void SetVolume(float volume) = 0;
    virtual int32_t GetPriority() const = 0; // 0 is the highest, 256 the lowest
    virtual void SetPriority(int32_t priority) = 0;
    virtual void Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) = 0;
    // Returns false if the sound is not 3D.
    virtual bool Get3DMinMaxDistance(float &min, float &max) const = 0;
    virtual const char *GetName() const = 0;
    virtual void SetMute(bool mute) = 0;

protected:
    virtual ~ISound() = default;
};

} // namespace kivo::audio
