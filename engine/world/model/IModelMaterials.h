#pragma once

#include "engine/math3d/Color.h"

#include <optional>

namespace kivo::render {
class IMaterial;
class IMaterialGroup;
class IParamTable;
} // namespace kivo::render

namespace kivo::world {

// The transparent modes that are used for fading, and the alpha of an opaque model.
inline constexpr int kOpaqueMode = 1, kBlendedMode = 2, kAlphaTestMode = 3;
inline constexpr int kFullAlpha = 255;

// The appearance of a model. No function here affects other models.
class IModelMaterials {
public:
    virtual render::IMaterialGroup &GetMaterialGroup() = 0;
    // The material may be shared with similar models, until the material group is changed. Null if there is none.
    virtual render::IMaterial *GetSubMaterial(uint32_t submesh) const = 0;
    // Sets the macro on all materials that declare it.
    virtual void SetMacro(const char *name, const char *value) = 0;

    // The setters change all materials. The getters return the value of the first one, if there is one.
    virtual void SetBlendMode(int mode) = 0;
    virtual std::optional<int> GetBlendMode() const = 0;
    virtual void SetAlpha(int alpha) = 0;
    virtual std::optional<int> GetAlpha() const = 0;
    // If true, the model writes its alpha into a render target.
    virtual void SetRTModel(bool writesAlpha) = 0;
    virtual bool IsRTModel() const = 0;

    // These are flags of the model's node. Without a node they are false.
    virtual void SetCastShadow(bool casts) = 0;
    virtual bool IsCastShadow() const = 0;
    virtual void SetReceiveShadow(bool receives) = 0;
    virtual bool IsReceiveShadow() const = 0;
    virtual void SetDecalReceivable(bool receives) = 0;
    virtual bool IsDecalReceivable() const = 0;
    // If false, fog does not cull the model.
    virtual void SetFogEnable(bool enable) = 0;
    virtual bool IsFogEnable() const = 0;

    // Switches an extended technique, such as an outline or a glow. The kinds are those of render::ext; others are
    // ignored.
    virtual void ShowExtTechnique(int32_t kind, bool on) = 0;
    // Returns the model's own parameters for a technique, which are kept while it is off. Null until it has been shown.
    virtual render::IParamTable *SetExtTechniqueVar(int32_t kind) = 0;

    // No shader reads these values. A model with the color enabled is not batched.
    virtual void EnableRendererColor(bool enable) = 0;
    virtual void SetRendererColor(math3d::Color32 color) = 0;
    virtual void SetRendererOption(bool option) = 0;

protected:
    ~IModelMaterials() = default;
};

} // namespace kivo::world
