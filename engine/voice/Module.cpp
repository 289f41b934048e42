#include "engine/voice/Module.h"

#include "engine/audio/IAudio.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/voice/Voice.h"
#include "engine/voice/script/ScriptModule.h"

namespace kivo::voice {

namespace {

// Both steps of its shutdown run before those of the audio module.
class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IVoice_1_0", static_cast<IVoice *>(&Voice::Instance()));
        if (const auto *config = directory.Get<utils::XmlDoc>("Config")) Voice::Instance().Configure(*config);
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        Voice::Instance().SetAudio(directory.Get<audio::IAudio>("IAudio_1.16"));
        return true;
    }
    void Prerelease() override {
        Voice::Instance().StopRecording();
        Voice::Instance().Prerelease();
    }
    void Release() override { Voice::Instance().ReleaseRecognizers(); }
};

int PluginUpdate(int) {
    Voice::Instance().Update();
    return 0;
}

int PluginRelease(int) {
    ReleaseScriptModule();
    return 0;
}

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    InitScriptModule();
    static python::PluginEntry entry{PluginUpdate, PluginRelease};
    return &entry;
}

} // namespace kivo::voice
