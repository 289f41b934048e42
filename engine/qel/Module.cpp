#include "engine/qel/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/qel/NetworkLayer.h"
#include "engine/qel/TimerQueue.h"
#include "engine/qel/script/ScriptModules.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::qel {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        if (const auto *config = directory.Get<utils::XmlDoc>("Config")) NetworkLayer::Instance().Configure(*config);
        TimerQueue::Instance().ClearTimers();
        return true;
    }
    // Closes the connections while the scripts' UI and worlds still exist, because scripts are notified and may show
    // it.
    void Prerelease() override { NetworkLayer::Instance().Shutdown(); }
};

int OnFrame(int) {
    NetworkLayer::Instance().UpdateAllNetworks();
    return 0;
}

// Sends what the game's logic has written, so that it does not wait for the next frame.
int OnFrameEnd(int) {
    NetworkLayer::Instance().FlushAllNetworks();
    return 0;
}

// Called while the interpreter still runs, because the layer holds script objects.
int OnShutdown(int) {
    NetworkLayer::Instance().Shutdown();
    TimerQueue::Instance().ClearTimers();
    return 0;
}

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    RegisterNetworkModule();
    RegisterTimerModule();
    static python::PluginEntry entry{OnFrame, OnShutdown, OnFrameEnd};
    return &entry;
}

} // namespace kivo::qel
