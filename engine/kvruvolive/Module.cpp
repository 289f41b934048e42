#include "engine/kvruvolive/Module.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "engine/kvruvolive/script/RuvoLiveScript.h"
#include "engine/python/IPython.h"

namespace kivo::ruvolive {

namespace {

bool s_hasModule = false;

class Module final : public ModuleBase {
public:
    Module() { s_hasModule = true; }

    bool Init(IInterfaceMgr &) override {
        g_log.Install(std::make_shared<common::LibraryMessages<>>());
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        host_ = directory.Get<python::IPython>("IPython_1.15");
        return true;
    }
    void Prerelease() override {
        if (!host_) return;
        const python::ScopedGIL lock(*host_);
        DropPlayerCallbacks();
    }

private:
    python::IPython *host_ = nullptr;
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    if (!s_hasModule) return nullptr;
    InitRuvoLiveModule();
    static python::PluginEntry entry{[](int) {
        DispatchRuvoLiveEvents();
        return 0;
    }};
    return &entry;
}

} // namespace kivo::ruvolive
