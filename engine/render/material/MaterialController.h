#pragma once

#include "engine/render/effect/IParamValue.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/material/IMaterialController.h"

#include <functional>
#include <vector>

namespace kivo::render {

class MaterialGroup;

// Stores the overrides of one layer. The group combines all layers, and applies them to its materials.
class MaterialController final : public IMaterialController {
public:
    struct Macro {
        std::string name, value;
    };
    // Returns the texture of the post-process target `name`, and sets the target's clear color. Null if there is none.
    using TargetFinder = std::function<ITexture *(const char *name, uint32_t clearColor)>;

    // Set by the post-process pipeline while it has targets.
    static void SetTargetFinder(TargetFinder finder);

    explicit MaterialController(MaterialGroup &group) : group_(group) {}

    bool LoadTechnique(int32_t kind, const char *key) override;
    bool SetTechnique(ITechnique *technique) override;
    void SetMacro(const char *name, const char *value) override;
    bool HasMacro(std::string_view name) const override;
    void SetTransparentMode(TransparentMode mode) override;
    TransparentMode GetTransparentMode() const override { return mode_; }
    void SetAlpha(float factor) override;
    float GetAlpha() const override { return alpha_; }

    bool SetBool(const char *name, bool value) override;
    bool SetInt(const char *name, int32_t value) override;
    bool SetFloat(const char *name, float value) override;
    bool SetVector3(const char *name, const math3d::Vector3 &value) override;
    bool SetVector4(const char *name, std::span<const float, 4> value) override;
    bool SetVector4BySemantic(ShaderSemantic semantic, std::span<const float, 4> value) override;
    bool SetMatrix(const char *name, const math3d::Matrix &value) override;
    bool SetMatrixBySemantic(ShaderSemantic semantic, const math3d::Matrix &value) override;
    bool SetFloatArray(const char *name, std::span<const float> values) override;
    bool SetVector4Array(const char *name, std::span<const float> values) override;
    bool SetTexture(const char *name, ITexture *texture) override;
    bool SetTextureBySemantic(ShaderSemantic semantic, ITexture *texture) override;
    bool SetTextureByPath(const char *name, const char *path) override;
    bool SetRenderTargetTexture(const char *name, const char *target, uint32_t clearColor) override;
    const ParamValue *FindParam(const char *name) const override { return Find(name); }
    const ParamValue *FindParamBySemantic(ShaderSemantic semantic) const override { return Find(semantic); }

    void CopyTo(IMaterialController &other) const override;
    void Reset() override;

    // Like Reset, for a group that creates its materials again afterwards.
    void Clear();
    bool HasOverrides() const;
    ITechnique *GetTechnique() const { return technique_.get(); }
    const std::vector<Macro> &GetMacros() const { return macros_; }
    const std::vector<RuntimeParamValuePtr> &GetValues() const { return values_; }

private:
    RuntimeParamValue *Find(ParamKey key) const;
    template <class Setter>
    bool Set(ParamKey key, ParamValueType type, uint32_t count, Setter setter);
    bool SetFloats(ParamKey key, ParamValueType type, std::span<const float> values);
    bool SetTextureValue(ParamKey key, ITexture *texture);

    MaterialGroup &group_;
    TechniquePtr technique_;
    std::vector<Macro> macros_;
    TransparentMode mode_ = TransparentMode::Unset;
    float alpha_ = 1;
    std::vector<RuntimeParamValuePtr> values_; // shared with the materials' tables
};

} // namespace kivo::render
