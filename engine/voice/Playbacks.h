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

// The voice messages that are being fetched or played, each by a thread of its own. The threads call nobody: they leave
// their states here. Main thread.
class Playbacks {
public:
    struct Report {
        PlayState state;
        int voice;
    };

    Playbacks();
    ~Playbacks();

    // The system may be null; if not, it lives until Close.
    int Play(std::string path, float volume, platform::sound::System *system);
    // One that is still being fetched is stopped when it would begin.
    void Stop(int voice);
    // What has happened since the last call, in order.
    std::vector<Report> TakeReports();
    // Ends them all, also in the midst of a download, and waits. No other is started.
    void Close();

private:
    class Playback;

    void Tell(PlayState state, int voice);

    int lastVoice_ = 0;
    bool isClosed_ = false;
    std::map<int, std::unique_ptr<Playback>> running_;
    std::mutex reportMutex_;
    std::vector<Report> reports_;
};

} // namespace kivo::voice
