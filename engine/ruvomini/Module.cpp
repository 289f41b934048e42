#include "engine/ruvomini/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/ruvomini/RuvoMini.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"

namespace kivo::ruvomini {

using namespace python;

namespace {

bool s_hasModule = false;

// If scripts have not closed the mini client, it continues to run after the game has ended.
class Module final : public ModuleBase {
public:
    Module() { s_hasModule = true; }
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register(IRuvoMini::kName, &GetRuvoMini());
        return true;
    }
};

void InitRuvoMiniModule() {
    static constexpr PyMethodDef kFunctions[] = {
        Function<[] { GetRuvoMini().Start(); }>("start", "start()\nOpens the mini client."),
        Function<[] { GetRuvoMini().Close(); }>("close", "close()\nCloses the mini client."),
        Function<[](const char *json, int context) { return GetRuvoMini().Control(json, context); }>(
            "control", "control(json_cmd, context) -> ''\nSends the mini client a command."),
        Function<[] { return GetRuvoMini().GetMessage(); }>(
            "get_message", "get_message() -> str\nThe mini client's next result text, or ''."),
        Function<[] { GetRuvoMini().SetSpeaker(); }>("set_speaker", "set_speaker()\nMakes the mini client a speaker."),
        Function<[] { GetRuvoMini().SetAudience(); }>("set_audience",
                                                      "set_audience()\nMakes the mini client a listener."),
    };
    if (!CreateModule({.name = "ruvomini", .doc = "RuvoMini wrapper", .functions = kFunctions})) CheckScriptError();
}

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

PluginEntry *InitPlugin(game::PythonApiLookup) {
    if (!s_hasModule) return nullptr;
    InitRuvoMiniModule();
    static PluginEntry entry;
    return &entry;
}

} // namespace kivo::ruvomini
