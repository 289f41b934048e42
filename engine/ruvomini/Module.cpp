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
        Function<[] { GetRuvoMini().Start(); }>(
            "start",
            "start()\n"
            "Starts RuvoMini, the streaming platform's voice client. get_message returns whether this has worked."),
        Function<[] { GetRuvoMini().Close(); }>("close", "close()\n"
                                                         "Ends RuvoMini, and deletes the messages that are waiting."),
        Function<[](const char *json, int context) { return GetRuvoMini().Control(json, context); }>(
            "control",
            "control(json_cmd, context) -> str\n"
            "Sends RuvoMini a command as JSON, and a number. Returns an empty string: results are messages."),
        Function<[] { return GetRuvoMini().GetMessage(); }>("get_message",
                                                            "get_message() -> str\n"
                                                            "Returns the next message as JSON, or an empty string."),
        Function<[] { GetRuvoMini().SetSpeaker(); }>("set_speaker", "set_speaker()\n"
                                                                    "Has no effect on the desktop."),
        Function<[] { GetRuvoMini().SetAudience(); }>("set_audience", "set_audience()\n"
                                                                      "Has no effect on the desktop."),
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
