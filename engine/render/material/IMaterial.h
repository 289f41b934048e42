#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Color.h"
#include "engine/render/material/IMaterialTexTrans.h"

#include <cstddef>
#include <memory>

namespace kivo::common {
class SharedString;
}
namespace kivo::fx {
struct States;
}

namespace kivo::render {

class IParamTable;
class IShaderMacro;
class ITechnique;
class ITexture;

// Files and scripts (TRANSPARENT_MODE_...) use these values. Other values are stored, but select nothing.
enum class TransparentMode : int32_t {
    Unset = 0,        // uses the states of the draw and its technique
    Opaque = 1,       //
    AlphaRZ = 2,      // blended; reads depth
    AlphaTest = 3,    // cut out where alpha is below the reference
    AlphaRWZ = 4,     // blended; reads and writes depth
    BlendAdd = 5,     // added; reads depth
    AlphaRWZTest = 6, // cut out and blended; reads and writes depth
};

// Only stored, for files and scripts. Shaders get their values from the parameter table.
struct LightingMaterial {
    math3d::Color diffuse, ambient, specular, emissive;
    float power = 0;
    bool operator==(const LightingMaterial &) const = default;
};

// The same with colors as 0xAARRGGBB.
struct LightingMaterialColors {
    uint32_t diffuse = 0, ambient = 0, specular = 0, emissive = 0;
    float power = 0;
};

// For batching: equal for materials with the same textures and values.
struct MaterialKey {
    uint64_t first = 0, second = 0;
    auto operator<=>(const MaterialKey &) const = default;
};

// The look of a surface: a technique, the material's own values for the technique's parameters and macros, a few render
// states, and eight texture transforms. Reference-counted. Main thread only, except for AddRef and Release, which any
// thread may call.
//
// The getters for technique, table, and macro set return pointers without a reference. They are null until the material
// has been loaded, and change with the technique, which a texture or a transparent mode can replace. So do not keep
// them, but get them again.
class IMaterial {
public:
    static constexpr size_t kMaxNameLength = 63;
    static constexpr uint32_t kFromFile = 0x80; // a flag: loaded from a file, and shared by its name
    static constexpr uint32_t kTexTransStages = 8;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetDisplayName() const = 0;
    virtual void SetDisplayName(const char *name) = 0;               // cut to kMaxNameLength
    virtual const common::SharedString &GetResourceName() const = 0; // its file; empty without one
    virtual uint32_t GetFlags() const = 0;
    // For the user of the material.
    virtual int32_t GetTag() const = 0;
    virtual void SetTag(int32_t tag) = 0;
    virtual uint8_t GetBlendOption() const = 0;
    virtual void SetBlendOption(uint8_t option) = 0;

    // --- Technique and values

    virtual ITechnique *GetTechnique() const = 0;
    virtual IParamTable *GetParamTable() const = 0;
    virtual IShaderMacro *GetShaderMacro() const = 0;
    // Values and macros are kept if the new technique has them, too. `table` provides values that the old technique did
    // not have. Returns false for null, and for the technique that the material already has.
    virtual bool SetTechnique(ITechnique *technique, const IParamTable *table = nullptr) = 0;
    // `name` is "file::technique", which is looked up for the renderer's shader level. `kind` must be 1.
    virtual bool SetTechniqueByName(int32_t kind, const char *name) = 0;
    // Call after changing the macro set. Switches to the technique that is compiled for it.
    virtual void UpdateTechniqueForMacros() = 0;

    // Return false if there is no such texture parameter.
    virtual bool SetTexture(const char *parameter, ITexture *texture) = 0;
    virtual bool SetTextureFile(const char *parameter, const char *file) = 0;
    virtual ITexture *GetTexture(const char *parameter) const = 0; // without a new reference

    // Features that the technique declares.
    virtual bool IsSHEnabled() const = 0;
    virtual bool IsDeferredEnabled() const = 0;
    virtual bool IsInstanceSupported() const = 0;
    virtual bool IsDynamicGIEnabled() const = 0;
    virtual bool IsCubeLightEnabled() const = 0;

    // --- Lighting. Colors are 0xAARRGGBB.

    virtual const LightingMaterial &GetLightingMaterial() const = 0;
    virtual void SetLightingMaterial(const LightingMaterial &lighting) = 0;
    virtual void SetLightingMaterialColors(const LightingMaterialColors &colors) = 0;
    virtual uint32_t GetDiffuse() const = 0;
    virtual uint32_t GetAmbient() const = 0;
    virtual uint32_t GetEmissive() const = 0;
    virtual uint32_t GetSpecular() const = 0;
    virtual uint32_t GetPower() const = 0;
    virtual void SetDiffuse(uint32_t color) = 0;
    virtual void SetAmbient(uint32_t color) = 0;
    virtual void SetEmissive(uint32_t color) = 0;
    virtual void SetSpecular(uint32_t color) = 0;
    virtual void SetPower(uint32_t power) = 0;

    // --- Render states

    virtual bool GetLightingEnable() const = 0;
    virtual bool GetSpecularEnable() const = 0;
    virtual bool GetVColorEnable() const = 0;
    virtual bool GetCullBack() const = 0;
    virtual void SetLightingEnable(bool on) = 0;
    virtual void SetSpecularEnable(bool on) = 0;
    virtual void SetVColorEnable(bool on) = 0;
    virtual void SetCullBack(bool on) = 0;
    // Both always write to `out`. They return true if the value has ever been set.
    virtual bool GetAlpha(uint8_t &out) const = 0;
    virtual bool GetAlphaRef(uint8_t &out) const = 0;
    virtual void SetAlpha(uint8_t alpha) = 0;
    virtual void SetAlphaRef(uint8_t reference) = 0;

    virtual TransparentMode GetTransparentMode() const = 0;
    // Also sets the technique's ALPHA_TEST_ENABLE, which tells whether the mode cuts out.
    virtual void SetTransparentMode(TransparentMode mode) = 0;
    // The opacity of a fading material, from 0 to 1, in addition to its own alpha and mode. Below 1, opaque materials
    // are drawn blended.
    virtual void SetOpacity(float share) = 0;
    virtual TransparentMode GetDrawnMode() const = 0;
    // True if the technique's first pass switches it on, or if the mode does. Without a mode, depth is written.
    virtual bool IsTransparent() const = 0;
    virtual bool IsDepthWrite() const = 0;
    // Replaces the depth states of the mode, until the mode is set again.
    virtual void SetDepthState(const std::shared_ptr<const fx::States> &states) = 0;

    // --- Texture transforms

    // The transforms of the stages are created when this is first switched on.
    virtual void EnableTexTrans(bool on) = 0;
    virtual bool IsTexTransEnabled() const = 0;
    virtual IMaterialTexTrans *GetTexTrans(uint32_t stage) const = 0; // null if there is none

    // If the stage has no transform, the setters do nothing, and the getters return false.
    void SetTexTransUSpeed(uint32_t stage, float speed) { OnStage(stage, &IMaterialTexTrans::SetUSpeed, speed); }
    void SetTexTransVSpeed(uint32_t stage, float speed) { OnStage(stage, &IMaterialTexTrans::SetVSpeed, speed); }
    void SetTexTransRotateSpeed(uint32_t stage, float speed) {
        OnStage(stage, &IMaterialTexTrans::SetRotateSpeed, speed);
    }
    void SetTexTransRotation(uint32_t stage, float angle, const math3d::Vector2 &center) {
        OnStage(stage, &IMaterialTexTrans::SetRotation, angle, center);
    }
    void SetTexTransUVOffset(uint32_t stage, float u, float v) {
        OnStage(stage, &IMaterialTexTrans::SetUVOffset, u, v);
    }
    void SetTexTransUVScale(uint32_t stage, float u, float v) { OnStage(stage, &IMaterialTexTrans::SetUVScale, u, v); }
    void SetTexTransMirrorRepeat(uint32_t stage, uint8_t bits) {
        OnStage(stage, &IMaterialTexTrans::SetMirrorRepeat, bits);
    }
    bool GetTexTransUSpeed(uint32_t stage, float &out) const {
        return GetFromTexTrans(stage, &IMaterialTexTrans::GetUSpeed, out);
    }
    bool GetTexTransVSpeed(uint32_t stage, float &out) const {
        return GetFromTexTrans(stage, &IMaterialTexTrans::GetVSpeed, out);
    }
    bool GetTexTransRotateSpeed(uint32_t stage, float &out) const {
        return GetFromTexTrans(stage, &IMaterialTexTrans::GetRotateSpeed, out);
    }
    bool GetTexTransRotation(uint32_t stage, float &angle, math3d::Vector2 &center) const {
        return OnStage(stage, &IMaterialTexTrans::GetRotation, angle, center);
    }
    bool GetTexTransUVOffset(uint32_t stage, float &u, float &v) const {
        return OnStage(stage, &IMaterialTexTrans::GetUVOffset, u, v);
    }
    bool GetTexTransUVScale(uint32_t stage, float &u, float &v) const {
        return OnStage(stage, &IMaterialTexTrans::GetUVScale, u, v);
    }
    bool GetTexTransMirrorRepeat(uint32_t stage, uint8_t &out) const {
        return GetFromTexTrans(stage, &IMaterialTexTrans::GetMirrorRepeat, out);
    }

    // --- For drawing (hot path)

    // The states that the transparent mode selects. Null if it leaves the choice to the draw.
    virtual const std::shared_ptr<const fx::States> &GetDepthState() const = 0;
    virtual const std::shared_ptr<const fx::States> &GetBlendState() const = 0;
    // Write "AlphaMtl" and "alphaRef" to the table, as the mode requires. ApplyAlphaRefParam returns true if there is a
    // mode.
    virtual void ApplyAlphaParam() = 0;
    virtual bool ApplyAlphaRefParam() = 0;
    // The stage's transform. Null while transforms are off, and if it changes nothing.
    virtual IMaterialTexTrans *GetActiveTexTrans(uint32_t stage) const = 0;
    // Two bits per stage, from the lowest: whether U, and V, must be sampled with TexAddressMode::Mirror.
    virtual uint32_t GetMirroredStages() const = 0;
    // The bytes, from the highest: technique, light map, diffuse map, alpha reference.
    virtual uint32_t GetSortKey() = 0;
    virtual MaterialKey GetMaterialKey() = 0;
    // True if anything visible has changed since the last call.
    virtual bool TakeChanged() = 0;

    // --- As a whole

    // Resets the lighting values and the states of the mode.
    virtual void Reset(bool releaseTechnique) = 0;
    // Copies render states, lighting, texture transforms, and the values of parameters that both materials have.
    // Technique and mode stay, but the states of the mode are missing until it is set again. `copyExtras` also copies
    // the values that controllers have attached.
    virtual void CopyFrom(const IMaterial &other, bool copyExtras) = 0;
    // The element "Material". If loading fails, the material does not change.
    virtual bool Save(ISerializer &out) const = 0;
    virtual bool Load(ISerializer &in) = 0;

protected:
    virtual ~IMaterial() = default;

private:
    bool OnStage(uint32_t stage, auto operation, auto &...arguments) const {
        IMaterialTexTrans *transform = GetTexTrans(stage);
        if (transform) (transform->*operation)(arguments...);
        return transform != nullptr;
    }
    bool GetFromTexTrans(uint32_t stage, auto getter, auto &out) const {
        const IMaterialTexTrans *transform = GetTexTrans(stage);
        if (transform) out = (transform->*getter)();
        return transform != nullptr;
    }
};

// Keeps a reference.
using MaterialPtr = common::Held<IMaterial>;

inline MaterialPtr Hold(IMaterial *material) { return common::Hold(material); }

} // namespace kivo::render
