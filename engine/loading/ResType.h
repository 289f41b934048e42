#pragma once

#include <cstdint>

namespace kivo {

// Types of resources. These values are used by scripts and stored in recordings.
enum class ResType : uint32_t {
    Unknown = 0, // for requests: depends on the file extension
    Texture = 16,
    Effect = 17,
    Material = 18,
    MaterialGroup = 19,
    TextureGroup = 20,
    Scene = 32,
    Mesh = 33,
    SkeletalAnim = 34,
    Sfx = 35,
    Compound = 37,
    Sound = 64,
    SoundEvent = 65,
};

} // namespace kivo
