#include "engine/world/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/world/World.h"

namespace kivo::world {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IWorld_1.51", static_cast<IWorld *>(&World::Instance()));
        World::Instance().ReadSettings(directory.Get<utils::XmlDoc>("Config"));
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        common::GlobalInterfaces &services = common::g_interfaces;
        services.Bind(directory);
        if (services.log) services.log->SetChannelTag(KIVO_LOG_CHANNEL, "WORLD");
        return directory.GetInterface("IAsyncLoader_1.2") && directory.GetInterface("IGame_1.31") &&
               directory.GetInterface("IResFileSystem_1.3");
    }
    void Prerelease() override { World::Instance().Shutdown(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::world
