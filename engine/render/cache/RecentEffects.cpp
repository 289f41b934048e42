#include "engine/render/cache/RecentEffects.h"

#include "engine/device/KivoDevice.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/fx/Effect.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/cache/ShaderTask.h"
#include "engine/render/material/EffectMgr.h"
#include "engine/render/material/ShaderMacroMgr.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::render {
namespace {

using utils::XmlDoc;

constexpr int32_t kMostUnusedRuns = 10;
constexpr const char *kStageEffects = "common\\stage_effects.xml";

std::string GetPath() {
    return framework::ToMachinePath(framework::ExpandFolderMacros("%DOC_DIR%\\recent_effects.xml"));
}

ShaderMacroPtr ReadMacros(const XmlDoc &element) {
    ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
    for (int i = 0, count = element->GetChildCount(); i < count; ++i) {
        const XmlDoc macro = element.GetChild("", i);
        macros->AddMacro(xml::String(macro, "Name"), xml::String(macro, "Value"));
    }
    macros->GetText(); // from here on threads share the set, and asking must not change it
    return macros;
}

void Write(const XmlDoc &root, const std::string &file, const IShaderMacro &macros, int32_t unusedRuns) {
    const XmlDoc element = root.AddChild("Effect");
    element->SetAttributeString("", "Name", file);
    element->SetAttributeInt("", "UnusedRuns", unusedRuns);
    for (int32_t i = 0; const char *name = macros.NameAt(i); ++i) {
        const XmlDoc macro = element.AddChild("Macro");
        macro->SetAttributeString("", "Name", name);
        macro->SetAttributeString("", "Value", macros.GetMacro(name));
    }
}

} // namespace

struct RecentEffects::Entry {
    std::string file;
    ShaderMacroPtr macros;
    int32_t unusedRuns;
};

std::vector<RecentEffects::EntryPtr> RecentEffects::ReadEntries(const XmlDoc &document) {
    std::vector<EntryPtr> entries;
    for (int i = 0, count = document ? document->GetChildCount() : 0; i < count; ++i) {
        const XmlDoc element = document.GetChild("", i);
        entries.emplace_back(
            new Entry{xml::String(element, "Name"), ReadMacros(element), xml::Int(element, "UnusedRuns")});
    }
    return entries;
}

RecentEffects &RecentEffects::Instance() {
    static RecentEffects &recent = *new RecentEffects;
    return recent;
}

void RecentEffects::Compile() {
    if (hasBegun_.load(std::memory_order_relaxed) || !ShaderTask::Instance().IsEnabled() || hasBegun_.exchange(true))
        return;
    recent_.Add([this] { Load(); });
}

void RecentEffects::Load() {
    XmlDoc document;
    document.LoadFile(GetPath());
    std::vector<EntryPtr> recent = ReadEntries(document);
    for (const EntryPtr &entry : recent)
        recent_.Add([this, entry] {
            if (const common::Held<Effect> effect = LoadEntry(*entry))
                effect->GetFxEffect()->MakePipelines(*device::KivoDevice::Current());
        });
    if (common::g_interfaces.resFileSystem->Exists(kStageEffects))
        for (const EntryPtr &entry : ReadEntries(game::LoadXmlDocument(kStageEffects)))
            stages_.Add([this, entry] { LoadEntry(*entry); });
    std::lock_guard lock(lock_);
    entries_ = std::move(recent);
}

common::Held<Effect> RecentEffects::LoadEntry(const Entry &entry) {
    {
        std::lock_guard lock(lock_);
        if (isReleased_) return {};
    }
    if (!entry.file.starts_with('<') && !common::g_interfaces.resFileSystem->Exists(entry.file)) return {};
    common::Held<Effect> effect = EffectMgr::Instance().CreateEffect(entry.file, entry.macros.get());
    std::lock_guard lock(lock_);
    if (effect && !isReleased_) held_.push_back(common::Hold(effect.get()));
    return effect;
}

void RecentEffects::Save() {
    if (!hasBegun_) return;
    Release(); // so that only those are left that somebody has asked for
    XmlDoc document;
    document.CreateRoot("Kivo");
    const std::vector<common::Held<Effect>> used = EffectMgr::Instance().HoldAll();
    for (const common::Held<Effect> &effect : used)
        if (effect->GetMacros().GetText() == effect->GetMacroText() && effect->GetFxEffect()->HasPipeline())
            Write(document, effect->GetName().c_str(), effect->GetMacros(), 0);
    std::lock_guard lock(lock_);
    for (const auto &entry : entries_)
        if (entry->unusedRuns < kMostUnusedRuns && std::ranges::none_of(used, [&](const auto &effect) {
                return entry->file == effect->GetName().c_str() && entry->macros->GetText() == effect->GetMacroText();
            }))
            Write(document, entry->file, *entry->macros, entry->unusedRuns + 1);
    document->SaveFile(GetPath());
}

void RecentEffects::Release() {
    std::vector<common::Held<Effect>> held; // they go when the lock is free
    std::lock_guard lock(lock_);
    held.swap(held_);
    isReleased_ = true;
}

void RecentEffects::Reset() {
    recent_.Stop();
    stages_.Stop();
    Release();
    std::lock_guard lock(lock_);
    entries_.clear();
    isReleased_ = hasBegun_ = false;
}

} // namespace kivo::render
