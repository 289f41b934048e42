#pragma once

#include "engine/render/material/IMaterial.h"

#include <span>

namespace kivo::render {

class ParamValue;
enum class ShaderSemantic : int32_t;

// One layer of overrides for all materials of a group. If two layers override the same thing, the higher one wins;
// alpha factors are multiplied. If an override makes a difference, the group gets its own copies of the materials, so
// that no other object changes. Exists as long as its group. Main thread only.
class IMaterialController {
public:
    // `key` is "file::technique", and `kind` must be 1. Both return false if this is already the override.
    virtual bool LoadTechnique(int32_t kind, const char *key) = 0;
    virtual bool SetTechnique(ITechnique *technique) = 0; // null: no override
    // Takes effect with the group's RebuildTechniques, so that several macros need only one new technique.
    virtual void SetMacro(const char *name, const char *value) = 0;
    virtual bool HasMacro(std::string_view name) const = 0;    // with any value
    virtual void SetTransparentMode(TransparentMode mode) = 0; // Unset: no override
    virtual TransparentMode GetTransparentMode() const = 0;
    virtual void SetAlpha(float factor) = 0;
    virtual float GetAlpha() const = 0;

    // Override parameters by name or by material semantic. An override with another type or size is replaced. Materials
    // whose technique has no such parameter do not change.
    virtual bool SetBool(const char *name, bool value) = 0;
    virtual bool SetInt(const char *name, int32_t value) = 0;
    virtual bool SetFloat(const char *name, float value) = 0;
    virtual bool SetVector3(const char *name, const math3d::Vector3 &value) = 0;
    virtual bool SetVector4(const char *name, std::span<const float, 4> value) = 0;
    virtual bool SetVector4BySemantic(ShaderSemantic semantic, std::span<const float, 4> value) = 0;
    virtual bool SetMatrix(const char *name, const math3d::Matrix &value) = 0;
    virtual bool SetMatrixBySemantic(ShaderSemantic semantic, const math3d::Matrix &value) = 0;
    virtual bool SetFloatArray(const char *name, std::span<const float> values) = 0;
    virtual bool SetVector4Array(const char *name, std::span<const float> values) = 0; // four floats per row
    virtual bool SetTexture(const char *name, ITexture *texture) = 0;
    virtual bool SetTextureBySemantic(ShaderSemantic semantic, ITexture *texture) = 0;
    virtual bool SetTextureByPath(const char *name, const char *path) = 0;
    // Uses the texture of a post-process target, and sets the clear color of the target. Returns false if there is
    // none.
    virtual bool SetRenderTargetTexture(const char *name, const char *target, uint32_t clearColor) = 0;
    // Valid until the next change of this layer. Null if there is no such override.
    virtual const ParamValue *FindParam(const char *name) const = 0;
    virtual const ParamValue *FindParamBySemantic(ShaderSemantic semantic) const = 0;

    // Copies the technique, and the floats, Vector4s, and textures that were set by name.
    virtual void CopyTo(IMaterialController &other) const = 0;
    // Removes all overrides of this layer.
    virtual void Reset() = 0;

protected:
    virtual ~IMaterialController() = default;
};

} // namespace kivo::render
