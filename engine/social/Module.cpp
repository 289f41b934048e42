#include "engine/social/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/social/SocialModule.h"
#include "engine/social/farrowsdk/Bridge.h"

namespace kivo::social {

namespace {

class Module final : public ModuleBase {
public:
    bool Start(IInterfaceMgr &directory) override {
        host_ = directory.Get<python::IPython>("IPython_1.15");
        farrowsdk::SetLogInterface([](const char *line) { common::LogError("%s", line); });
        return true;
    }
    void Prerelease() override {
        if (!host_) return;
        const python::ScopedGIL lock(*host_);
        ReleaseScriptObjects();
    }
    void Release() override { farrowsdk::Disconnect(); }

private:
    python::IPython *host_ = nullptr;
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    CreateScriptModule();
    static python::PluginEntry entry{[](int) { return DispatchSdkEvents(), 0; }};
    return &entry;
}

} // namespace kivo::social
