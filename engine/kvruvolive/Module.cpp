/*
 * Connects this library to the engine's module registry and to the script interpreter. GetModule
 * must run first, because constructing Module sets the flag without which InitPlugin returns null.
 * The entry that InitPlugin returns delivers the queued player events whenever its function is
 * called.
 */
#include "engine/kvruvolive/Module.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "engine/kvruvolive/script/RuvoLiveScript.h"
#include "engine/python/CallbackModule.h"

namespace kivo::ruvolive {

namespace {

bool s_hasModule = false;

class Module final : public python::CallbackModule<DropPlayerCallbacks> {
public:
    Module() { s_hasModule = true; }

    bool Init(IInterfaceMgr &directory) override {
        // The sink comes before the base class's Init, so that messages logged during that call
        // are not lost.
        g_log.Install(std::make_shared<common::LibraryMessages<>>());
        return ModuleBase::Init(directory);
    }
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
