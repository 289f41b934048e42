// The client, with additions for tests that need native code: a recorder, the sandbox for scripts (`import
// sandbox_rig`), and a way to lose the Direct3D device (`import device_rig`).
//
//     client_rig [record FILE | replay FILE [DUMP]]
#include "client/Client2.h"
#include "client/ClientMain.h"
#include "engine/game/record/EventRecorder.h"
#include "engine/game/record/EventReplayer.h"
#include "engine/python/ISandbox.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "platform/d3d9/D3DX.h"
#include "platform/d3d9/Device.h"

using namespace kivo;
using python::ISandbox;

namespace {

template <auto operation>
struct Operation;

// Prints and clears any exception that the operation leaves pending.
template <class Result, class... Parameters, Result (ISandbox::*operation)(Parameters...)>
struct Operation<operation> {
    static Result Call(Parameters... parameters) {
        struct Report {
            ~Report() { python::PrintScriptError(python::LastError::Leave); }
        } report;
        return (python::Service<ISandbox>::Get().*operation)(parameters...);
    }
};

#define OPERATION(name) python::Function<Operation<&ISandbox::name>::Call>(#name, "")
#define QUESTION(name) python::Function<&ISandbox::name>(#name, "")
constexpr PyMethodDef kFunctions[] = {
    OPERATION(SetPrivileged),
    QUESTION(IsPrivileged),
    OPERATION(SetTrackObjects),
    QUESTION(IsTrackingObjects),
    QUESTION(IsEntered),
    OPERATION(Enter),
    OPERATION(Exit),
    OPERATION(Clear),
    OPERATION(InjectSetterWithGetter),
    OPERATION(InjectSetterWithValue),
    OPERATION(InjectProtector),
    OPERATION(ProtectList),
    OPERATION(ProtectDict),
    OPERATION(ProtectImport),
    OPERATION(InjectObjectCleaner),
};

bool LoseDevice(uint32_t polls, uint32_t failedResets) { return platform::d3d9::LoseDevice({polls, failedResets}); }
constexpr PyMethodDef kDeviceFunctions[] = {
    python::Function<LoseDevice>("lose", "lose(polls, failed_resets)"),
    python::Function<platform::d3d9::GetTranslationCount>("count_translations", ""),
};

game::IEventRecorder *OpenRecorder(bool replays, const char *path, const char *dump, utils::XmlDoc &config) {
    static game::EventRecorder recorder;
    static game::EventReplayer replayer;
    game::IEventRecorder &chosen = replays ? static_cast<game::IEventRecorder &>(replayer) : recorder;
    chosen.SetConfig(&config, "kivo.xml");
    bool debugs;
    config->GetAttributeBool("client", "RecordDebug", debugs, false);
    recorder.SetRecordDebug(debugs);
    if (dump && !replayer.OpenDump(dump)) return nullptr;
    if (!chosen.Open(path)) return nullptr;
    // A replay uses the window size of the recorded run. The recorder ignores GetClientSize, and the replayer
    // SetClientSize.
    int width, height;
    config->GetAttributeInt("client", "WindowClientWidth", width, 800);
    config->GetAttributeInt("client", "WindowClientHeight", height, 600);
    chosen.SetClientSize(width, height);
    chosen.GetClientSize(width, height);
    config->SetAttributeInt("client", "WindowClientWidth", width);
    config->SetAttributeInt("client", "WindowClientHeight", height);
    return &chosen;
}

} // namespace

int main(int count, char **arguments) {
    const std::string_view mode = count > 2 ? arguments[1] : "";
    const bool replays = mode == "replay";
    if ((replays && count <= 4) || (mode == "record" && count == 3)) {
        const char *dump = arguments[3]; // null if there is no such argument, because argv ends with null
        client::Client2::Instance().UseRecorder(std::bind_front(OpenRecorder, replays, arguments[2], dump));
    } else if (count != 1) {
        std::fputs("usage: client_rig [record FILE | replay FILE [DUMP]]\n", stderr);
        return 2;
    }
    PyImport_AppendInittab("sandbox_rig",
                           [] { python::CreateModule({.name = "sandbox_rig", .functions = kFunctions}); });
    PyImport_AppendInittab("device_rig",
                           [] { python::CreateModule({.name = "device_rig", .functions = kDeviceFunctions}); });
    return client::RunClient({});
}
