#include "engine/kvmedia/Module.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvmedia/RecentVideos.h"
#include "engine/kvmedia/Transcoder.h"
#include "engine/kvmedia/script/MediaScript.h"
#include "engine/python/CallbackModule.h"
#include "engine/video/VideoLog.h"

namespace kivo::media {

namespace {

bool s_hasModule = false;

class Module final : public python::CallbackModule<DropMediaCallbacks> {
public:
    Module() { s_hasModule = true; }

    bool Init(IInterfaceMgr &directory) override {
        g_log.Install(std::make_shared<common::LibraryMessages<>>());
        return ModuleBase::Init(directory);
    }
    void Prerelease() override {
        CallbackModule::Prerelease();
        KVMediaPlugin::Instance()->CloseAll();
        AbortTranscodes();
        recent_videos::Save();
    }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    if (!s_hasModule) return nullptr;
    CreateMediaModule();
    recent_videos::Prepare();
    static python::PluginEntry entry{[](int) {
        ProcessMediaEvents();
        return 0;
    }};
    return &entry;
}

} // namespace kivo::media
