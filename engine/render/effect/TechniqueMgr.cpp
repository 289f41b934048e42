/*
 * Finds, loads, shares and destroys techniques. A request goes from its full name to a family,
 * possibly to the replacement for the current shader level, and then to the variant with the same
 * macro text; on a miss, the technique is loaded and added. Families hold plain pointers, so a
 * technique can stay findable without any user. One mutex guards this bookkeeping, while loading
 * and destroying happen outside it. Releasing a last reference takes the same mutex, so no
 * reference that may be the last can be dropped while it is held.
 */
#include "engine/render/effect/TechniqueMgr.h"

#include "engine/common/TextMap.h"
#include "engine/common/log/LogPrint.h"
#include "engine/fx/EffectFactory.h"
#include "engine/game/IGame.h"
#include "engine/render/cache/EffectCacheSL.h"
#include "engine/render/cache/PreloadEffectCacheData.h"
#include "engine/render/cache/RecentEffects.h"
#include "engine/render/cache/ShaderTask.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/ShaderMacro.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/utils/xml/XmlDoc.h"

#include <chrono>
#include <set>

namespace kivo::render {
namespace {

constexpr std::string_view kSeparator = "::";

// The macros of the simple technique, one bit each.
constexpr const char *kSimpleMacros[] = {
    "SEPARATE_ALPHA_TEX", "POSI_SCREEN",        "REVERT_V",      "MUL_TEXTURE",   "MUL_TEXTURE_A8",
    "MUL_CONSTANT",       "MUL_DIFFUSE",        "MUL_STATURATE", "BLEND_TEXTURE", "MUL_ALPHA_CONSTANT",
    "MUL_ALPHA_DIFFUSE",  "TEXTURE_BLEND_RATE", "FOG_ENABLE"};
// Each bit number is the index of the macro in kSimpleMacros, so both must change together. Index
// 4 has no enumerator, and its macro is therefore always FALSE.
enum SimpleMacro : uint32_t {
    SeparateAlphaTex = 1 << 0,
    PosiScreen = 1 << 1,
    RevertV = 1 << 2,
    MulTexture = 1 << 3,
    MulConstant = 1 << 5,
    MulDiffuse = 1 << 6,
    MulSaturate = 1 << 7,
    BlendTexture = 1 << 8,
    MulAlphaConstant = 1 << 9,
    MulAlphaDiffuse = 1 << 10,
    TextureBlendRate = 1 << 11,
    FogEnabled = 1 << 12,
};
// Indexed by SimplePosition, and by SimpleColor.
constexpr uint32_t kPositionMacros[] = {0, PosiScreen, PosiScreen | RevertV, FogEnabled};
constexpr uint32_t kColorMacros[] = {MulConstant,
                                     MulDiffuse,
                                     MulTexture,
                                     MulConstant | MulTexture,
                                     MulDiffuse | MulTexture,
                                     MulDiffuse | MulTexture | MulSaturate,
                                     MulAlphaConstant | MulDiffuse,
                                     MulAlphaDiffuse | MulConstant,
                                     MulDiffuse | BlendTexture,
                                     TextureBlendRate};

// A negative mode becomes a huge index, so it yields 0 like any other value outside the table.
uint32_t GetRow(std::span<const uint32_t> table, int32_t mode) { return size_t(mode) < table.size() ? table[mode] : 0; }

} // namespace

// All variants of a technique with the same full name. Each spelling of a name that has been requested has its own
// family, which points to the family of the normalized name. So finding a technique again takes only one lookup, and
// its path does not have to be normalized.
struct TechniqueMgr::Family {
    struct Variant {
        const std::string *macroText; // equal texts have one address
        EffectTechnique *technique;
    };

    // Compares addresses, not characters, so the argument must be the pooled text itself and not a
    // copy of it.
    auto Find(const std::string &macroText) { return std::ranges::find(variants, &macroText, &Variant::macroText); }

    std::string keyText;
    // Families point to each other and to themselves, so their addresses must not change while
    // they are in the map.
    Family *normalized = this;
    Family *forLevel = nullptr; // its replacement in that version of the shader configuration
    uint32_t configVersion = 0;
    std::vector<Variant> variants; // hold no references
};

struct TechniqueMgr::State {
    std::mutex lock; // for the next four
    common::TextMap<Family> families;
    // InvalidateEffect moves techniques here from their families. They can no longer be found, and
    // leave the list with their last reference.
    std::vector<EffectTechnique *> forgotten; // still in use
    // Each entry owns one reference. The pointer as key lets InvalidateEffect find the entry of a
    // technique.
    std::map<ITechnique *, TechniquePtr> preloaded;
    bool keepUnreferenced = true;

    TexturePtr mipmapDebugTexture;
    bool initialized = false;
};

TechniqueMgr &TechniqueMgr::Instance() {
    static TechniqueMgr &manager = *new TechniqueMgr;
    return manager;
}

TechniqueMgr::TechniqueMgr() : state_(*new State) {}

void TechniqueMgr::Init() {
    // Only the first call has an effect, until ReleaseAll clears the flag.
    if (std::exchange(state_.initialized, true)) return;
    int32_t behavior = 0;
    if (const utils::XmlDoc *config = common::g_interfaces.game ? common::g_interfaces.game->GetConfig() : nullptr)
        (*config)->GetAttributeInt("render", "EffectCacheBehavior", behavior, 0);
    fx::EffectFactory::Instance().behavior = uint32_t(behavior);
    if (behavior) fx::EffectFactory::Instance().SetCache(GetEffectCacheSL());
}

// --- Finding

TechniqueMgr::Family *TechniqueMgr::FindFamily(std::string_view fullName) {
    // Must be called with the lock held, because a miss adds families. The result is the family of
    // the normalized name, or null if the name has no "::".
    if (const auto found = state_.families.find(fullName); found != state_.families.end())
        return found->second.normalized;

    const size_t separator = fullName.find(kSeparator);
    if (separator == fullName.npos) return nullptr;
    Family &family = state_.families[std::string(fullName)];
    family.keyText = fullName;
    const std::string keyText = NormalizeEffectPath(fullName.substr(0, separator)).append(fullName.substr(separator));
    // If the name is already normalized, this is the entry that was just added, and it points to
    // itself.
    family.normalized = &state_.families[keyText];
    family.normalized->keyText = keyText;
    return family.normalized;
}

TechniqueMgr::Family *TechniqueMgr::Redirect(Family &family) {
    const ShaderConfig &config = ShaderConfig::Instance();
    // The replacement is looked up once for each version of the configuration. Only one step is
    // followed: a replacement of the replacement is not considered. A family without a replacement
    // stands for itself.
    if (const uint32_t version = config.GetVersion(); family.configVersion != version) {
        const std::optional<std::string> name = config.GetLevelName(family.keyText, config.GetLevel());
        family.forLevel = name ? FindFamily(*name) : &family;
        family.configVersion = version;
    }
    return family.forLevel;
}

TechniquePtr TechniqueMgr::CreateTechniqueByName(std::string_view fullName, const IShaderMacro *macros, bool redirect) {
    const std::string &macroText = macros ? macros->GetText() : ShaderMacro::kNoText;

    std::unique_lock lock(state_.lock);
    Family *requested = FindFamily(fullName);
    Family *family = requested && redirect ? Redirect(*requested) : requested;
    if (!family) return nullptr;
    if (const auto found = family->Find(macroText); found != family->variants.end()) {
        // The reference is taken under the lock, so that ReleaseTechnique on another thread cannot
        // destroy the technique in between.
        common::Held<EffectTechnique> technique = common::Hold(found->technique);
        lock.unlock();
        technique->RequestShaders();
        return technique;
    }

    // Copies, because ReleaseAll may clear the families as soon as the lock is free. The requested
    // name is the one before the redirection.
    const std::string keyText = family->keyText, requestedName = requested->keyText;
    lock.unlock();
    return AddTechnique(LoadTechnique(keyText, requestedName, macros));
}

TechniquePtr TechniqueMgr::CreateTechniqueByFile(std::string_view path, std::string_view name,
                                                 const IShaderMacro *macros, bool redirect) {
    std::string fullName;
    fullName.reserve(path.size() + kSeparator.size() + name.size());
    return CreateTechniqueByName(fullName.append(path).append(kSeparator).append(name), macros, redirect);
}

TechniquePtr TechniqueMgr::GetSimpleTechnique(SimplePosition position, SimpleColor color) {
    // The colors with separate alpha follow the plain ones at this distance. For color row 3 with
    // separate alpha and position row 2, the bits are 40 | 1 | 6 = 47, which sets macros 0, 1, 2,
    // 3 and 5 to TRUE.
    constexpr auto separate = int32_t(WithSeparateAlpha({}));
    const auto mode = int32_t(color);
    const uint32_t on =
        GetRow(kPositionMacros, int32_t(position)) |
        (mode < separate ? GetRow(kColorMacros, mode) : GetRow(kColorMacros, mode - separate) | SeparateAlphaTex);
    const ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
    // Every macro is declared, also those that are off, so each combination has a complete macro
    // text.
    for (size_t i = 0; i < std::size(kSimpleMacros); ++i)
        macros->AddMacro(kSimpleMacros[i], on >> i & 1 ? "TRUE" : "FALSE");
    return CreateTechniqueByName("common\\shader\\simpletech.fx::TShader", macros.get(), true);
}

// --- Loading

EffectTechnique *TechniqueMgr::LoadTechnique(const std::string &keyText, const std::string &requestedName,
                                             const IShaderMacro *macros) {
    // The separator is present, because FindFamily accepts no name without it.
    const size_t separator = keyText.find(kSeparator);
    const std::string path = keyText.substr(0, separator), name = keyText.substr(separator + kSeparator.size());
    const utils::ScopedMemMonitor monitor("CreateEffect %s tech_name %s", path.c_str(), name.c_str());
    const auto start = std::chrono::steady_clock::now();

    auto *technique = new EffectTechnique({keyText, requestedName, macros});
    const bool loaded = technique->Load(path, name, macros);
    technique->SharedObject::SetName(common::SharedString(std::string_view(loaded ? path : keyText)));
    if (!loaded) {
        common::DumpTraceLog();
        common::LogError("Technique %s::%s is not found!", path.c_str(), name.c_str());
        // If this file is missing, too, the technique stays empty, without a pass to draw.
        technique->Load("common\\shader\\nulltech.fx", "TShader", nullptr);
        technique->isNull_ = true;
        return technique;
    }

    const double time = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    if (macros)
        common::LogPrint(0, "create effect %s:%s *** time: %.2f ms ***\n\t\tmacro:%s", path.c_str(), name.c_str(), time,
                         macros->GetText().c_str());
    else
        common::LogPrint(0, "create effect %s:%s *** time: %.2f ms ***", path.c_str(), name.c_str(), time);
    return technique;
}

// If two threads have loaded the same technique, the first one is used.
TechniquePtr TechniqueMgr::AddTechnique(EffectTechnique *technique) {
    // Declared outside the block, because the new reference has to survive the unlocking.
    common::Held<EffectTechnique> first;
    {
        std::lock_guard lock(state_.lock);
        // The family is looked up again instead of being passed in, because it may have been
        // removed during loading; FindFamily then adds it anew.
        Family &family = *FindFamily(technique->GetKeyText());
        const auto found = family.Find(technique->GetMacroText());
        if (found == family.variants.end()) {
            family.variants.push_back({&technique->GetMacroText(), technique});
            first = common::Hold(technique);
        } else {
            first = common::Hold(found->technique);
        }
    }
    // The technique of the slower thread was never in a family, so nobody else can have it.
    if (first.get() != technique) technique->Destroy();
    first->RequestShaders();
    return first;
}

bool TechniqueMgr::Preload(std::string_view path, const char *name) {
    if (name) {
        TechniquePtr technique = CreateTechniqueByFile(path, name, nullptr, true);
        if (!technique || technique->IsNull()) return false;
        std::lock_guard lock(state_.lock);
        // If the technique is already there, try_emplace does not take the pointer. The spare
        // reference is then released after the lock, which was declared later and is destroyed
        // first.
        state_.preloaded.try_emplace(technique.get(), std::move(technique));
        return true;
    }
    const common::Held<Effect> effect = EffectMgr::Instance().CreateEffect(path, nullptr);
    // The empty string is needed for a technique without a name: null would select this branch
    // again and recurse without end. A technique that fails does not change the result, which only
    // tells whether the effect was created.
    for (uint32_t i = 0; effect && i < effect->GetTechniqueCount(); ++i)
        Preload(path, effect->GetTechniqueName(i) ? effect->GetTechniqueName(i) : "");
    return effect != nullptr;
}

bool TechniqueMgr::PreloadEffectCache(std::span<const EffectPreloadEntry> entries) {
    PreloadEffectCacheData &task = PreloadEffectCacheData::GetPreloadData();
    // Init of this class must have run before, because it sets the behavior from the
    // configuration. With 0, there is no cache to preload.
    if (!fx::EffectFactory::Instance().behavior || !task.Init(entries)) return false;
    task.StartLoad();
    return true;
}

EffectPreloadProgress TechniqueMgr::GetPreloadProgress() const {
    return PreloadEffectCacheData::GetPreloadData().GetPreloadProgress();
}

// --- Release

// The last reference is released under the lock, so that no thread can find the technique before it is destroyed.
void TechniqueMgr::ReleaseTechnique(Technique &released) {
    auto &technique = static_cast<EffectTechnique &>(released);
    {
        std::lock_guard lock(state_.lock);
        // Another thread may have found the technique since Release saw the last reference. The
        // count is then 2 and drops to 1 here, and the technique lives on.
        if (technique.DecRef() > 0) return;
        // An unloaded technique is no longer in a family. After ReleaseAll it is not in the list
        // either, and the erase does nothing.
        if (technique.isUnloaded_) {
            std::erase(state_.forgotten, &technique);
        } else {
            // The technique stays in its family with a count of 0, until it is requested again or
            // purged.
            if (state_.keepUnreferenced) return;
            std::erase_if(FindFamily(technique.GetKeyText())->variants,
                          [&](const Family::Variant &variant) { return variant.technique == &technique; });
        }
    }
    technique.Destroy();
}

void TechniqueMgr::SetKeepUnreferenced(bool keep) {
    {
        std::lock_guard lock(state_.lock);
        state_.keepUnreferenced = keep;
    }
    if (keep) return;
    // The flag is cleared before this, so techniques that lose their last reference from now on
    // are destroyed at once. The purge then handles those that were already unused.
    RecentEffects::Instance().Release();
    PurgeUnreferenced();
}

void TechniqueMgr::PurgeUnreferenced() {
    std::vector<EffectTechnique *> unused;
    {
        std::lock_guard lock(state_.lock);
        for (auto &[name, family] : state_.families)
            std::erase_if(family.variants, [&](const Family::Variant &variant) {
                // Only a look-up under this lock could hand out an unused technique again, so once
                // the variant is removed, it can be destroyed after unlocking.
                if (variant.technique->GetRefCount() > 0) return false;
                unused.push_back(variant.technique);
                return true;
            });
    }
    for (EffectTechnique *technique : unused) technique->Destroy();
}

void TechniqueMgr::InvalidateEffect(std::string_view path) {
    const auto fileOf = [](const Family &family) {
        return ToEffectFile(family.keyText.substr(0, family.keyText.find(kSeparator)));
    };
    const std::string wanted = ToEffectFile(NormalizeEffectPath(path));
    std::set<std::string> files{wanted}; // and its replacements in the shader configuration
    std::vector<EffectTechnique *> unused;
    std::vector<TechniquePtr> preloaded; // released after unlocking
    {
        std::lock_guard lock(state_.lock);
        // A separate pass, because the family of a replacement may come before the family that
        // refers to it.
        for (const auto &[name, family] : state_.families)
            if (family.forLevel && fileOf(family) == wanted) files.insert(fileOf(*family.forLevel));
        for (auto &[name, family] : state_.families) {
            if (family.variants.empty() || !files.contains(fileOf(family))) continue;
            // The family itself stays, but without variants, so the next request loads the file
            // again.
            for (const Family::Variant &variant : std::exchange(family.variants, {})) {
                // Tells ReleaseTechnique to look in the forgotten list instead of the family.
                variant.technique->isUnloaded_ = true;
                (variant.technique->GetRefCount() ? state_.forgotten : unused).push_back(variant.technique);
                // The reference is moved out, not dropped, because dropping the last one here
                // would lock the mutex a second time. A preloaded technique has a count above 0,
                // so it is in the forgotten list by now and leaves it when `preloaded` is
                // destroyed.
                if (auto held = state_.preloaded.extract(variant.technique))
                    preloaded.push_back(std::move(held.mapped()));
            }
        }
    }
    for (EffectTechnique *technique : unused) technique->Destroy();
    for (const std::string &file : files) EffectMgr::Instance().InvalidateFile(file);
}

void TechniqueMgr::ReleaseAll() {
    // Background work stops first, before the techniques are collected and unloaded.
    PreloadEffectCacheData::GetPreloadData().Stop();
    ShaderTask::Instance().Stop();
    RecentEffects::Instance().Reset();
    std::vector<common::Held<EffectTechnique>> techniques;
    std::map<ITechnique *, TechniquePtr> preloaded;
    {
        std::lock_guard lock(state_.lock);
        for (const auto &[name, family] : state_.families)
            for (const Family::Variant &variant : family.variants) {
                // This reference keeps the technique alive through the loop below. Those without
                // other holders are destroyed when the vector goes away at the end.
                techniques.push_back(common::Hold(variant.technique));
                // Without this mark, the last release would obey keepUnreferenced and leave a
                // technique that no family knows.
                variant.technique->isUnloaded_ = true;
            }
        for (EffectTechnique *technique : std::exchange(state_.forgotten, {}))
            techniques.push_back(common::Hold(technique));
        state_.families.clear();
        preloaded.swap(state_.preloaded);
    }
    // Happens without the lock, since releasing may need it, and before the counting, so that
    // preloading does not show up as a holder.
    preloaded.clear();

    for (const auto &technique : techniques) {
        const char *name = technique->SharedObject::GetName().c_str();
        // One reference belongs to `techniques`, so a count of 3 means two outside holders.
        const int32_t holders = technique->GetRefCount() - 1;
        if (holders && !technique->GetMacroText().empty())
            common::LogWarning("Technique %s ref count is %d, macro %s", name, holders,
                               technique->GetMacroText().c_str());
        else if (holders)
            common::LogWarning("Technique %s ref count is %d!", name, holders);
        // Done even if there are holders left; they keep the object, which is destroyed with their
        // last release.
        technique->Unload();
    }
    state_.mipmapDebugTexture.reset();
    state_.initialized = false;
}

// --- Debugging

ITexture *TechniqueMgr::GetMipmapDebugTexture() {
    // Loaded at the first request, and tried again at the next one if that gave null. The manager
    // keeps the reference until ReleaseAll, so the caller gets a plain pointer.
    if (!state_.mipmapDebugTexture)
        state_.mipmapDebugTexture = TextureMgr::Instance().CreateTexture("common/textures/mipmap_debug.dds");
    return state_.mipmapDebugTexture.get();
}

void TechniqueMgr::AddDebugInfo(const utils::XmlDoc &parent) { parent.AddChild("TechniqueMgr"); }

} // namespace kivo::render
