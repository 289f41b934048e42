/*
 * Keeps the materials in two places: those from files in files_, under their normalized path, and
 * the others as bare pointers in objects_. HoldAll joins both into one list of counted references,
 * so that the macro refresh and the shutdown can work on materials without holding lock_. A
 * material leaves both places through OnMaterialReleased. Animated materials are also listed in
 * animated_, which UpdateFrame walks once per frame.
 */
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/Renderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>

namespace kivo::render {
namespace {

using common::ScopedLock;

void Describe(const utils::XmlDoc &element, const Material &material) {
    // A material can be ready and still have no technique, so both are checked before the
    // technique or the parameter table is touched. Otherwise the report gets empty text and 0.
    const bool isReady = material.IsReady() && material.GetTechnique();
    element->SetAttributeString("", "name", material.IsReady() ? material.GetDisplayName() : "");
    element->SetAttributeString("", "technique", isReady ? material.GetTechnique()->GetName() : "");
    element->SetAttributeInt("", "ref_count", material.GetRefCount());
    element->SetAttributeInt("", "param_count", isReady ? material.GetParamTable()->GetCount() : 0);
}

} // namespace

MaterialMgr &MaterialMgr::Instance() {
    // Only the reference is static. The object on the heap is not destroyed at exit, so materials
    // released that late still find their manager.
    static MaterialMgr &manager = *new MaterialMgr;
    return manager;
}

MaterialMgr::Ptr MaterialMgr::GetMaterial(const char *file, bool load) {
    if (!file) return nullptr;
    Ptr material = files_.FindOrAdd(game::NormalizeResourcePath(file), [] { return new Material; });
    // Without `load`, the material is returned as it is, perhaps not loaded yet. With it, a failed
    // load drops the reference and gives null.
    return !load || material->EnsureLoaded() ? std::move(material) : nullptr;
}

MaterialMgr::Ptr MaterialMgr::CreateEmptyMaterial() {
    Ptr material = common::Hold(new Material);
    ScopedLock lock(lock_);
    // The set does not count as a user. The caller's reference alone keeps the material alive.
    objects_.insert(material.get());
    return material;
}

MaterialMgr::Ptr MaterialMgr::CloneMaterial(const IMaterial &material) {
    Ptr clone = CreateEmptyMaterial();
    // The cast is unchecked, so `material` must really be a Material.
    clone->CopyAll(static_cast<const Material &>(material));
    return clone;
}

MaterialMgr::Ptr MaterialMgr::CreateMaterialFromTechnique(ITechnique &technique) {
    Ptr material = CreateEmptyMaterial();
    material->InitFromTechnique(technique);
    return material;
}

void MaterialMgr::OnMaterialReleased(Material &material) {
    MaterialCopyCache::Instance().MarkForClear(material);
    files_.Remove(material);
    ScopedLock lock(lock_);
    // Does nothing for a material from a file, which was not put into this set.
    objects_.erase(&material);
}

std::vector<MaterialMgr::Ptr> MaterialMgr::HoldAll() {
    std::vector<Ptr> all = files_.HoldAll();
    ScopedLock lock(lock_);
    // A material whose last reference is just going away may still be in the set until its release
    // gets the lock. AddRefIfUsed refuses it, so it is not revived.
    for (Material *material : objects_)
        if (material->AddRefIfUsed()) all.emplace_back(material);
    return all;
}

// Techniques.

void MaterialMgr::SetEffectParser(const std::string &key, const std::string &value) {
    ScopedLock lock(lock_);
    if (value.empty())
        effectParsers_.erase(key);
    else
        effectParsers_[key] = value;
}

void MaterialMgr::GetEffectParser(const std::string &key, std::string &value) {
    ScopedLock lock(lock_);
    if (const auto found = effectParsers_.find(key); found != effectParsers_.end()) value = found->second;
}

bool MaterialMgr::AppliesLevelToFiles() const {
    const device::KivoDevice *device = device::KivoDevice::Current();
    // False only if the option is on and a Direct3D 9 device exists. Without a device the level
    // applies.
    return !(keepFileTechniques_ && device && device->GetDeviceKind() == device::DeviceKind::Direct3D9);
}

TechniquePtr MaterialMgr::FindTechnique(std::string_view name, IShaderMacro *macros, bool levelLookup) {
    Renderer::SetDebugMacros(macros);
    return TechniqueMgr::Instance().CreateTechniqueByName(name, macros, levelLookup);
}

void MaterialMgr::RefreshMaterialMacros() {
    // The list lives until the loop ends, so no material can be deleted during its own update,
    // although lock_ is free.
    for (const Ptr &material : HoldAll()) {
        IShaderMacro *macros = material->IsReady() ? material->GetShaderMacro() : nullptr;
        if (!macros) continue;
        // A macro that the material already knows is set in place, another one is added as an
        // extra macro.
        for (const auto &[name, value] : globalMacros_)
            macros->GetMacro(name) ? macros->SetMacro(name, value) : macros->SetExtraMacro(name, value);
        material->UpdateTechniqueForMacros();
    }
}

// Animation.

void MaterialMgr::SetAnimated(Material &material, bool on) {
    // Switch on only a material that is not in the list, and off only one that is. Its
    // animatedIndex_ is used without a check.
    ScopedLock lock(lock_);
    if (on) {
        material.animatedIndex_ = animated_.size();
        return animated_.push_back(&material);
    }
    // Fills the gap with the last entry instead of moving all that follow. With A, B, C at 0, 1,
    // 2, removing A puts C at 0, sets its index to 0 and drops the last place.
    animated_[material.animatedIndex_] = animated_.back();
    animated_.back()->animatedIndex_ = material.animatedIndex_;
    animated_.pop_back();
}

void MaterialMgr::UpdateFrame() {
    // Held for the whole loop, because SetAnimated on another thread could move the entries.
    ScopedLock lock(lock_);
    for (Material *material : animated_) material->UpdateTexTransAnimations();
}

// Reports.

void MaterialMgr::DumpInfo(const utils::XmlDoc &parent) {
    const utils::XmlDoc report = parent.AddChild("MaterialMgr");
    const utils::XmlDoc files = report.AddChild("Files"), objects = report.AddChild("Objects");
    files_.ForEach([&](const Material &material) {
        const utils::XmlDoc element = files.AddChild("MaterialFile");
        element->SetAttributeString("", "filename", material.GetName().View());
        Describe(element, material);
    });
    // Taking a material out of the set needs this lock too, so the bare pointers stay valid during
    // the loop.
    ScopedLock lock(lock_);
    for (const Material *material : objects_) Describe(objects.AddChild("MaterialObject"), *material);
}

void MaterialMgr::Clear() {
    // Hold everything first: the set is emptied next, and the materials must survive until they
    // are reset below.
    const std::vector<Ptr> held = HoldAll();
    {
        ScopedLock lock(lock_);
        objects_.clear();
    }
    globalMacros_.clear();
    for (const Ptr &material : held) {
        files_.Remove(*material);
        const char *name = material->GetName().Empty() ? material->GetDisplayName() : material->GetName().c_str();
        // Minus one for the reference in `held`.
        common::LogWarning("Material %s ref count is %d!", name, material->GetRefCount() - 1);
        if (!material->IsReady()) continue; // it is empty, or still loading
        material->EnableTexTrans(false);
        material->Reset(true);
    }
}

} // namespace kivo::render
