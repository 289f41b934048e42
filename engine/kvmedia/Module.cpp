#include "engine/kvmedia/Module.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvmedia/Transcoder.h"
#include "engine/kvmedia/script/MediaScript.h"
#include "engine/python/IPython.h"
#include "engine/video/VideoLog.h"

namespace kivo::media {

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
        if (host_) {
            const python::ScopedGIL lock(*host_);
            DropMediaCallbacks();
        }
        KVMediaPlugin::Instance()->CloseAll();
        AbortTranscodes();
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
    CreateMediaModule();
    static python::PluginEntry entry{[](int) {
        ProcessMediaEvents();
        return 0;
    }};
    return &entry;
}

} // namespace kivo::media
