/*
 * Connects the navigation to the engine's module life cycle and to scripts. Init publishes the two
 * interfaces, Start binds the services and the log channel, and the two release steps are passed
 * on to DetourSystem.
 */
#include "engine/detour/Module.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/detour/DetourSystem.h"
#include "engine/detour/ScriptModule.h"
#include "engine/python/IPython.h"

namespace kivo::detour {

using common::g_interfaces;

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        // The cast matters if the directory stores untyped pointers: the address has to be that of
        // the interface.
        directory.Register(IDetourSystem::kName, static_cast<IDetourSystem *>(&DetourSystem::Instance()));
        directory.Register(IPyDetour::kName, &GetPyDetour());
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "DETOUR");
        return true;
    }
    void Prerelease() override { DetourSystem::Instance().Prerelease(); }
    void Release() override { DetourSystem::Instance().ReleaseAll(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup findApi) {
    static python::PluginEntry entry;
    // Checked from left to right, so the script module is not created without an interpreter
    // interface and a matching API. Otherwise the caller gets null.
    return g_interfaces.python && findApi("PythonApi2.1") && CreateScriptModule() ? &entry : nullptr;
}

} // namespace kivo::detour
