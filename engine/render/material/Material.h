#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/material/MaterialTexTrans.h"

#include <array>
#include <optional>

namespace kivo::render {

class XmlSerializer;

// The only implementation of IMaterial, created by MaterialMgr. While a thread is loading it, no other thread uses it:
// the manager skips it until IsReady. The file format is described in MaterialFile.cpp.
class Material final : public IMaterial, public SharedObject, MaterialTexTrans::Owner {
public:
    void AddRef() override { SharedObject::AddRef(); }
    void Release() override;

    const char *GetDisplayName() const override { return displayName_; }
    void SetDisplayName(const char *name) override;
    const common::SharedString &GetResourceName() const override { return GetName(); }
    uint32_t GetFlags() const override { return GetName().Empty() ? 0 : kFromFile; }
    int32_t GetTag() const override { return tag_; }
    void SetTag(int32_t tag) override { tag_ = tag; }
    uint8_t GetBlendOption() const override { return blendOption_; }
    void SetBlendOption(uint8_t option) override;

    ITechnique *GetTechnique() const override { return technique_.get(); }
    IParamTable *GetParamTable() const override { return table_.get(); }
    IShaderMacro *GetShaderMacro() const override { return macros_.get(); }
    bool SetTechnique(ITechnique *technique, const IParamTable *table) override;
    bool SetTechniqueByName(int32_t kind, const char *name) override;
    void UpdateTechniqueForMacros() override;
    // Tex0 gets all mip levels, however the texture was loaded. Others may be lookup tables, and stay as they are.
    static ITexture *ChooseLevels(ParamKey parameter, ITexture *texture) {
        return texture && parameter.name == "Tex0" ? &texture->WithAllLevels() : texture;
    }
    bool SetTexture(const char *parameter, ITexture *texture) override;
    bool SetTextureFile(const char *parameter, const char *file) override;
    ITexture *GetTexture(const char *parameter) const override;
    // Whether its textures get mipmaps.
    bool IsMipmapEnabled() const { return features_.mipmaps; }
    bool IsSHEnabled() const override { return features_.sh; }
    bool IsDeferredEnabled() const override { return features_.deferred; }
    bool IsInstanceSupported() const override { return features_.instancing; }
    bool IsDynamicGIEnabled() const override { return features_.dynamicGI; }
    bool IsCubeLightEnabled() const override { return features_.cubeLight; }

    const LightingMaterial &GetLightingMaterial() const override { return lighting_; }
    void SetLightingMaterial(const LightingMaterial &lighting) override { Set(lighting_, lighting); }
    void SetLightingMaterialColors(const LightingMaterialColors &colors) override;
    uint32_t GetDiffuse() const override { return Pack(lighting_.diffuse); }
    uint32_t GetAmbient() const override { return Pack(lighting_.ambient); }
    uint32_t GetEmissive() const override { return Pack(lighting_.emissive); }
    uint32_t GetSpecular() const override { return Pack(lighting_.specular); }
    uint32_t GetPower() const override;
    void SetDiffuse(uint32_t color) override { Set(lighting_.diffuse, Unpack(color)); }
    void SetAmbient(uint32_t color) override { Set(lighting_.ambient, Unpack(color)); }
    void SetEmissive(uint32_t color) override { Set(lighting_.emissive, Unpack(color)); }
    void SetSpecular(uint32_t color) override { Set(lighting_.specular, Unpack(color)); }
    void SetPower(uint32_t power) override { Set(lighting_.power, float(power)); }

    bool GetLightingEnable() const override { return states_.lighting; }
    bool GetSpecularEnable() const override { return states_.specular; }
    bool GetVColorEnable() const override { return states_.vertexColor; }
    bool GetCullBack() const override { return states_.cullBack; }
    void SetLightingEnable(bool on) override { Set(states_.lighting, on); }
    void SetSpecularEnable(bool on) override { Set(states_.specular, on); }
    void SetVColorEnable(bool on) override { Set(states_.vertexColor, on); }
    void SetCullBack(bool on) override;
    bool GetAlpha(uint8_t &out) const override { return out = states_.alpha, isAlphaSet_; }
    bool GetAlphaRef(uint8_t &out) const override { return out = states_.alphaRef, isAlphaRefSet_; }
    void SetAlpha(uint8_t alpha) override { Set(states_.alpha, alpha), isAlphaSet_ = true; }
    void SetAlphaRef(uint8_t reference) override { Set(states_.alphaRef, reference), isAlphaRefSet_ = true; }
    TransparentMode GetTransparentMode() const override { return ownMode_; }
    void SetTransparentMode(TransparentMode mode) override;
    void SetOpacity(float share) override;
    float GetOpacity() const { return opacity_; }
    TransparentMode GetDrawnMode() const override { return mode_; }
    bool IsTransparent() const override;
    bool IsDepthWrite() const override;

    void EnableTexTrans(bool on) override;
    bool IsTexTransEnabled() const override { return isTexTransOn_; }
    IMaterialTexTrans *GetTexTrans(uint32_t stage) const override;

    void SetDepthState(const std::shared_ptr<const fx::States> &states) override { Set(depthState_, states); }
    const std::shared_ptr<const fx::States> &GetDepthState() const override { return depthState_; }
    const std::shared_ptr<const fx::States> &GetBlendState() const override { return blendState_; }
    void ApplyAlphaParam() override;
    bool ApplyAlphaRefParam() override;
    IMaterialTexTrans *GetActiveTexTrans(uint32_t stage) const override;
    // Pixels with less alpha than this are not part of the surface's shape. The range is 0 to 255, and 0 includes all
    // pixels.
    uint8_t GetAlphaTest();
    // The transform of a stage's texture coordinates. If the texture is a clip or a sprite, the transform to its part
    // of the image; otherwise the stage's own transform. Empty for the identity.
    std::optional<math3d::Matrix> GetTextureMatrix(uint32_t stage) const;
    static std::optional<math3d::Matrix> GetPart(const ITexture *texture);
    uint32_t GetMirroredStages() const override { return mirroredStages_; }
    uint32_t GetSortKey() override;
    // Increases with each new material, and wraps around.
    uint8_t GetSerial() const { return serial_; }
    MaterialKey GetMaterialKey() override;
    bool TakeChanged() override;

    void Reset(bool releaseTechnique) override;
    void CopyFrom(const IMaterial &other, bool copyExtras) override;
    bool Save(ISerializer &out) const override;
    bool Load(ISerializer &in) override;
    // Logs mistakes in a material file or group file. Call after all of its materials have been read.
    static void LogDiagnostics(const char *kind, const char *path, const XmlSerializer &in);

    // --- For the manager and for groups

    // True if the material has a technique, and loading is complete. Any thread.
    bool IsReady() const { return isReady_.load(std::memory_order_acquire); }
    void InitFromTechnique(ITechnique &technique);
    void CopyAll(const Material &other);
    void CopyMacrosFrom(const Material &other);
    // Call for a copy and its source. True if both look the same in all draws.
    bool RendersSameAs(Material &source);
    // Changes after each modification. Running texture animations do not count.
    uint64_t GetVersion() const { return uint64_t(edits_) << 32 | uint32_t(table_ ? table_->GetVersion() : 0); }
    // Like SetTechnique, but values and macros that the old technique did not have come from `source`.
    bool SetTechniqueOver(ITechnique *technique, const Material &source);
    // Sets ALPHA_TEST_ENABLE as the transparent mode requires. But if `source` has the same mode, copies its value,
    // because a file may have set another one.
    void CopyAlphaTestFrom(const Material &source);
    // Updates SEPARATE_ALPHA_TEX for the current diffuse map, and the technique for both.
    void UpdateSeparateAlphaTex();
    void UpdateTexTransAnimations();

private:
    friend class MaterialMgr;

    struct RenderStates {
        bool lighting = false, specular = false, vertexColor = false, cullBack = true;
        uint8_t alphaRef = 0, alpha = 255;
        bool operator==(const RenderStates &) const = default;
    };
    struct Features {
        bool instancing = false, sh = false, deferred = false, mipmaps = true, dynamicGI = false, cubeLight = false;
        std::optional<bool> alphaTest = {}; // empty if the shader has no such macro
    };
    using Transforms = std::array<MaterialTexTrans, kTexTransStages>;
    struct FileHead;

    Material() : SharedObject(ResType::Material) {}
    ~Material() override;

    static uint32_t Pack(const math3d::Color &color);
    static math3d::Color Unpack(uint32_t color);
    template <class T>
    void Set(T &field, const T &value) {
        field = value;
        isChanged_ = true;
        ++edits_;
    }

    bool Bind(ITechnique *technique, const IParamTable *table, const IShaderMacro *macros);
    bool ChangeTechnique(std::string_view name, bool levelLookup);
    void SetTable(ParamTablePtr table);
    void UpdateMacroFlags();
    bool HasSeparateAlpha() const;
    void AdvanceEpoch() const;
    void SelectMode(TransparentMode mode);
    void ChangeMode();
    void RefreshBlendState();
    void CopyTexTransFrom(const Material &other);
    bool HasSameTexTrans(const Material &other) const;
    void OnTexTransChanged() override;
    void FinishLoading();

    int32_t Load() override { return LoadFromFile(); }
    int32_t LoadFromFile();
    bool ReadHead(ISerializer &in, FileHead &head) const;
    void LoadMode(const FileHead &head);
    void LoadTexTrans(ISerializer &in);
    void SaveMacros(ISerializer &out) const;

    // What every draw reads comes first.
    TechniquePtr technique_;
    ParamTablePtr table_;
    std::shared_ptr<const fx::States> depthState_, blendState_;
    TransparentMode mode_ = TransparentMode::Unset; // the mode that it is drawn in
    float opacity_ = 1;
    RenderStates states_;
    bool isTexTransOn_ = false;
    bool isChanged_ = false;
    uint16_t mirroredStages_ = 0;
    std::unique_ptr<Transforms> transforms_;
    int32_t alphaRefPosition_ = -1; // in the table

    // The table's versions at the last update of the sort key, and at the last TakeChanged. 0 means never.
    uint64_t sortKeyVersion_ = 0, takenVersion_ = 0;
    uint32_t takenMacroKey_ = 0;
    uint32_t sortKeyOfTextures_ = 0;
    uint32_t edits_ = 0; // changes, except to the values in the table

    ShaderMacroPtr macros_;
    LightingMaterial lighting_;
    Features features_;
    bool isAlphaSet_ = false, isAlphaRefSet_ = false;
    TransparentMode ownMode_ = TransparentMode::Unset;
    uint8_t blendOption_ = 0;
    int32_t tag_ = 0;
    char displayName_[kMaxNameLength + 1] = {};

    bool isLoading_ = false;
    bool isAnimated_ = false; // and the manager updates it
    std::atomic<bool> isReady_ = false;
    size_t animatedIndex_ = 0; // used by the manager, under its lock

    static inline std::atomic<uint8_t> s_nextSerial = 0;
    const uint8_t serial_ = s_nextSerial++;
};

} // namespace kivo::render
