#include "engine/zidaruz/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/world/IPyWorld.h"
#include "engine/zidaruz/ZidarUZ.h"
#include "engine/zidaruz/script/ScriptModule.h"

namespace kivo::zidaruz {

namespace {

bool g_hasModule = false;
const world::IPyWorld *g_worldTypes = nullptr;

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IZIDARUZ_3.1.1", static_cast<IZidarUZ *>(&ZidarUZ::Instance()));
        return true;
    }

    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "ZIDARUZ");
        g_worldTypes = directory.Get<world::IPyWorld>("IWorldPython_1_0");
        return true;
    }

    void Prerelease() override { ZidarUZ::Instance().Prerelease(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    g_hasModule = true;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return g_hasModule && CreateScriptModule(g_worldTypes) ? &entry : nullptr;
}

} // namespace kivo::zidaruz
