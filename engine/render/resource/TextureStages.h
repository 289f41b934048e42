#pragma once

#include "engine/render/resource/ITextureShader.h"

#include <array>
#include <variant>

namespace kivo::image {
class SurfaceData;
}

namespace kivo::render {

// One step of a texture shader. Pixels are 0xAARRGGBB.
struct TextureStage {
    using Color = std::array<float, 4>;   // red, green, blue, alpha
    using Matrix = std::array<float, 16>; // row by row
    using HSL = std::array<int32_t, 3>;   // 32768 is 1
    using Param = std::variant<std::monostate, TexturePtr, Color, Matrix, HSL>;

    uint32_t code = 0;
    math3d::IntRect region; // an empty one is as large as the source
    Param params[2];        // of the kinds that the code takes, or not set
};

// What a parameter is, by its place in TextureStage::Param.
enum class StageParamKind : size_t { None, Texture, Color, Matrix, HSL };

// The sum that a type stands for; false when it is none.
bool FindStageCode(uint32_t typeOrCode, uint32_t &code);
StageParamKind GetStageParamKind(uint32_t code, int32_t param);

// Draws into a region that lies in the target. Both pictures are of PF_A8R8G8B8; the source is as large as the region,
// and null for stages without a texture.
void RunStage(const TextureStage &stage, const math3d::IntRect &region, const image::SurfaceData *source,
              image::SurfaceData &target);

} // namespace kivo::render
