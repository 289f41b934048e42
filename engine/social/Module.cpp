#include "engine/social/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/python/CallbackModule.h"
#include "engine/social/SocialModule.h"
#include "engine/social/farrowsdk/Bridge.h"

namespace kivo::social {

namespace {

class Module final : public python::CallbackModule<ReleaseScriptObjects> {
public:
    bool Start(IInterfaceMgr &directory) override {
        farrowsdk::SetLogInterface([](const char *line) { common::LogError("%s", line); });
        return CallbackModule::Start(directory);
    }
    void Release() override { farrowsdk::Disconnect(); }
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
