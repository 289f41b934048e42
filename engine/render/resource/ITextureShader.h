#pragma once

#include "engine/render/resource/ITexture.h"

#include <cstdint>
#include <memory>

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common

namespace kivo::render {

// The code of a stage is the sum of one value from each of these three groups. Scripts use these values.
enum TextureStageCode : uint32_t {
    // The source color. A texture or color also provides the source alpha.
    TSOP_ZERO = 0x00,
    TSOP_TEXTURE = 0x10,
    TSOP_COLOR = 0x20,
    TSOP_MUL_COLOR = 0x30,  // texture times color
    TSOP_CHANGE_HSL = 0x40, // texture with another hue, saturation and lightness
    TSOP_MUL_MATRIX = 0x50, // texture times matrix
    // How the source changes the color of the target.
    TSBLEND_RGB_NONE = 0x000,
    TSBLEND_RGB_COPY = 0x100,
    TSBLEND_RGB_LERP = 0x200, // by the source's alpha
    TSBLEND_RGB_ADD = 0x300,
    TSBLEND_RGB_MUL = 0x400,
    // How the source changes the alpha of the target.
    TSBLEND_A_NONE = 0x0000,
    TSBLEND_A_COPY = 0x1000,
    TSBLEND_A_MUL = 0x2000,
    TSBLEND_A_MAX = 0x3000,
};

// Names for common codes. AddStage accepts both.
enum TextureStageType : uint32_t {
    TSOP_NONE,
    TSOP_COPY,
    TSOP_COPY_RGB,
    TSOP_LERP_TEX,
    TSOP_ADD_COLOR,
    TSOP_MUL_COLOR_LERP,
    TSOP_CHANGE_HSL_LERP,
    TSOP_MUL_MATRIX_LERP,
    TSOP_CUSTOM = 0xFFFF, // a stage that does nothing
};

// Composes a texture from others on the CPU, in stages that each draw a rectangle of the target. Parameter 0 of a stage
// is its source, parameter 1 changes the source. If a stage does not take such a parameter, the setter logs an error
// and does nothing. Not thread-safe.
class ITextureShader {
public:
    virtual ~ITextureShader() = default;

    // An empty region has the size of the source. False if the region is not inside the target, or if there is no such
    // type.
    virtual bool AddStage(uint32_t typeOrCode, const math3d::IntRect &region) = 0;
    virtual void ClearStages() = 0;
    virtual void SetTarget(ITexture *texture) = 0;

    virtual void SetTextureParam(int32_t stage, int32_t param, ITexture *texture) = 0;
    virtual void SetColorParam(int32_t stage, int32_t param, const float (&rgba)[4]) = 0;
    virtual void SetColorParamU32(int32_t stage, int32_t param, uint32_t argb) = 0;
    virtual void SetFloatParam(int32_t stage, int32_t param, float value) = 0;
    // Row by row. Transforms the row vector [red green blue 1], with colors from 0 to 1.
    virtual void SetMatrixParam(int32_t stage, int32_t param, const float (&matrix)[16]) = 0;
    // The first value is added to the hue, in turns. The others are factors for saturation and lightness.
    virtual void SetHSLParam(int32_t stage, int32_t param, const float (&hsl)[3]) = 0;

    // Runs all stages. With a priority and a `task`, creates a task for that instead, which the caller starts and
    // releases. The task takes over stages and target, and the shader is empty afterwards. False if it has run the
    // stages, but the target is missing or cannot be written.
    virtual bool Execute(common::AsyncPriority priority = {}, common::AsyncData **task = nullptr) = 0;
};

std::unique_ptr<ITextureShader> CreateTextureShader();

} // namespace kivo::render
