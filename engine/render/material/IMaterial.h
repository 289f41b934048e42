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

// Files and scripts (TRANSPARENT_MODE_...) know the numbers. Another number is kept and selects nothing.
enum class TransparentMode : int32_t {
    Unset = 0,        // the states of the draw and its technique hold
    Opaque = 1,       //
    AlphaRZ = 2,      // blended; reads depth
    AlphaTest = 3,    // cut out where alpha is below the reference
    AlphaRWZ = 4,     // blended; reads and writes depth
    BlendAdd = 5,     // added; reads depth
    AlphaRWZTest = 6, // cut out and blended; reads and writes depth
};

// Kept for files and scripts. What a shader gets stands in the parameter table.
struct LightingMaterial {
    math3d::Color diffuse, ambient, specular, emissive;
    float power = 0;
    bool operator==(const LightingMaterial &) const = default;
};

// The same with colours as 0xAARRGGBB.
struct LightingMaterialColors {
    uint32_t diffuse = 0, ambient = 0, specular = 0, emissive = 0;
    float power = 0;
};

// Equal for materials with the same textures and values: for batching.
struct MaterialKey {
    uint64_t first = 0, second = 0;
    auto operator<=>(const MaterialKey &) const = default;
};

// What a surface is drawn with: a technique, its own values for the technique's parameters and macros, a few render
// states and eight texture transforms. It counts its holders. Used on the main thread, but for AddRef and Release,
// which any thread may call.
//
// Technique, table and macro set are borrowed, null in a material that has not been loaded, and replaced whenever the
// technique changes, as it may through a texture or a transparent mode: ask again instead of keeping them.
class IMaterial {
public:
    static constexpr size_t kMaxNameLength = 63;
    static constexpr uint32_t kFromFile = 0x80; // a flag: shared by its file name
    static constexpr uint32_t kTexTransStages = 8;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetDisplayName() const = 0;
    virtual void SetDisplayName(const char *name) = 0;               // cut to kMaxNameLength
    virtual const common::SharedString &GetResourceName() const = 0; // its file; empty without one
    virtual uint32_t GetFlags() const = 0;
    // Its user's own.
    virtual int32_t GetTag() const = 0;
    virtual void SetTag(int32_t tag) = 0;
    virtual uint8_t GetBlendOption() const = 0;
    virtual void SetBlendOption(uint8_t option) = 0;

    // --- Technique and values

    virtual ITechnique *GetTechnique() const = 0;
    virtual IParamTable *GetParamTable() const = 0;
    virtual IShaderMacro *GetShaderMacro() const = 0;
    // Values and macros stay wherever the new technique has them too; `table` gives values that the old one lacked.
    // False for null and for the technique that it has.
    virtual bool SetTechnique(ITechnique *technique, const IParamTable *table = nullptr) = 0;
    // "file::technique", at the renderer's shader level. There is only kind 1.
    virtual bool SetTechniqueByName(int32_t kind, const char *name) = 0;
    // After changes to the macro set: takes the technique that is compiled for it.
    virtual void UpdateTechniqueForMacros() = 0;

    // False when there is no such texture parameter.
    virtual bool SetTexture(const char *parameter, ITexture *texture) = 0;
    virtual bool SetTextureFile(const char *parameter, const char *file) = 0;
    virtual ITexture *GetTexture(const char *parameter) const = 0; // borrowed

    // What the technique says of itself.
    virtual bool IsSHEnabled() const = 0;
    virtual bool IsDeferredEnabled() const = 0;
    virtual bool IsInstanceSupported() const = 0;
    virtual bool IsDynamicGIEnabled() const = 0;
    virtual bool IsCubeLightEnabled() const = 0;

    // --- Lighting. Colours are 0xAARRGGBB.

    virtual const LightingMaterial &GetLightingMaterial() const = 0;
    virtual void SetLightingMaterial(const LightingMaterial &lighting) = 0;
    virtual void SetLightingMaterialColors(const LightingMaterialColors &colours) = 0;
    virtual uint32_t GetDiffuse() const = 0;
    virtual uint32_t GetAmbient() const = 0;
    virtual uint32_t GetEmissive() const = 0;
    virtual uint32_t GetSpecular() const = 0;
    virtual uint32_t GetPower() const = 0;
    virtual void SetDiffuse(uint32_t colour) = 0;
    virtual void SetAmbient(uint32_t colour) = 0;
    virtual void SetEmissive(uint32_t colour) = 0;
    virtual void SetSpecular(uint32_t colour) = 0;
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
    // Both getters always write, and answer whether somebody has set the value.
    virtual bool GetAlpha(uint8_t &out) const = 0;
    virtual bool GetAlphaRef(uint8_t &out) const = 0;
    virtual void SetAlpha(uint8_t alpha) = 0;
    virtual void SetAlphaRef(uint8_t reference) = 0;

    virtual TransparentMode GetTransparentMode() const = 0;
    // The technique's ALPHA_TEST_ENABLE says from then on whether the mode cuts out.
    virtual void SetTransparentMode(TransparentMode mode) = 0;
    // How much of it fading leaves, beside its own alpha and mode: 0 to 1. Below 1, what is solid is drawn blended.
    virtual void SetOpacity(float share) = 0;
    virtual TransparentMode GetDrawnMode() const = 0;
    // The technique's first pass decides where it switches these on, else the mode.
    virtual bool IsTransparent() const = 0;
    virtual bool IsDepthWrite() const = 0;
    // In place of the one that the mode has selected, until the mode is set again.
    virtual void SetDepthState(const std::shared_ptr<const fx::States> &states) = 0;

    // --- Texture transforms

    // The stages have transforms from the first time they are switched on.
    virtual void EnableTexTrans(bool on) = 0;
    virtual bool IsTexTransEnabled() const = 0;
    virtual IMaterialTexTrans *GetTexTrans(uint32_t stage) const = 0; // null where there is none

    // Without a transform on that stage the setters do nothing and the getters answer false.
    void SetTexTransUSpeed(uint32_t stage, float speed) { OnStage(stage, &IMaterialTexTrans::SetUSpeed, speed); }
    void SetTexTransVSpeed(uint32_t stage, float speed) { OnStage(stage, &IMaterialTexTrans::SetVSpeed, speed); }
    void SetTexTransRotateSpeed(uint32_t stage, float speed) {
        OnStage(stage, &IMaterialTexTrans::SetRotateSpeed, speed);
    }
    void SetTexTransRotation(uint32_t stage, float angle, const math3d::Vector2 &centre) {
        OnStage(stage, &IMaterialTexTrans::SetRotation, angle, centre);
    }
    void SetTexTransUVOffset(uint32_t stage, float u, float v) {
        OnStage(stage, &IMaterialTexTrans::SetUVOffset, u, v);
    }
    void SetTexTransUVScale(uint32_t stage, float u, float v) { OnStage(stage, &IMaterialTexTrans::SetUVScale, u, v); }
    void SetTexTransMirrorRepeat(uint32_t stage, uint8_t bits) {
        OnStage(stage, &IMaterialTexTrans::SetMirrorRepeat, bits);
    }
    bool GetTexTransUSpeed(uint32_t stage, float &out) const { return Ask(stage, &IMaterialTexTrans::GetUSpeed, out); }
    bool GetTexTransVSpeed(uint32_t stage, float &out) const { return Ask(stage, &IMaterialTexTrans::GetVSpeed, out); }
    bool GetTexTransRotateSpeed(uint32_t stage, float &out) const {
        return Ask(stage, &IMaterialTexTrans::GetRotateSpeed, out);
    }
    bool GetTexTransRotation(uint32_t stage, float &angle, math3d::Vector2 &centre) const {
        return OnStage(stage, &IMaterialTexTrans::GetRotation, angle, centre);
    }
    bool GetTexTransUVOffset(uint32_t stage, float &u, float &v) const {
        return OnStage(stage, &IMaterialTexTrans::GetUVOffset, u, v);
    }
    bool GetTexTransUVScale(uint32_t stage, float &u, float &v) const {
        return OnStage(stage, &IMaterialTexTrans::GetUVScale, u, v);
    }
    bool GetTexTransMirrorRepeat(uint32_t stage, uint8_t &out) const {
        return Ask(stage, &IMaterialTexTrans::GetMirrorRepeat, out);
    }

    // --- For the draw. Hot.

    // What the transparent mode selects; null where it leaves the choice to the draw.
    virtual const std::shared_ptr<const fx::States> &GetDepthState() const = 0;
    virtual const std::shared_ptr<const fx::States> &GetBlendState() const = 0;
    // Write "AlphaMtl" and "alphaRef" into the table as the mode wants them. True when there is a mode.
    virtual void ApplyAlphaParam() = 0;
    virtual bool ApplyAlphaRefParam() = 0;
    // The stage's transform while transforms are on and it does something; else null.
    virtual IMaterialTexTrans *GetActiveTexTrans(uint32_t stage) const = 0;
    // Two bits for each stage, from the lowest: its transform wants U, and V, sampled as TexAddressMode::Mirror.
    virtual uint32_t GetMirroredStages() const = 0;
    // Bytes from the highest: technique, light map, diffuse map, alpha reference.
    virtual uint32_t GetSortKey() = 0;
    virtual MaterialKey GetMaterialKey() = 0;
    // Whether something that shows has changed since the last call.
    virtual bool TakeChanged() = 0;

    // --- As a whole

    // Forgets the lighting values and the mode's states.
    virtual void Reset(bool releaseTechnique) = 0;
    // Render states, lighting, transforms and the values of parameters that both have; neither technique nor mode,
    // whose states are gone until it is set again. `copyExtras`: also the values that controllers have attached.
    virtual void CopyFrom(const IMaterial &other, bool copyExtras) = 0;
    // The element "Material". A load that fails leaves the material as it was.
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
    bool Ask(uint32_t stage, auto getter, auto &out) const {
        const IMaterialTexTrans *transform = GetTexTrans(stage);
        if (transform) out = (transform->*getter)();
        return transform != nullptr;
    }
};

// A reference.
using MaterialPtr = common::Held<IMaterial>;

inline MaterialPtr Hold(IMaterial *material) { return common::Hold(material); }

} // namespace kivo::render
