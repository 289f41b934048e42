#pragma once

#include "engine/render/resource/ITexture.h"

#include <cstdint>
#include <memory>

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common

namespace kivo::render {

// What a stage does is the sum of one value of each group. Scripts know the numbers.
enum TextureStageCode : uint32_t {
    // The colour that it takes. A source texture also gives its alpha, a colour has its own.
    TSOP_ZERO = 0x00,
    TSOP_TEXTURE = 0x10,
    TSOP_COLOR = 0x20,
    TSOP_MUL_COLOR = 0x30,  // texture times colour
    TSOP_CHANGE_HSL = 0x40, // texture with another hue, saturation and lightness
    TSOP_MUL_MATRIX = 0x50, // texture times matrix
    // What becomes of the target's colour.
    TSBLEND_RGB_NONE = 0x000,
    TSBLEND_RGB_COPY = 0x100,
    TSBLEND_RGB_LERP = 0x200, // by the source's alpha
    TSBLEND_RGB_ADD = 0x300,
    TSBLEND_RGB_MUL = 0x400,
    // And of its alpha.
    TSBLEND_A_NONE = 0x0000,
    TSBLEND_A_COPY = 0x1000,
    TSBLEND_A_MUL = 0x2000,
    TSBLEND_A_MAX = 0x3000,
};

// Names for the usual sums. AddStage takes either.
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

// Composes a texture from others on the CPU, stage by stage: each draws a rectangle of the target. The parameters of a
// stage are its source (0) and what changes that (1); a setter refuses, with an error in the log, what the stage does
// not take there. For one thread.
class ITextureShader {
public:
    virtual ~ITextureShader() = default;

    // An empty region is as large as the source. False when it reaches over the target, or the type is none.
    virtual bool AddStage(uint32_t typeOrCode, const math3d::IntRect &region) = 0;
    virtual void ClearStages() = 0;
    virtual void SetTarget(ITexture *texture) = 0;

    virtual void SetTextureParam(int32_t stage, int32_t param, ITexture *texture) = 0;
    virtual void SetColorParam(int32_t stage, int32_t param, const float (&rgba)[4]) = 0;
    virtual void SetColorParamU32(int32_t stage, int32_t param, uint32_t argb) = 0;
    virtual void SetFloatParam(int32_t stage, int32_t param, float value) = 0;
    // Row by row, for [red green blue 1] from 0 to 1.
    virtual void SetMatrixParam(int32_t stage, int32_t param, const float (&matrix)[16]) = 0;
    // Turns to add to the hue, factors for saturation and lightness.
    virtual void SetHSLParam(int32_t stage, int32_t param, const float (&hsl)[3]) = 0;

    // Runs all stages. With a priority and a place for a task, the task takes stages and target along, for the caller
    // to start and release, and the shader is empty again. False when it ran and had no target that it can write.
    virtual bool Execute(common::AsyncPriority priority = {}, common::AsyncData **task = nullptr) = 0;
};

std::unique_ptr<ITextureShader> CreateTextureShader();

} // namespace kivo::render
