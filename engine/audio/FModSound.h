#pragma once

#include "engine/loading/SharedObject.h"
#include "platform/sound/Sound.h"

namespace kivo::audio {

// A loaded sound file, shared by the sounds that play it in the same mode. The audio service keeps it for as long as it
// has references.
class FModSound final : public SharedObject {
public:
    FModSound(platform::sound::SoundPtr sound, uint32_t flags)
        : SharedObject(ResType::Sound), sound(std::move(sound)), flags(flags) {}
    ~FModSound() override = default;

    // The service alone destroys it.
    void Release() override { DecRef(); }

    platform::sound::SoundPtr sound; // none once the sound layer has ended
    const uint32_t flags;            // those of the first request
};

} // namespace kivo::audio
