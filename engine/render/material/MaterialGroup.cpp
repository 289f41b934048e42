#include "engine/render/material/MaterialGroup.h"

#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/material/MaterialMgr.h"

#include <utility>

namespace kivo::render {

MaterialGroup::~MaterialGroup() {
    if (isSynced_) std::erase(s_synced, this);
}

void MaterialGroup::Release() {
    if (--refCount_ == 0) delete this;
}

void MaterialGroup::AddData(IMaterialGroupData *data) {
    if (!data) return;
    data_.push_back({Hold(data), size_t(data->GetMaterialCount())});
    for (int32_t i = 0; i < data->GetMaterialCount(); ++i) {
        Slot &slot = slots_.emplace_back(common::Hold(static_cast<Material *>(data->GetMaterial(i))));
        if (isCopyEnabled_) MakeCopy(slot);
    }
    if (!isCopyEnabled_ && (ReplacesTechniques() || !AreLayersRedundant())) return Rebuild(true);
    NotifyCallback();
}

void MaterialGroup::RemoveData(int32_t position) {
    if (size_t(position) >= data_.size()) return;
    const std::span<Slot> slots = GetSlots(position);
    const auto first = slots_.begin() + (slots.data() - slots_.data());
    slots_.erase(first, first + ptrdiff_t(slots.size()));
    data_.erase(data_.begin() + position);
}

void MaterialGroup::ReplaceData(int32_t position, IMaterialGroupData *data) {
    if (!data || size_t(position) >= data_.size()) return;
    data_[size_t(position)].data = Hold(data);
    for (int32_t i = 0; Slot & slot : GetSlots(position))
        if (IMaterial *material = data->GetMaterial(i++)) slot.source = common::Hold(static_cast<Material *>(material));
}

std::span<MaterialGroup::Slot> MaterialGroup::GetSlots(int32_t position) {
    size_t first = 0;
    for (const Data &earlier : std::span(data_).first(size_t(position))) first += earlier.slotCount;
    return std::span(slots_).subspan(first, data_[size_t(position)].slotCount);
}

void MaterialGroup::Clear() {
    slots_.clear();
    data_.clear();
    swaps_.clear();
}

IMaterial *MaterialGroup::GetMaterial(int32_t index) const {
    return size_t(index) < slots_.size() ? &slots_[size_t(index)].GetInstance() : nullptr;
}

void MaterialGroup::SetCallback(IMaterialGroupCallback *callback) {
    if (callback && callback_)
        return common::LogError("material group callback changed! do not support multiple callback");
    callback_ = callback;
}

void MaterialGroup::NotifyCallback() const {
    if (callback_) callback_->OnMaterialsChanged();
}

IMaterialController *MaterialGroup::GetController(int32_t layer) {
    if (layer < 0 || layer >= kControllerCount) return nullptr;
    if (!controllers_[layer]) controllers_[layer] = std::make_unique<MaterialController>(*this);
    return controllers_[layer].get();
}

template <class Action>
void MaterialGroup::ForEachLayer(Action action) const {
    for (const auto &controller : controllers_)
        if (controller) action(*controller);
}

// Copies.

void MaterialGroup::EnableCopy() {
    isKept_ = true;
    MakeCopies();
}

void MaterialGroup::Change(const std::function<void()> &action) {
    MakeCopies();
    const uint64_t before = CountEdits();
    ++changes_;
    action();
    --changes_;
    hasCustomCopies_ |= CountEdits() != before;
    ReleaseCopies();
}

uint64_t MaterialGroup::CountEdits() const {
    uint64_t count = 0;
    for (const Slot &slot : slots_) count += slot.copy ? slot.copy->GetVersion() : 0;
    return count;
}

void MaterialGroup::Rebuild(bool copies) {
    isCopyEnabled_ = copies;
    hasCustomCopies_ = false;
    for (Slot &slot : slots_) copies ? MakeCopy(slot) : slot.copy.reset();
    StartSync();
    NotifyCallback();
}

void MaterialGroup::MakeCopy(Slot &slot) {
    slot.copy = MaterialMgr::Instance().CloneMaterial(*slot.source);
    ApplyControllers(slot);
    slot.copy->SetOpacity(opacity_);
    slot.copiedVersion = slot.source->GetVersion();
}

bool MaterialGroup::IsChanged() const {
    bool found = isKept_ || hasCustomCopies_;
    for (const auto &layer : controllers_)
        found |= layer && layer != controllers_[kEffectController] && layer->HasOverrides();
    return found;
}

IMaterial *MaterialGroup::GetSource(IMaterial *material) const {
    const auto found =
        std::ranges::find(slots_, material, [](const Slot &slot) -> IMaterial * { return slot.copy.get(); });
    return material && found != slots_.end() ? found->source.get() : material;
}

// Groups that the game has changed leave the list in the next frame. So each frame only checks what is fading or has an
// effect.
void MaterialGroup::StartSync() {
    if (isCopyEnabled_ && !std::exchange(isSynced_, true)) s_synced.push_back(this);
}

void MaterialGroup::SyncCopies() {
    for (size_t i = 0; i < s_synced.size();) { // a callback may add groups
        MaterialGroup &group = *s_synced[i];
        group.isSynced_ = group.SyncWithSources();
        if (group.isSynced_) {
            ++i;
        } else {
            s_synced[i] = s_synced.back();
            s_synced.pop_back();
        }
    }
}

// Returns false if the group does not have to follow its sources anymore.
bool MaterialGroup::SyncWithSources() {
    if (!isCopyEnabled_ || IsChanged()) return false;
    bool hasTaken = false;
    for (Slot &slot : slots_) {
        if (slot.copiedVersion == slot.source->GetVersion()) continue;
        MakeCopy(slot);
        hasTaken = true;
    }
    if (hasTaken) NotifyCallback();
    return true;
}

bool MaterialGroup::SourcesHaveMacro(std::string_view name, std::string_view value) const {
    return std::ranges::all_of(slots_, [&](const Slot &slot) {
        const IShaderMacro *macros = slot.source->GetShaderMacro();
        const char *own = macros ? macros->GetMacro(name) : nullptr;
        return !own || own == value;
    });
}

bool MaterialGroup::SourcesHaveValue(const RuntimeParamValue &value) const {
    return std::ranges::all_of(slots_, [&](const Slot &slot) {
        const auto *table = static_cast<const ParamTable *>(slot.source->GetParamTable());
        return !table || table->IsEffective(value);
    });
}

bool MaterialGroup::IsLayerRedundant(const MaterialController &layer) const {
    const TransparentMode mode = layer.GetTransparentMode();
    const auto isLike = [&](const Slot &slot) {
        const ITechnique *own = slot.source->GetTechnique(), *other = layer.GetTechnique();
        return (!other || (own && own->GetKeyText() == other->GetKeyText())) &&
               (mode == TransparentMode::Unset || mode == slot.source->GetTransparentMode());
    };
    return layer.GetAlpha() == 1 && std::ranges::all_of(slots_, isLike) &&
           std::ranges::all_of(layer.GetMacros(),
                               [&](const auto &macro) { return SourcesHaveMacro(macro.name, macro.value); }) &&
           std::ranges::all_of(layer.GetValues(), [&](const auto &value) { return SourcesHaveValue(*value); });
}

bool MaterialGroup::AreLayersRedundant() const {
    bool isShown = true;
    ForEachLayer([&](const MaterialController &layer) { isShown = isShown && IsLayerRedundant(layer); });
    return isShown;
}

// Drops the copies if they do not differ from their sources, apart from later changes of the sources.
void MaterialGroup::ReleaseCopies() {
    StartSync();
    if (!isCopyEnabled_ || isKept_ || changes_ > 0 || opacity_ < 1 || !AreLayersRedundant()) return;
    const auto differs = [](const Slot &slot) { return !slot.copy->RendersSameAs(*slot.source); };
    if ((hasCustomCopies_ && std::ranges::any_of(slots_, differs)) || ReplacesTechniques()) return;
    if (controllers_[kEngineController]) controllers_[kEngineController]->Clear();
    Rebuild(false);
}

void MaterialGroup::SetOpacity(float share) {
    if (std::exchange(opacity_, share) == share) return;
    MakeCopies();
    for (const Slot &slot : slots_) slot.copy->SetOpacity(share);
    ReleaseCopies();
}

void MaterialGroup::ResetAll() {
    ForEachLayer([](MaterialController &controller) { controller.Clear(); });
    isKept_ = false;
    Rebuild(opacity_ < 1 || ReplacesTechniques());
}

void MaterialGroup::RebuildTechniques() {
    for (const Slot &slot : slots_) slot.GetInstance().UpdateTechniqueForMacros();
    ReleaseCopies();
}

bool MaterialGroup::IsMipmapEnabled() const {
    return slots_.empty() ||
           std::ranges::any_of(slots_, [](const Slot &slot) { return slot.GetInstance().IsMipmapEnabled(); });
}

// True if the level replaces a technique. This needs copies, because other users of the materials may have another
// level.
bool MaterialGroup::ReplacesTechniques() {
    return std::ranges::any_of(slots_, [&](const Slot &slot) {
        return ResolveTechnique(slot.source->GetTechnique()) != slot.source->GetTechnique();
    });
}

ITechnique *MaterialGroup::ResolveTechnique(ITechnique *technique) {
    if (!technique) return nullptr;
    for (const Swap &swap : swaps_)
        if (swap.from.get() == technique) return swap.to.get();
    const auto name = ShaderConfig::Instance().GetLevelName(technique->GetRequestedName(), level_);
    TechniquePtr other;
    if (name && *name != technique->GetKeyText())
        other = TechniqueMgr::Instance().CreateTechniqueByName(*name, technique->GetMacroSet(), false);
    if (!other || other->GetKeyText() == technique->GetKeyText()) other = Hold(technique);
    return swaps_.emplace_back(Hold(technique), std::move(other)).to.get();
}

// Applying the layers to the copies.

bool MaterialGroup::ApplyToAll(void (MaterialGroup::*step)(const Slot &)) {
    if (!isCopyEnabled_) {
        if (!AreLayersRedundant()) Rebuild(true);
        return false;
    }
    for (const Slot &slot : slots_) (this->*step)(slot);
    return true;
}

void MaterialGroup::ApplyTechniques() {
    if (ApplyToAll(&MaterialGroup::ApplyTechniqueTo)) NotifyCallback();
    ReleaseCopies();
}

void MaterialGroup::ApplyTransparentModes() {
    if (ApplyToAll(&MaterialGroup::ApplyModeTo)) RebuildTechniques();
}

void MaterialGroup::ApplyAlpha() {
    ApplyToAll(&MaterialGroup::ApplyAlphaTo);
    ReleaseCopies();
}

void MaterialGroup::ApplyValues() {
    ApplyToAll(&MaterialGroup::ApplyValuesTo);
    ReleaseCopies();
}

void MaterialGroup::OnValueSet(const RuntimeParamValue &value) {
    if (isKept_) return;
    if (!SourcesHaveValue(value))
        MakeCopies();
    else
        ReleaseCopies();
}

void MaterialGroup::ApplyTextures() {
    for (const Slot &slot : slots_)
        if (slot.copy) slot.copy->UpdateSeparateAlphaTex();
}

void MaterialGroup::ApplyAll() {
    if (ApplyToAll(&MaterialGroup::ApplyControllers)) NotifyCallback();
    ReleaseCopies();
}

void MaterialGroup::ApplyControllers(const Slot &slot) {
    ApplyModeTo(slot);
    ApplyTechniqueTo(slot);
    ApplyAlphaTo(slot);
    ApplyValuesTo(slot);
    slot.copy->UpdateSeparateAlphaTex();
}

void MaterialGroup::ApplyTechniqueTo(const Slot &slot) {
    ITechnique *technique = ResolveTechnique(slot.source->GetTechnique());
    ForEachLayer([&](const MaterialController &layer) {
        if (layer.GetTechnique()) technique = layer.GetTechnique();
    });
    if (technique == slot.source->GetTechnique()) slot.copy->CopyMacrosFrom(*slot.source);
    slot.copy->SetTechniqueOver(technique, *slot.source);
    slot.copy->CopyAlphaTestFrom(*slot.source);
    ApplyMacrosTo(slot);
    slot.copy->UpdateTechniqueForMacros();
}

void MaterialGroup::ApplyMacrosTo(const Slot &slot) {
    IShaderMacro *macros = slot.copy->GetShaderMacro();
    if (!macros) return;
    for (int32_t layer = 0; layer < kControllerCount; ++layer) {
        if (!controllers_[layer]) continue;
        const MacroSource source = layer == kEngineController ? MacroSource::Engine : MacroSource::Game;
        for (const auto &[name, value] : controllers_[layer]->GetMacros()) macros->OverrideMacro(name, value, source);
    }
}

// The value that is attached last wins.
void MaterialGroup::ApplyValuesTo(const Slot &slot) {
    IParamTable *table = slot.copy->GetParamTable();
    if (!table) return;
    ForEachLayer([&](const MaterialController &layer) {
        for (const RuntimeParamValuePtr &value : layer.GetValues()) {
            table->DetachValue(value.get());
            table->AttachValue(value);
        }
    });
}

void MaterialGroup::ApplyModeTo(const Slot &slot) {
    TransparentMode mode = slot.source->GetTransparentMode();
    ForEachLayer([&](const MaterialController &layer) {
        if (layer.GetTransparentMode() != TransparentMode::Unset) mode = layer.GetTransparentMode();
    });
    slot.copy->SetTransparentMode(mode);
    slot.copy->CopyAlphaTestFrom(*slot.source);
}

void MaterialGroup::ApplyAlphaTo(const Slot &slot) {
    uint8_t own;
    slot.source->GetAlpha(own);
    float alpha = own / 255.f;
    ForEachLayer([&](const MaterialController &layer) { alpha *= layer.GetAlpha(); });
    slot.copy->SetAlpha(uint8_t(common::TruncateWithin(alpha * 255, 0, 255))); // scripts may exceed the range
}

void MaterialGroup::RemoveMacro(const std::string &name) {
    for (const Slot &slot : slots_)
        if (slot.copy && slot.copy->GetShaderMacro()) slot.copy->GetShaderMacro()->RemoveOverride(name);
}

void MaterialGroup::DetachValue(const RuntimeParamValue &value) {
    for (const Slot &slot : slots_)
        if (slot.copy && slot.copy->GetParamTable()) slot.copy->GetParamTable()->DetachValue(&value);
}

} // namespace kivo::render
