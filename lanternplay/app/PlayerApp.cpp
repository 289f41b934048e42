#include "lanternplay/app/PlayerApp.h"

#include "lanternplay/LanternPlay.h"
#include "lanternplay/util/TraceLog.h"
#include "platform/Files.h"
#include "platform/MessageWindow.h"
#include "platform/Process.h"
#include "platform/Worker.h"

#include <ctime>

namespace kivo::lanternplay {

// For functions that cannot be canceled, such as a library that waits for a DNS server or a broken disk.
static constexpr unsigned kMaxExitTime = 2; // seconds

NamedValues ParseSwitches(std::span<const std::string> arguments) {
    NamedValues switches;
    std::string *value = nullptr;
    for (const std::string &argument : arguments) {
        if (!argument.starts_with('-') && !argument.starts_with('/')) {
            if (value) *value = argument;
        } else if (argument.size() > 2) {
            value = &(switches[argument.substr(1)] = "");
        }
    }
    return switches;
}

int PlayerApp::Run(int argc, char *const *argv) {
    platform::ExitOnTerminationSignal();
    std::srand(unsigned(std::time(nullptr)));
    TraceLog::Open(GetProgramDir() + '/' + GetFileTitle(platform::ProgramPath()) + ".log");
    const std::vector<std::string> arguments(argv + std::min(argc, 1), argv + argc);
    std::string line;
    for (const std::string &argument : arguments) line += (line.empty() ? "" : " ") + argument;
    TraceLog::Write(TraceLog::kInfo, "CmdLine: %s", line.c_str());

    switches_ = ParseSwitches(arguments);
    if (GetArg("ipc").empty() || !pipes_.emplace(GetArg("ipc"), IPCService::Role::Client).HasPipes()) return 0;
    frames_.emplace(*pipes_);
    platform::StartDetached([this] { ReaderMain(); });
    OnStart();
    RunLoop();
    OnExit();
    End();
}

void PlayerApp::ReaderMain() {
    for (IPCMessage message; pipes_->Receive(message);) {
        if (message.Get<int32_t>(0) != IPCCMD_INVOKE) continue;
        const auto command = message.Get<std::string>(1), data = message.Get<std::string>(2);
        TraceLog::Write(TraceLog::kInfo, "Invoke: cmd = %s, data = %s", command.c_str(), data.c_str());
        if (command == "Stop") platform::EndProcessAfter(kMaxExitTime);
        OnCommand(command, data);
    }
    End();
}

void PlayerApp::RunLoop() {
    for (;;) {
        platform::WaitPostedMessage(RunTimers());
        const std::optional<platform::Message> message = platform::TakeMessage();
        if (message && message->id == platform::message::Quit) return;
        if (message) platform::DispatchMessage(*message);
    }
}

// Does not call destructors, because other threads are still using this object.
void PlayerApp::End() {
    frames_->Close();
    platform::EndProcess(0);
}

void PlayerApp::Quit() { platform::PostQuitMessage(0); }

std::string PlayerApp::GetArg(const std::string &name, const std::string &otherwise) const {
    return GetMapValue(switches_, name, otherwise);
}

void PlayerApp::SendFrame(int32_t width, int32_t height, const void *pixels) {
    frames_->SendFrame(width, height, pixels);
}

void PlayerApp::SendEvent(const std::string &json) { pipes_->Send({IPCCMD_EVENT, json}); }

void PlayerApp::SendError() { pipes_->Send({IPCCMD_ERROR, OSTREL_RUVO::LanternPlayCallback::kFailed}); }

} // namespace kivo::lanternplay
