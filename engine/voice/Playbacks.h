#pragma once

#include "engine/voice/IVoice.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace platform::sound {
class System;
}

namespace kivo::voice {

// The voice messages that are being fetched or played, each on its own thread. The threads report their states here,
// and the main thread collects them with TakeReports. Main thread only.
class Playbacks {
public:
    struct Report {
        PlayState state;
        int voice; // id from Play
    };

    Playbacks();
    ~Playbacks();

    // Starts a playback and returns its id. `path` is a URL, an absolute path, or the name of a resource. `system` may
    // be null. Otherwise it must exist until Close.
    int Play(std::string path, float volume, platform::sound::System *system);
    // A message that is still being fetched stops when it would begin to play.
    void Stop(int voice);
    // Returns what has been reported since the last call, in order.
    std::vector<Report> TakeReports();
    // Ends all playbacks, even during a download, and waits for their threads. New ones do not start after this.
    void Close();

private:
    class Playback;

    void ReportState(PlayState state, int voice); // any thread

    int lastVoice_ = 0;
    bool isClosed_ = false;
    std::map<int, std::unique_ptr<Playback>> running_;
    std::mutex reportMutex_;
    std::vector<Report> reports_;
};

} // namespace kivo::voice
