// RuvoVideoPlayer plays a recorded video through libclipdeck.so. It continues to run after the end, until it is
// stopped.

#include "engine/common/Json.h"
#include "engine/common/Truncate.h"
#include "lanternplay/app/PlayerApp.h"
#include "lanternplay/clipdeck/clipdeck.h"
#include "lanternplay/util/SideLibrary.h"
#include "lanternplay/util/TraceLog.h"

#include <utility>

namespace kivo::lanternplay {
namespace {

// Holds the functions of clipdeck.dll as typed pointers, looked up by name when the app object is
// constructed. Check IsBound() before calling through them, as OnStart and RunCommand do.
struct Clipdeck : SideLibrary {
    Clipdeck() : SideLibrary("clipdeck.dll") {}
// Inside the struct the member hides the function of the same name, so ::name is needed to take
// the type from the global declaration.
#define FUNCTION(name) decltype(::name) *const name = Bind<decltype(::name)>(#name)
    FUNCTION(clipdeck_init);
    FUNCTION(clipdeck_getplayer);
    FUNCTION(clipdeck_set_volume);
    FUNCTION(ffplay_stream_seek);
    FUNCTION(clipdeck_is_pause);
    FUNCTION(clipdeck_toggle_pause);
    FUNCTION(clipdeck_do_exit);
    FUNCTION(clipdeck_uninit);
#undef FUNCTION
};

int OnFrame(void *host, const void *pixels, int width, int height) {
    if (host) static_cast<IPlayerHost *>(host)->SendFrame(width, height, pixels);
    return 0;
}

// Drops reports whose position is negative or beyond the length: 12.5 of 10 sends nothing, while
// 10 of 10 is still sent.
int OnProgress(void *host, int, uint8_t isPaused, double current, double whole) {
    if (host && current >= 0 && current <= whole)
        static_cast<IPlayerHost *>(host)->SendEvent(common::JsonWrite({{"type", "onPlayProgress"},
                                                                       {"curTime", {current, 2}},
                                                                       {"wholeTime", {whole, 2}},
                                                                       {"isPause", int(isPaused != 0)}},
                                                                      common::kJsonSpaced));
    return 0;
}

// Tells the host about the end but does not release the player; that waits for the Stop command.
int OnCompletion(void *user, int hasFailed) {
    if (auto *host = static_cast<IPlayerHost *>(user))
        hasFailed ? host->SendError() : host->SendEvent(R"({"type":"onPlayCompleted"})");
    return 0;
}

class RuvoVideoPlayerApp final : public PlayerApp {
    void OnStart() override;
    void OnExit() override {}
    // Runs commands on the main thread. So commands that are sent immediately after the start find the player.
    void OnCommand(const std::string &command, const std::string &data) override {
        // The lambda copies both strings, because the references may be gone when it runs. The
        // parsed JSON lives just until RunCommand returns.
        Post(this, [=, this] { RunCommand(command, common::JsonParse(data).get()); });
    }
    void RunCommand(const std::string &command, const cJSON *data);

    const Clipdeck deck_;
    ClipdeckPlayer *player_ = nullptr;
};

void RuvoVideoPlayerApp::OnStart() {
    if (!deck_.IsBound()) { // the library treats the end of the process as an error
        TraceLog::Write(TraceLog::kInfo, "Can't load clipdeck.dll");
        return Quit();
    }
    const std::string url = common::JsonGetString(common::JsonParse(GetVideoInfo()).get(), "videourl");
    if (url.empty()) return;
    deck_.clipdeck_init();
    // The callbacks get this pointer back as void * and cast it to IPlayerHost *, so it must be
    // converted to exactly that type here.
    player_ =
        deck_.clipdeck_getplayer(url.c_str(), 0, OnFrame, OnProgress, OnCompletion, static_cast<IPlayerHost *>(this));
}

void RuvoVideoPlayerApp::RunCommand(const std::string &command, const cJSON *data) {
    if (!deck_.IsBound()) return;
    const double value = common::JsonGetNumber(data, "value");
    if (command == "SetVolume" && data) {
        // A value of 0.5 becomes 64, and 1 becomes 128.
        deck_.clipdeck_set_volume(common::Truncate<int>(value * 128));
    } else if (command == "Seek" && data) {
        deck_.ffplay_stream_seek(player_, value);
    } else if ((command == "Pause" || command == "Resume") && player_) {
        // The call toggles, so it is made just when the current state differs from the wanted one.
        // Pause while paused compares true with true and does nothing; Resume while paused
        // compares true with false and toggles.
        if ((deck_.clipdeck_is_pause(player_) != 0) != (command == "Pause")) deck_.clipdeck_toggle_pause(player_);
    } else if (command == "Stop") {
        // player_ becomes null before the library ends the player, so a Pause or Resume that runs
        // later is ignored.
        deck_.clipdeck_do_exit(std::exchange(player_, nullptr));
        deck_.clipdeck_uninit();
        Quit();
    }
}

} // namespace
} // namespace kivo::lanternplay

int main(int argc, char **argv) { return kivo::lanternplay::RuvoVideoPlayerApp().Run(argc, argv); }
