#pragma once

#include "engine/math3d/Color.h"

#include <optional>

namespace kivo::render {
class IMaterial;
class IMaterialGroup;
class IParamTable;
} // namespace kivo::render

namespace kivo::world {

// The materials' transparent modes that fading knows, and the alpha of what hides all behind it.
inline constexpr int kOpaqueMode = 1, kBlendedMode = 2, kAlphaTestMode = 3;
inline constexpr int kFullAlpha = 255;

// How a model looks. No operation here shows on another model.
class IModelMaterials {
public:
    virtual render::IMaterialGroup &GetMaterialGroup() = 0;
    // Shared with like models until the group has been changed. Null when there is none.
    virtual render::IMaterial *GetSubMaterial(uint32_t submesh) const = 0;
    // On those of its materials that declare it.
    virtual void SetMacro(const char *name, const char *value) = 0;

    // The setters reach every material; the getters ask the first, if there is one.
    virtual void SetBlendMode(int mode) = 0;
    virtual std::optional<int> GetBlendMode() const = 0;
    virtual void SetAlpha(int alpha) = 0;
    virtual std::optional<int> GetAlpha() const = 0;
    // It writes its alpha into a render target.
    virtual void SetRTModel(bool writesAlpha) = 0;
    virtual bool IsRTModel() const = 0;

    // These are flags of its node, and false without one.
    virtual void SetCastShadow(bool casts) = 0;
    virtual bool IsCastShadow() const = 0;
    virtual void SetReceiveShadow(bool receives) = 0;
    virtual bool IsReceiveShadow() const = 0;
    virtual void SetDecalReceivable(bool receives) = 0;
    virtual bool IsDecalReceivable() const = 0;
    // Off: the fog does not cull it.
    virtual void SetFogEnable(bool enable) = 0;
    virtual bool IsFogEnable() const = 0;

    // An outline, a glow: the kinds of render::ext. Nothing happens for one that there is not.
    virtual void ShowExtTechnique(int32_t kind, bool on) = 0;
    // The model's own values for it, which stay while it is off. Null until it has been shown.
    virtual render::IParamTable *SetExtTechniqueVar(int32_t kind) = 0;

    // No shader reads these; a model that has the colour switched on is not batched.
    virtual void EnableRendererColor(bool enable) = 0;
    virtual void SetRendererColor(math3d::Color32 color) = 0;
    virtual void SetRendererOption(bool option) = 0;

protected:
    ~IModelMaterials() = default;
};

} // namespace kivo::world
