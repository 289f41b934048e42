#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/material/Material.h"
#include "engine/render/material/MaterialController.h"

namespace kivo::render {

// The only implementation of IMaterialGroup. Everything that controllers change is computed again from the source
// material and all layers, so the order of the changes does not matter. What Change has set on a copy is kept.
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
    void SetDiffuse(uint32_t color) override { SetAll(&IMaterial::SetDiffuse, color); }
    void SetAmbient(uint32_t color) override { SetAll(&IMaterial::SetAmbient, color); }
    void SetEmissive(uint32_t color) override { SetAll(&IMaterial::SetEmissive, color); }
    void SetSpecular(uint32_t color) override { SetAll(&IMaterial::SetSpecular, color); }
    void SetPower(uint32_t power) override { SetAll(&IMaterial::SetPower, power); }
    void SetAlphaRef(uint8_t reference) override { SetAll(&IMaterial::SetAlphaRef, reference); }

    // Called in each frame. Copies that the game has not changed take over the changes of their sources.
    static void SyncCopies();

    // --- For the controllers. They change copies, which are dropped when no override makes a difference anymore

    void MakeCopies() {
        if (!isCopyEnabled_) Rebuild(true);
    }

    // True if the sources already have what the override sets.
    bool SourcesHaveMacro(std::string_view name, std::string_view value) const;
    bool SourcesHaveValue(const RuntimeParamValue &value) const;

    // True if the textures of any material get mipmaps.
    bool IsMipmapEnabled() const;

    void ApplyTechniques();
    void ApplyMacros() { ApplyToAll(&MaterialGroup::ApplyMacrosTo); }
    void ApplyValues();
    // Call after changing a value that the materials already have.
    void OnValueSet(const RuntimeParamValue &value);
    // Call after setting a texture, because the materials may need another technique.
    void ApplyTextures();
    void ApplyTransparentModes();
    void ApplyAlpha();
    void ApplyAll();
    void RemoveMacro(const std::string &name);
    void DetachValue(const RuntimeParamValue &value);

private:
    struct Slot {
        common::Held<Material> source;
        common::Held<Material> copy; // set while the group uses copies
        uint64_t copiedVersion = 0;  // version of the source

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
    bool IsLayerRedundant(const MaterialController &layer) const;
    bool AreLayersRedundant() const;
    void ReleaseCopies();
    void StartSync();
    bool SyncWithSources();
    uint64_t CountEdits() const;
    void NotifyCallback() const;
    bool ReplacesTechniques();
    ITechnique *ResolveTechnique(ITechnique *technique);

    // Calls `step` for all copies. If there are none, returns false; new copies are created if the layers make a
    // difference, and these already include everything.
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
    std::vector<Swap> swaps_; // the replacement of each technique for the level; a model has few
    IMaterialGroupCallback *callback_ = nullptr;
    int32_t refCount_ = 1;
    int32_t level_ = 0;
    float opacity_ = 1;
    bool isCopyEnabled_ = false;
    bool isKept_ = false;          // by EnableCopy
    bool hasCustomCopies_ = false; // Change may have given the copies their own values
    bool isSynced_ = false;
    int32_t changes_ = 0; // calls of Change that are running

    static inline std::vector<MaterialGroup *> s_synced;
};

} // namespace kivo::render
