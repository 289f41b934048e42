#include "engine/zidaruz/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/zidaruz/ZidarUZ.h"

namespace kivo::zidaruz {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IZIDARUZ_3.1.1", static_cast<IZidarUZ *>(&ZidarUZ::Instance()));
        return true;
    }

    bool Start(IInterfaceMgr &directory) override {
        common::GlobalInterfaces &services = common::g_interfaces;
        services.Bind(directory);
        if (services.log) services.log->SetChannelTag(KIVO_LOG_CHANNEL, "ZIDARUZ");
        return true;
    }

    void Prerelease() override { ZidarUZ::Instance().Prerelease(); }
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

} // namespace kivo::zidaruz
