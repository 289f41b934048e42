#pragma once

#include <cstdint>

namespace kivo {

// Kinds of resources. The numbers are the scripts' and the record files'.
enum class ResType : uint32_t {
    Unknown = 0, // requests: found by the file's extension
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
