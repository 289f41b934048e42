// LanternPlayApp plays a live stream through libtessplay.so, until it is stopped.

#include "engine/common/Json.h"
#include "lanternplay/app/PlayerApp.h"
#include "lanternplay/live/service/StartUp.h"
#include "lanternplay/live/session/LiveSession.h"

#include <semaphore>

namespace kivo::lanternplay {
namespace {

// After an error the host stops the program immediately, and the error report may not have been sent yet.
constexpr std::chrono::seconds kLastReportsLimit{1};
constexpr uint64_t kRelayKey = 0;

// The last task. It runs after all others have finished.
struct LastTask final : Task {
    void Run(std::stop_token) override { hasRun.release(); }
    std::binary_semaphore hasRun{0};
};

class LanternPlayApp final : public PlayerApp {
    void OnStart() override;
    void OnExit() override;
    void OnCommand(const std::string &command, const std::string &data) override;
    void RunCommand(const std::string &command, const cJSON *data);

    std::stop_source stop_; // cancels requests during startup
    std::atomic<bool> hasSession_ = false;
    TaskService worker_;
    LiveService service_{*this, worker_};
    std::optional<NetStream> link_;
    std::optional<LiveSession> session_;
};

void LanternPlayApp::OnStart() {
    const std::optional<StreamLibrary> streamLibrary = LoadStreamLibrary();
    const std::optional<RelayLibrary> relayLibrary = LoadRelayLibrary();
    if (!streamLibrary || !relayLibrary) return Quit(); // the library treats the end of the process as an error

    const VideoInfo video = ReadVideoInfo(GetVideoInfo());
    service_.config.Load(GetProgramDir());
    service_.cuteid = video.cuteid;
    service_.sid = ObtainSid(service_, video, stop_.get_token());
    const ColorEnhanceConfig colors =
        ObtainColorEnhanceConfig(service_, video.file, GetProgramDir(), stop_.get_token());
    if (stop_.stop_requested()) return;

    link_.emplace(service_).Start();
    const LiveSession::Dependencies dependencies{service_, *this, *link_, UdpManager::Get(kRelayKey, *relayLibrary),
                                                 *streamLibrary};
    session_.emplace(dependencies, video, colors);
    hasSession_ = true;
    session_->Start();
}

void LanternPlayApp::OnExit() {
    if (link_) link_->Stop();
    const auto last = std::make_shared<LastTask>();
    worker_.AddTask(last);
    last->hasRun.try_acquire_for(kLastReportsLimit);
    worker_.Stop();
}

// Before the session exists, only SetVolume and Stop have an effect.
void LanternPlayApp::OnCommand(const std::string &command, const std::string &data) {
    if (command == "Stop")
        stop_.request_stop();
    else if (!hasSession_ && command != "SetVolume")
        return;
    Post(this, [=, this] { RunCommand(command, common::JsonParse(data).get()); });
}

void LanternPlayApp::RunCommand(const std::string &command, const cJSON *data) {
    if (command == "Stop") {
        if (session_) session_->Stop();
        Quit();
    } else if (!session_ || stop_.stop_requested()) {
        return;
    } else if (command == "SetVolume" && data) {
        session_->SetVolume(float(common::JsonGetNumber(data, "value")));
    } else if (command == "Refresh") {
        session_->Refresh();
    } else if (command == "SetVbr") {
        session_->SetVbr(common::JsonGetString(data, "vbr"));
    }
}

} // namespace
} // namespace kivo::lanternplay

int main(int argc, char **argv) { return kivo::lanternplay::LanternPlayApp().Run(argc, argv); }
