#include "ruvoipc/MiniClient.h"

#include "engine/common/Json.h"
#include "engine/framework/Path.h"
#include "ruvoipc/Installation.h"
#include "ruvoipc/xmlrpc/Log.h"

#include <cstdio>

namespace kivo::ruvoipc {

namespace {

// If kClose has the number of a launch, the bridge itself has requested it, and it only applies to this launch.
enum Code { kLaunch = 2, kClose, kControl };
constexpr size_t kMaxCommands = 500;
constexpr char kStartType[] = "start-mini", kCloseType[] = "close-mini";

} // namespace

MiniClient::MiniClient()
    : worker_({.run = [this](RuvoCommand &command) { Run(command); }, .maxWaiting = kMaxCommands}) {}

void MiniClient::End(Time deadline) {
    worker_.End(deadline, [&] { link_.Abort(); });
    link_.Stop();
}

int MiniClient::Start(const char *program, const char *arguments) {
    if (!isClosing_ && status_ == Running) return -2;
    worker_.Push({kLaunch, XmlRpcValue::arrayOf(program, arguments)});
    return 0;
}

int MiniClient::Control(const char *json, int context) {
    if (status_ != Running) return -2;
    worker_.Push({kControl, XmlRpcValue::arrayOf(json, context)});
    return 0;
}

void MiniClient::Close() {
    isClosing_ = true;
    worker_.Push({kClose});
}

void MiniClient::Run(RuvoCommand &command) {
    auto &[code, arguments] = command;
    switch (code) {
    case kLaunch:
        return RunLaunch(arguments[0].as<std::string>(), arguments[1].as<std::string>());
    case kClose:
        if (!arguments.valid() || arguments.as<int>() == launches_) RunClose(!arguments.valid());
        return;
    case kControl:
        if (!link_.Connection() || link_.Call("ControlMini", arguments)) return;
        const std::string &text = arguments[0].as<std::string>();
        const common::Json json = common::JsonParse(text);
        return Report(json ? common::JsonGetString(json.get(), "type") : text, -1, "ipc execute error");
    }
}

void MiniClient::RunLaunch(const std::string &program, const std::string &arguments) {
    link_.Stop();
    ++launches_;
    status_ = Stopped;
    isClosing_ = false;
    const int port = link_.Serve(0, [&](XmlRpc::XmlRpcServer &server) {
        XmlRpc::setVerbosity(0);
        const auto onGetJson = [this](XmlRpcValue &parameters) {
            const int code = parameters[1].as<int>();
            OnGetJson(parameters[0].as<std::string>(), code);
            return XmlRpcValue(1);
        };
        server.registerMethod("OnGetJson", {onGetJson});
        server.onConnectionLost = [this] {
            std::printf("AudioXmlServerConn_OnIOError\n");
            Abort(kCloseType, 0, "ruvomini has exit");
        };
    });
    if (port < 0) return Report(kStartType, -1, "create xmlrpc server fail");
    if (!StartWithLine(program, arguments + " " + std::to_string(port), framework::FolderOf(program)).id) {
        link_.Stop();
        return Report(kStartType, -2, "create process fail");
    }
    Status expected = Stopped; // a fast client may already be running
    status_.compare_exchange_strong(expected, Starting);
}

void MiniClient::RunClose(bool dropsTexts) {
    link_.Call("ControlMini", XmlRpcValue::arrayOf(kCloseType));
    link_.Stop();
    if (dropsTexts) events.Clear();
    status_ = Stopped;
    isClosing_ = false;
}

// The bridge's own text must come last, because the game may react to it immediately.
void MiniClient::OnGetJson(const std::string &text, int code) {
    const common::Json json = common::JsonParse(text);
    if (common::JsonGetString(json.get(), "type") != kStartType) return events.Push(text, code);
    const int port = common::JsonGetInt(json.get(), "port");
    std::printf("OnReturnRuvoPort : RuvoMini port = %d\n", port);
    if (common::JsonGetInt(json.get(), "result") != 0) return Abort(kStartType, -3, "ruvomini init fail");
    XmlRpc::setVerbosity(0);
    link_.Connect(port);
    worker_.Push({kControl, XmlRpcValue::arrayOf("client-ready")});
    status_ = Running;
    Report(kStartType, 0, "start mini success");
}

void MiniClient::Abort(const char *type, int result, const char *reason) {
    const bool isNews = !isClosing_.exchange(true); // if it is already being closed, its end need not be reported
    worker_.Push({kClose, launches_.load()});
    if (isNews) Report(type, result, reason);
}

void MiniClient::Report(const std::string &type, int result, const char *reason) {
    events.Push(common::JsonWrite({{"type", type}, {"result", result}, {"reason", reason}}, common::kJsonSpaced));
}

} // namespace kivo::ruvoipc
