#include "client/MobileLoader.h"

#include "engine/audio/Module.h"
#include "engine/collision/Module.h"
#include "engine/common/log/LogPrint.h"
#include "engine/detour/Module.h"
#include "engine/game/modules/LibraryMgr.h"
#include "engine/kvapp/Module.h"
#include "engine/kvmedia/Module.h"
#include "engine/kvruvolive/Module.h"
#include "engine/physics2d/Module.h"
#include "engine/python/Module.h"
#include "engine/qel/Module.h"
#include "engine/render/Module.h"
#include "engine/ruvomini/Module.h"
#include "engine/social/Module.h"
#include "engine/terrain/Module.h"
#include "engine/voice/Module.h"
#include "engine/world/Module.h"
#include "engine/world2d/Module.h"
#include "engine/zidaruz/Module.h"

namespace kivo::client {

namespace {

struct StaticModule {
    const char *name;
    game::ModuleEntry entry;
    game::PluginInit pluginInit = nullptr; // for scripts that load the module as a plug-in
};

// Initialized and started in this order.
constexpr StaticModule kModules[] = {
    {"render.dll", render::GetModule},
    {"python.dll", python::GetModule},
    {"audio.dll", audio::GetModule},
    {"world.dll", world::GetModule, world::InitPlugin},
    {"terrain.dll", terrain::GetModule, terrain::InitPlugin},
    {"collision.dll", collision::GetModule, collision::InitPlugin},
    {"detour.dll", detour::GetModule, detour::InitPlugin},
    {"ruvomini.dll", ruvomini::GetModule, ruvomini::InitPlugin},
    {"voice.dll", voice::GetModule, voice::InitPlugin},
    {"zidaruz.dll", zidaruz::GetModule, zidaruz::InitPlugin},
    {"kvmedia.dll", media::GetModule, media::InitPlugin},
    {"kvruvolive.dll", ruvolive::GetModule, ruvolive::InitPlugin},
    {"kvapp.dll", app::GetModule, app::InitPlugin},
    {"qel.dll", qel::GetModule, qel::InitPlugin},
    {"social.dll", social::GetModule, social::InitPlugin},
    {"world2d.dll", world2d::GetModule, world2d::InitPlugin},
    {"physics2d.dll", physics2d::GetModule, physics2d::InitPlugin},
};

// Connections end first, because scripts are notified of that. Then modules release the objects that they hold of other
// modules: scripts and their modules before the worlds, and everything before the renderer.
constexpr const char *kPrereleaseOrder[] = {
    "qel.dll",     "ruvomini.dll", "zidaruz.dll",    "voice.dll",  "audio.dll",  "collision.dll",
    "detour.dll",  "world2d.dll",  "physics2d.dll",  "social.dll", "python.dll", "world.dll",
    "terrain.dll", "kvmedia.dll",  "kvruvolive.dll", "kvapp.dll",  "render.dll", "utils.dll",
};

bool StartLibrary(const char *name, bool init) {
    if (game::LibraryMgr::Instance().Start(name, init)) return true;
    common::LogError("Failed to start %s!", name);
    return false;
}

} // namespace

bool MobileLoader::LoadModules() {
    if (common::HasRealLog() && !StartLibrary("log.dll", true)) return false;
    if (!StartLibrary("utils.dll", true)) return false;
    game::LibraryMgr &libraries = game::LibraryMgr::Instance();
    for (const StaticModule &module : kModules) libraries.RegisterStatic(module.name, module.entry, module.pluginInit);
    for (const StaticModule &module : kModules) {
        if (libraries.Load(module.name, true)) continue;
        common::LogError("Failed to load %s!", module.name);
        return false;
    }
    for (const StaticModule &module : kModules)
        if (!StartLibrary(module.name, false)) return false;
    return true;
}

void MobileLoader::UnloadModules() {
    for (const char *name : kPrereleaseOrder) game::LibraryMgr::Instance().Prerelease(name);
    common::g_interfaces.Clear();
}

} // namespace kivo::client
