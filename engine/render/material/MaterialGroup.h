#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/material/Material.h"
#include "engine/render/material/MaterialController.h"

namespace kivo::render {

// The only kind of IMaterialGroup. Whatever a controller changes is worked out anew from the source material and all
// layers, so the order of changes leaves no trace; what Change has set on a copy itself stays.
class MaterialGroup final : public IMaterialGroup {
public:
    static MaterialGroupPtr Create() { return MaterialGroupPtr(new MaterialGroup); }

    void AddRef() override { ++refCount_; }
    void Release() override;
    void AddData(IMaterialGroupData *data) override;
    void RemoveData(int32_t position) override;
    void ReplaceData(int32_t position, IMaterialGroupData *data) override;
    void Clear() override;
    int32_t GetMaterialCount() const override { return int32_t(slots_.size()); }
    IMaterial *GetMaterial(int32_t index) const override;
    void SetCallback(IMaterialGroupCallback *callback) override;
    void EnableCopy() override;
    void Change(const std::function<void()> &action) override;
    bool IsCopyEnabled() const override { return isCopyEnabled_; }
    bool IsChanged() const override;
    IMaterial *GetSource(IMaterial *material) const override;
    void ResetAll() override;
    void RebuildTechniques() override;
    IMaterialController *GetController(int32_t layer) override;
    void SetOpacity(float share) override;
    void SetLevel(int32_t level) override { level_ = level; }
    int32_t GetLevel() const override { return level_; }

    void SetLightingEnable(bool on) override { SetAll(&IMaterial::SetLightingEnable, on); }
    void SetSpecularEnable(bool on) override { SetAll(&IMaterial::SetSpecularEnable, on); }
    void SetVColorEnable(bool on) override { SetAll(&IMaterial::SetVColorEnable, on); }
    void SetCullBack(bool on) override { SetAll(&IMaterial::SetCullBack, on); }
    void SetDiffuse(uint32_t colour) override { SetAll(&IMaterial::SetDiffuse, colour); }
    void SetAmbient(uint32_t colour) override { SetAll(&IMaterial::SetAmbient, colour); }
    void SetEmissive(uint32_t colour) override { SetAll(&IMaterial::SetEmissive, colour); }
    void SetSpecular(uint32_t colour) override { SetAll(&IMaterial::SetSpecular, colour); }
    void SetPower(uint32_t power) override { SetAll(&IMaterial::SetPower, power); }
    void SetAlphaRef(uint8_t reference) override { SetAll(&IMaterial::SetAlphaRef, reference); }

    // In each frame: copies that are not the game's own take what their sources have got.
    static void FollowSources();

    // --- For the controllers. What they apply is on copies, which go with the last override that shows.

    void MakeCopies() {
        if (!isCopyEnabled_) Rebuild(true);
    }

    // Whether the sources themselves look as that override wants them to.
    bool ShowsMacro(std::string_view name, std::string_view value) const;
    bool ShowsValue(const RuntimeParamValue &value) const;

    // Whether the pictures of one of the materials get smaller levels.
    bool IsMipmapEnabled() const;

    void ApplyTechniques();
    void ApplyMacros() { ApplyToAll(&MaterialGroup::ApplyMacrosTo); }
    void ApplyValues();
    // After a change of one that they have already.
    void OnValueSet(const RuntimeParamValue &value);
    // After a change of a texture that they have already.
    void ApplyTextures();
    void ApplyTransparentModes();
    void ApplyAlpha();
    void ApplyAll();
    void RemoveMacro(const std::string &name);
    void DetachValue(const RuntimeParamValue &value);

private:
    struct Slot {
        common::Held<Material> source;
        common::Held<Material> copy; // while copying is on
        uint64_t copiedVersion = 0;  // of the source

        Material &GetInstance() const { return copy ? *copy : *source; }
    };
    struct Data {
        MaterialGroupDataPtr data;
        size_t slotCount;
    };
    struct Swap {
        TechniquePtr from, to;
    };

    MaterialGroup() = default;
    ~MaterialGroup() override;

    template <class Value>
    void SetAll(void (IMaterial::*setter)(Value), Value value) {
        Change([&] {
            for (const Slot &slot : slots_) (*slot.copy.*setter)(value);
        });
    }
    template <class Action>
    void ForEachLayer(Action action) const;
    std::span<Slot> GetSlots(int32_t position);
    void Rebuild(bool copies);
    void MakeCopy(Slot &slot);
    bool ShowsLayer(const MaterialController &layer) const;
    bool ShowsLayers() const;
    void GiveUpCopies();
    void StartFollowing();
    bool TakeFromSources();
    uint64_t CountEdits() const;
    void TellCallback() const;
    bool SwapsTechniques();
    ITechnique *ResolveTechnique(ITechnique *technique);

    // False without copies before it; if there is something to apply, these are new and have it.
    bool ApplyToAll(void (MaterialGroup::*step)(const Slot &));
    void ApplyControllers(const Slot &slot);
    void ApplyTechniqueTo(const Slot &slot);
    void ApplyMacrosTo(const Slot &slot);
    void ApplyValuesTo(const Slot &slot);
    void ApplyModeTo(const Slot &slot);
    void ApplyAlphaTo(const Slot &slot);

    std::vector<Data> data_;
    std::vector<Slot> slots_;
    std::unique_ptr<MaterialController> controllers_[kControllerCount];
    std::vector<Swap> swaps_; // what the level has made of each technique; a model has few
    IMaterialGroupCallback *callback_ = nullptr;
    int32_t refCount_ = 1;
    int32_t level_ = 0;
    float opacity_ = 1;
    bool isCopyEnabled_ = false;
    bool isKept_ = false;     // by EnableCopy
    bool isSetApart_ = false; // the copies may have values of their own, by Change
    bool isFollowing_ = false;
    int32_t changes_ = 0; // that are being made

    static inline std::vector<MaterialGroup *> s_following;
};

} // namespace kivo::render
