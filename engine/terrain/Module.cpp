/*
 * Offers the terrain library to the engine in two steps, and to scripts through a separate entry.
 * Init only registers the two interfaces by name. Start then binds the services and fails without
 * the world or the renderer, while a lack of collision only leads to a notice in the log.
 */
#include "engine/terrain/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/terrain/ScriptModule.h"
#include "engine/terrain/TerrainSystem.h"

namespace kivo::terrain {

using common::g_interfaces;
using common::LogError;

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register(ITerrainSystem::kName, static_cast<ITerrainSystem *>(&TerrainSystem::Instance()));
        directory.Register(IPyTerrainSys::kName, &GetPyTerrainSys());
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "TERRAIN");
        // The comma drops the result of LogError, so the function logs and then returns false.
        if (!g_interfaces.world) return LogError("world.dll(version %s) is needed !", "IWorld_1.51"), false;
        if (!g_interfaces.renderer) return LogError("render.dll(version %s) is needed !", "IRenderer_1.49"), false;
        if (g_interfaces.collision) return true;
        const std::string rule(79, '-');
        for (const char *line :
             {rule.c_str(), "collision.dll is not initialized, we won't have collision detection for terrain",
              rule.c_str()})
            common::LogPrint(common::LogLevel::FrameTrace, "%s", line);
        return true;
    }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup findApi) {
    static python::PluginEntry entry;
    // The tests run from left to right: the script module is only created once the interpreter and
    // its API are found.
    return g_interfaces.python && findApi("PythonApi2.1") && CreateScriptModule() ? &entry : nullptr;
}

} // namespace kivo::terrain
