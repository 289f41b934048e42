#include "engine/audio/Module.h"

#include "engine/audio/Audio.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"

namespace kivo::audio {

namespace {

// Publishes the audio service. The game initializes it later, with the number of channels from its settings.
class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IAudio_1.16", static_cast<IAudio *>(&Audio::Instance()));
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "AUDIO");
        return true;
    }
    void Prerelease() override { Audio::Instance().Prerelease(); }
    void Release() override { Audio::Instance().Release(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::audio
