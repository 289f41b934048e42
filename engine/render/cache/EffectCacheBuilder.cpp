// The functions of EffectMgr for a prepared effect cache: building it, and checking it at the next start.
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/fx/Effect.h"
#include "engine/game/IResFileSystem.h"
#include "engine/render/cache/EffectCacheIndex.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "platform/Files.h"

namespace kivo::render {
namespace {

// RefreshEffectCache writes this file and LoadEffectCache reads it, each in its cache folder.
constexpr const char *kIdentityName = "cache_identity";

// Compiling this many takes hours, so a list that asks for more is a mistake.
constexpr int64_t kMaxVariants = 1 << 20;

// One macro with the values it can take. MakeCombination treats it like a digit of a number.
struct MacroValues {
    std::string name;
    std::vector<std::string> values;
};

void CreateCacheFolder(const std::string &folder) {
    framework::CreateDirectories(platform::FindPathToWrite(common::g_interfaces.resFileSystem->GetWritePath(folder)));
}

// Returns combination `number` of `count`. The last macro varies fastest.
ShaderMacroPtr MakeCombination(const std::vector<MacroValues> &macros, int64_t number, int64_t count) {
    ShaderMacroPtr set = ShaderMacroMgr::CreateMacroSet();
    for (const auto &[name, values] : macros) {
        // `count` shrinks to the number of combinations of the macros still to come. With two
        // values for the first macro, three for the second and number 4 of 6, the first gets 4 / 3
        // = 1 and the second 4 / 1 % 3 = 1, both their second value. Each macro needs at least one
        // value here.
        count /= std::ssize(values);
        const std::string &value = values[size_t(number / count) % values.size()];
        // SetMacro is the way in when AddMacro refuses the name.
        if (!set->AddMacro(name, value)) set->SetMacro(name, value);
    }
    return set;
}

// Also creates the effect's shader programs, because that writes them to the cache.
common::Held<Effect> CompileEffect(const std::string &path, const IShaderMacro *macros) {
    common::Held<Effect> effect = EffectMgr::Instance().CreateEffect(path, macros);
    if (effect) effect->GetFxEffect()->MakePipelines(*device::KivoDevice::Current());
    return effect;
}

} // namespace

// Compiles the plain variant first and gives up if that fails, so no combination is tried for a
// broken effect. Keys are appended, which lets RefreshEffectCache collect several effects in one
// list.
void EffectMgr::CreateAllEffect(const std::string &path, std::vector<EffectKey> &keys) {
    const double start = sys::GetTimeMs();
    const common::Held<Effect> plain = CompileEffect(path, nullptr);
    if (!plain) return common::LogError("CreateAllEffect error %s", path.c_str());
    keys.push_back(plain->GetKey());
    const std::string list = EffectCacheIndex::Instance().GetMacroList(path);
    if (list.empty()) return;

    std::vector<MacroValues> macros;
    int64_t estimate = 1;
    for (std::string &name : EffectCacheIndex::SplitMacroList(list)) {
        // This reference is good only until the next emplace_back, which may move the elements.
        MacroValues &macro = macros.emplace_back(std::move(name));
        if (ShaderMacroMgr::Instance().GetMacroValues(macro.name, macro.values) <= 0)
            common::LogWarning("CreateAllEffect %s, macro :%s，has no validate value", path.c_str(),
                               macro.name.c_str());
        // Capped at one above the limit, so the product cannot overflow and still shows that the
        // limit was passed. A macro without values makes it 0: the loop below then does nothing
        // and only the plain variant remains.
        estimate = std::min(estimate * std::ssize(macro.values), kMaxVariants + 1);
    }
    if (estimate > kMaxVariants) return common::LogError("CreateAllEffect %s has too many variants", path.c_str());
    common::LogPrint(0, "---------------------create all effect info----------------------");
    common::LogPrint(0, "Creating all effect %s, estimated num: %d", path.c_str(), int(estimate));

    int count = 0;
    // A combination that fails to compile is skipped and not counted, and the others go on.
    for (int64_t number = 0; number < estimate; ++number)
        if (const common::Held<Effect> variant = CompileEffect(path, MakeCombination(macros, number, estimate).get())) {
            keys.push_back(variant->GetKey());
            ++count;
        }
    common::LogPrint(0, "createalleffect(%s), total num :%d", path.c_str(), count);
    common::LogPrint(0, "total time cast: %.2f ms", sys::GetTimeMs() - start);
}

// Number 0 builds all effects, and n builds the nth, counted from 1. The list is read only for 0
// and 1, so a caller who goes one by one must start with 1, and later numbers use the index as it
// stands.
bool EffectMgr::RefreshEffectCache(const std::string &folder, const std::string &listFile, int32_t number) {
    EffectCacheIndex &index = EffectCacheIndex::Instance();
    if (number == 0 || number == 1) {
        std::set<std::string> cacheNames;
        if (!index.LoadIdentity(listFile, cacheNames)) return false;
        // Needed before SaveIdentity, which writes the hashes calculated here.
        index.CheckDepends();
    }
    std::vector<EffectKey> keys;
    // The comparison with `number` stands first, so `position` advances for each effect.
    for (int32_t position = 1; const std::string &effect : index.GetEffectList())
        if (position++ == number || number == 0) CreateAllEffect(effect, keys);
    CreateCacheFolder(folder);
    if (!index.SaveIdentity(folder + "//" + kIdentityName, keys)) return false;
    // Only after this does Prerelease save the preload list.
    return identityWritten_ = true;
}

// The order matters: the identity gives the recorded hashes, CheckDepends compares them with the
// files, and only a valid index takes in the records and the preload list.
void EffectMgr::LoadEffectCache() {
    if (!cacheEnabled_) return;
    EffectCacheIndex &index = EffectCacheIndex::Instance();
    const std::string path = cacheFolder_ + '\\' + kIdentityName;
    std::set<std::string> cacheNames;
    if (!index.LoadIdentity(path, cacheNames))
        return common::LogWarning("load cache_identity file error %s", path.c_str());
    index.CheckDepends();
    if (index.IsValid()) {
        index.LoadCacheRecords(cacheFolder_, cacheNames);
        index.LoadPreloadList(preloadListFile_);
    } else {
        // The records stay out, but the cache folder is still created below.
        common::LogError("effect_cache is out of date");
    }
    CreateCacheFolder(cacheFolder_);
}

// Merges the effects listed at this moment into the preload list, provided the cache is on, an
// identity was written and a list file is set.
void EffectMgr::Prerelease() {
    if (cacheEnabled_ && identityWritten_ && !preloadListFile_.empty())
        EffectCacheIndex::Instance().SavePreloadList(preloadListFile_, ListEffects());
}

} // namespace kivo::render
