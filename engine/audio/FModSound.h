#pragma once

#include "engine/loading/SharedObject.h"
#include "platform/InputFile.h"
#include "platform/sound/Sound.h"

#include <optional>

namespace kivo::audio {

// Identifies a version of a file. Only known for files that the game itself can write, such as recordings.
using FileState = std::optional<platform::FileIdentity>;
FileState LookAt(const char *name);

// A loaded sound file, shared by all sounds that play it in the same mode. The audio service keeps it as long as it has
// references.
class FModSound final : public SharedObject {
public:
    FModSound(platform::sound::SoundPtr sound, uint32_t flags, const FileState &file)
        : SharedObject(ResType::Sound), sound(std::move(sound)), flags(flags), file(file) {}
    ~FModSound() override = default;

    // Only the audio service can delete this object.
    void Release() override { DecRef(); }

    platform::sound::SoundPtr sound; // null after the sound layer has ended
    const uint32_t flags;            // flags of the first request
    const FileState file;
};

} // namespace kivo::audio
