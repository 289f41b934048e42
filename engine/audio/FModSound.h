#pragma once

#include "engine/loading/SharedObject.h"
#include "platform/InputFile.h"
#include "platform/sound/Sound.h"

#include <optional>

namespace kivo::audio {

// A file as it was when it was looked at. Only those are known that the game may write itself, such as recordings.
using FileState = std::optional<platform::FileIdentity>;
FileState LookAt(const char *name);

// A loaded sound file, shared by the sounds that play it in the same mode. The audio service keeps it for as long as it
// has references.
class FModSound final : public SharedObject {
public:
    FModSound(platform::sound::SoundPtr sound, uint32_t flags, const FileState &file)
        : SharedObject(ResType::Sound), sound(std::move(sound)), flags(flags), file(file) {}
    ~FModSound() override = default;

    // The service alone destroys it.
    void Release() override { DecRef(); }

    platform::sound::SoundPtr sound; // none once the sound layer has ended
    const uint32_t flags;            // those of the first request
    const FileState file;
};

} // namespace kivo::audio
