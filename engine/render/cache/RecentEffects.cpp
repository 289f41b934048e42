/*
 * Carries a list of used effects from one run to the next and loads them early on the loader
 * thread. Compile queues Load, which reads the lists and queues one piece for each entry. These
 * pieces hold their effects until Release. Save calls Release first, so that the effects still
 * alive count as used, and writes them together with older entries that are not yet too old. The
 * loader thread and the callers share entries_, held_ and isReleased_ under lock_.
 */
#include "engine/render/cache/RecentEffects.h"

#include "engine/device/KivoDevice.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/fx/Effect.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/cache/ShaderTask.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/utils/xml/XmlFields.h"

#include <set>

namespace kivo::render {
namespace {

using utils::XmlDoc;

// An entry is kept while its count is below this, and is written with the count plus one. So an
// effect that was used last time is written with 1 to 10 in ten unused runs, and dropped in the
// eleventh.
constexpr int32_t kMaxUnusedRuns = 10;
constexpr const char *kStageEffects = "common\\stage_effects.xml";

std::string GetPath() {
    return framework::ToMachinePath(framework::ExpandFolderMacros("%DOC_DIR%\\recent_effects.xml"));
}

// False if a macro has a value that no shader supports. That is a mistake in a material, which is logged when the
// material is loaded, so there is no need to log it here.
bool AreMacrosSupported(const IShaderMacro &macros) {
    for (int32_t i = 0; const char *name = macros.NameAt(i); ++i)
        if (!ShaderMacroMgr::Instance().GetNumber(macros.GetMacro(name))) return false;
    return true;
}

} // namespace

// One variant of an effect: its file, its macros and the techniques to compile. It is shared as
// const, so the pieces and the list can read it without the lock.
struct RecentEffects::Entry {
    explicit Entry(const XmlDoc &element)
        : file(xml::String(element, "Name")), unusedRuns(xml::Int(element, "UnusedRuns")) {
        for (int i = 0, count = element->GetChildCount(); i < count; ++i) {
            const XmlDoc child = element.GetChild("", i);
            const std::string name = xml::String(child, "Name");
            // An element with any other name is read as a macro.
            if (xml::Name(child) == "Technique")
                techniques.insert(name);
            else
                macros->AddMacro(name, xml::String(child, "Value"));
        }
        macros->GetText(); // builds the text now, because later several threads read it
    }
    // Lists the techniques whose shaders have been compiled without an error.
    explicit Entry(const Effect &effect) : file(effect.GetName().c_str()), macros(effect.GetMacros().Clone()) {
        // Techniques are numbered from 1. Those without passes are left out.
        const fx::Effect &compiled = *effect.GetFxEffect();
        for (uint32_t number = 1; number <= compiled.GetChildCount(); ++number)
            if (compiled.GetPassCount(number) && compiled.IsCompiled(number))
                techniques.insert(compiled.GetChild(number)->GetName());
    }

    // The count is a parameter because the entry is const and Save writes a different count from
    // the one that was read.
    void Write(const XmlDoc &root, int32_t runs) const {
        const XmlDoc element = root.AddChild("Effect");
        element->SetAttributeString("", "Name", file);
        element->SetAttributeInt("", "UnusedRuns", runs);
        for (int32_t i = 0; const char *name = macros->NameAt(i); ++i) {
            const XmlDoc macro = element.AddChild("Macro");
            macro->SetAttributeString("", "Name", name);
            macro->SetAttributeString("", "Value", macros->GetMacro(name));
        }
        for (const std::string &name : techniques) element.AddChild("Technique")->SetAttributeString("", "Name", name);
    }

    // False if a shader has errors.
    bool Compile(fx::Effect &effect) const {
        device::KivoDevice &device = *device::KivoDevice::Current();
        bool isSound = true;
        for (uint32_t number = 1; number <= effect.GetChildCount(); ++number) {
            if (!techniques.empty() && !techniques.contains(effect.GetChild(number)->GetName())) continue;
            effect.MakePipelines(device, number);
            // Does not stop at an error, so the other techniques still get their pipelines.
            isSound &= effect.IsCompiled(number);
        }
        return isSound;
    }

    std::string file;
    ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
    std::set<std::string> techniques; // empty: all
    int32_t unusedRuns = 0;
};

std::vector<RecentEffects::EntryPtr> RecentEffects::ReadEntries(const XmlDoc &document) {
    std::vector<EntryPtr> entries;
    for (int i = 0, count = document ? document->GetChildCount() : 0; i < count; ++i) {
        auto entry = std::make_shared<const Entry>(document.GetChild("", i));
        if (AreMacrosSupported(*entry->macros)) entries.push_back(std::move(entry));
    }
    return entries;
}

RecentEffects &RecentEffects::Instance() {
    static RecentEffects &recent = *new RecentEffects;
    return recent;
}

void RecentEffects::Compile() {
    // The first test is a cheap exit for later calls, and the exchange lets just one of several
    // threads through. IsEnabled comes before the exchange, so a call while the task is disabled
    // does not use up the only start.
    if (hasBegun_.load(std::memory_order_relaxed) || !ShaderTask::Instance().IsEnabled() || hasBegun_.exchange(true))
        return;
    recent_.Add([this] { Load(); });
}

void RecentEffects::Load() {
    XmlDoc document;
    document.LoadFile(GetPath());
    std::vector<EntryPtr> recent = ReadEntries(document);
    // Load is itself a piece of recent_, so the task is still running and takes these up
    // afterwards. Each piece owns a reference to its entry, which therefore survives Remove.
    for (const EntryPtr &entry : recent)
        recent_.Add([this, entry] {
            const common::Held<Effect> effect = LoadEntry(*entry);
            if (effect && !entry->Compile(*effect->GetFxEffect())) Remove(*entry);
        });
    if (common::g_interfaces.resFileSystem->Exists(kStageEffects))
        for (const EntryPtr &entry : ReadEntries(game::LoadXmlDocument(kStageEffects)))
            stages_.Add([this, entry] { LoadEntry(*entry); });
    // The pieces added to recent_ above run only after this one has ended, so Remove will find
    // their entries in the list. Stage effects are never put there, so for them Remove changes
    // nothing.
    std::lock_guard lock(lock_);
    entries_ = std::move(recent);
}

common::Held<Effect> RecentEffects::LoadEntry(const Entry &entry) {
    {
        // The lock is not held while the effect is created, so Release does not have to wait for
        // that. This is why isReleased_ is tested again below.
        std::lock_guard lock(lock_);
        if (isReleased_) return {};
    }
    // A name that starts with '<' is not looked up as a file. An entry whose file is missing stays
    // in the list and ages like an unused one.
    if (!entry.file.starts_with('<') && !common::g_interfaces.resFileSystem->Exists(entry.file)) return {};
    common::Held<Effect> effect = EffectMgr::Instance().CreateEffect(entry.file, entry.macros.get());
    if (!effect) Remove(entry);
    std::lock_guard lock(lock_);
    if (effect && !isReleased_) held_.push_back(common::Hold(effect.get()));
    return effect;
}

void RecentEffects::Remove(const Entry &entry) {
    std::lock_guard lock(lock_);
    // Compares addresses, not contents, so only this very entry is removed.
    std::erase_if(entries_, [&](const EntryPtr &known) { return known.get() == &entry; });
}

void RecentEffects::Save() {
    // If Compile has not started, the old list was never read, and saving would overwrite it.
    if (!hasBegun_) return;
    Release(); // leaves only the effects that the game has requested itself
    XmlDoc document;
    document.CreateRoot("Kivo");
    const std::vector<common::Held<Effect>> used = EffectMgr::Instance().HoldAll();
    // An entry without techniques would be read back as one that wants all of them, so it is not
    // written.
    for (const common::Held<Effect> &effect : used)
        if (const Entry entry(*effect); entry.macros->GetText() == effect->GetMacroText() && !entry.techniques.empty())
            entry.Write(document, 0);
    std::lock_guard lock(lock_);
    // Compares file and macro text, so an effect in use is not written a second time. An effect
    // that the loop above has skipped is not carried over either.
    for (const auto &entry : entries_)
        if (entry->unusedRuns < kMaxUnusedRuns && std::ranges::none_of(used, [&](const auto &effect) {
                return entry->file == effect->GetName().c_str() && entry->macros->GetText() == effect->GetMacroText();
            }))
            entry->Write(document, entry->unusedRuns + 1);
    document->SaveFile(GetPath());
}

void RecentEffects::Release() {
    std::vector<common::Held<Effect>> held; // destroyed after the lock is released
    std::lock_guard lock(lock_);
    held.swap(held_);
    isReleased_ = true;
}

void RecentEffects::Reset() {
    // Both tasks must stop first, because a running piece could still fill held_ or entries_.
    // recent_ comes before stages_, because Load runs in recent_ and adds pieces to stages_.
    recent_.Stop();
    stages_.Stop();
    Release();
    std::lock_guard lock(lock_);
    entries_.clear();
    // Lets the next Compile start again and LoadEntry load effects again.
    isReleased_ = hasBegun_ = false;
}

} // namespace kivo::render
