#pragma once

#include "engine/render/resource/ITextureShader.h"

#include <array>
#include <variant>

namespace kivo::image {
class SurfaceData;
}

namespace kivo::render {

// One stage of a texture shader. Pixels are 0xAARRGGBB.
struct TextureStage {
    using Color = std::array<float, 4>;   // red, green, blue, alpha
    using Matrix = std::array<float, 16>; // row by row
    using HSL = std::array<int32_t, 3>;   // 32768 is 1
    using Param = std::variant<std::monostate, TexturePtr, Color, Matrix, HSL>;

    uint32_t code = 0;
    math3d::IntRect region; // an empty one is as large as the source
    Param params[2];        // of the kinds that the code takes, or not set
};

// The type of a parameter. The values are indices in TextureStage::Param.
enum class StageParamKind : size_t { None, Texture, Color, Matrix, HSL };

// Returns the code of a type; a code stays as it is. False if it is neither.
bool FindStageCode(uint32_t typeOrCode, uint32_t &code);
StageParamKind GetStageParamKind(uint32_t code, int32_t param);

// Draws into `region`, which must be inside the target. Both pictures are PF_A8R8G8B8. The source has the size of the
// region, and is null for stages without a texture.
void RunStage(const TextureStage &stage, const math3d::IntRect &region, const image::SurfaceData *source,
              image::SurfaceData &target);

} // namespace kivo::render
