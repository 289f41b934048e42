#pragma once

#include "engine/render/material/IMaterial.h"

#include <span>

namespace kivo::render {

class ParamValue;
enum class ShaderSemantic : int32_t;

// One layer of overrides over all materials of a group. Where two layers override the same thing the higher one wins;
// their alpha factors multiply. An override that shows gives the group materials of its own, so nobody else is touched.
// Lives as long as its group; main thread only.
class IMaterialController {
public:
    // "file::technique"; there is only kind 1. Both are false when it is the override already.
    virtual bool LoadTechnique(int32_t kind, const char *key) = 0;
    virtual bool SetTechnique(ITechnique *technique) = 0; // null: none
    // Shows after the group's RebuildTechniques, so that several macros cost one technique.
    virtual void SetMacro(const char *name, const char *value) = 0;
    virtual bool HasMacro(std::string_view name) const = 0;    // with any value
    virtual void SetTransparentMode(TransparentMode mode) = 0; // Unset: none
    virtual TransparentMode GetTransparentMode() const = 0;
    virtual void SetAlpha(float factor) = 0;
    virtual float GetAlpha() const = 0;

    // Values of parameters, by name or by material semantic. One of another type or size is replaced; a material whose
    // technique has no such parameter does not show it.
    virtual bool SetBool(const char *name, bool value) = 0;
    virtual bool SetInt(const char *name, int32_t value) = 0;
    virtual bool SetFloat(const char *name, float value) = 0;
    virtual bool SetVector3(const char *name, const math3d::Vector3 &value) = 0;
    virtual bool SetVector4(const char *name, std::span<const float, 4> value) = 0;
    virtual bool SetVector4BySemantic(ShaderSemantic semantic, std::span<const float, 4> value) = 0;
    virtual bool SetMatrix(const char *name, const math3d::Matrix &value) = 0;
    virtual bool SetMatrixBySemantic(ShaderSemantic semantic, const math3d::Matrix &value) = 0;
    virtual bool SetFloatArray(const char *name, std::span<const float> values) = 0;
    virtual bool SetVector4Array(const char *name, std::span<const float> values) = 0; // four floats a row
    virtual bool SetTexture(const char *name, ITexture *texture) = 0;
    virtual bool SetTextureBySemantic(ShaderSemantic semantic, ITexture *texture) = 0;
    virtual bool SetTextureByPath(const char *name, const char *path) = 0;
    // The texture of a target of the post-process pipeline, which gets the clear colour. False when there is none.
    virtual bool SetRenderTargetTexture(const char *name, const char *target, uint32_t clearColour) = 0;
    // Borrowed until the next change of this layer; null when it has none.
    virtual const ParamValue *FindParam(const char *name) const = 0;
    virtual const ParamValue *FindParamBySemantic(ShaderSemantic semantic) const = 0;

    // The technique, and the named floats, four-vectors and textures.
    virtual void CopyTo(IMaterialController &other) const = 0;
    // Takes all of this layer back.
    virtual void Reset() = 0;

protected:
    virtual ~IMaterialController() = default;
};

} // namespace kivo::render
