#include "engine/game/modules/LibraryMgr.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IModule.h"
#include "engine/framework/Text.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/utils/profiling/IMemMonitor.h"

#include <cstring>

namespace kivo::game {

using common::LogLevel;
using common::LogPrint;

static uint32_t GetKey(const char *name) { return common::HashString(sys::ToLowerCopy(name).c_str()); }

LibraryMgr &LibraryMgr::Instance() {
    static LibraryMgr libraries(InterfaceMgr::Instance());
    return libraries;
}

ILibraryLoader *LibraryMgr::RegisterStatic(const char *name, ModuleEntry entry, PluginInit pluginInit) {
    const uint32_t key = GetKey(name);
    if (auto found = libraries_.find(key); found != libraries_.end()) return &found->second;
    utils::ScopedMemMonitor monitor("Load library \"%s\"", name);
    return &libraries_.try_emplace(key, key, entry, pluginInit).first->second;
}

ILibraryLoader *LibraryMgr::Load(const char *name, bool init) {
    uint32_t key = GetKey(name);
    auto found = libraries_.find(key);
    if (found == libraries_.end()) {
        utils::ScopedMemMonitor monitor("Load library \"%s\"", name);
        auto library = LibraryLoader2::BindByName(name, key);
        if (!library) return nullptr;
        found = libraries_.emplace(key, *library).first;
    }
    if (init && !found->second.initialized && !Init(name, found->second)) {
        libraries_.erase(found);
        return nullptr;
    }
    return &found->second;
}

bool LibraryMgr::Init(const char *name, LibraryLoader2 &library) {
    IModule *module = library.GetModule();
    if (!module) return false;
    // Announces every module except the log.
    if (!std::strstr(name, "log")) LogPrint(LogLevel::Info, "Init %s (%u)", name, library.GetId());
    library.initialized = module->Init(directory_);
    return library.initialized;
}

bool LibraryMgr::Start(const char *name, bool init) {
    utils::ScopedMemMonitor monitor("Start module \"%s\"", name);
    if (!Load(name, init)) return false;
    IModule *module = libraries_.at(GetKey(name)).GetModule();
    if (!module) return true;
    LogPrint(LogLevel::Info, "Start %s", name);
    return module->Start(directory_);
}

void LibraryMgr::Prerelease(const char *name) {
    auto found = libraries_.find(common::HashString(name));
    if (found == libraries_.end() || !found->second.initialized) return;
    LogPrint(LogLevel::Info, "Prerelease %s (%u)", name, found->first);
    found->second.GetModule()->Prerelease();
}

void LibraryMgr::Release(const char *name, bool releaseModule) {
    auto found = libraries_.find(common::HashString(name));
    if (found == libraries_.end()) return;
    if (releaseModule && found->second.initialized) found->second.GetModule()->Release();
    libraries_.erase(found);
}

void LibraryMgr::ReleaseAll() {
    const uint32_t audio = common::HashString("audio.dll");
    for (auto &[key, library] : libraries_) {
        if (key == audio || !library.initialized) continue;
        LogPrint(LogLevel::Info, "Release %u", key);
        library.GetModule()->Release();
    }
    Release("audio.dll", true);
    libraries_.clear();
}

void ShutdownLibraries() {
    InterfaceMgr::Instance().Clear();
    LibraryMgr::Instance().ReleaseAll();
}

} // namespace kivo::game
