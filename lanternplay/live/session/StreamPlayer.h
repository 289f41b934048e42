#pragma once

#include "lanternplay/live/service/JsonMessages.h"
#include "lanternplay/live/session/UdpManager.h"

namespace kivo::lanternplay {

// The session's player in the stream library, which may be closed. It is the only object that the main thread and the
// threads of the peer-to-peer layer share, so it has its own lock. Callbacks of the stream library must not call it.
class StreamPlayer {
public:
    struct Setup {
        StreamTuning tuning;
        ColorEnhanceConfig colors;
        TessNotifyFn *onNotify;
        TessFrameFn *onFrame;
        void *user;
    };

    StreamPlayer(const StreamLibrary &library, UdpManager &relay, const Setup &setup);

    // Main thread only.
    void OpenUrl(const std::string &url);
    void Close(const char *logText);
    void SetVolume(float volume); // 0 to 1; also applies to players that are opened later
    void ClearLowDelay();
    std::string GetVersion() const;

    // Opens a player for frames from the peer-to-peer layer, unless one is open.
    void OpenP2PPlayer();
    // Plays this stream from now on.
    void SetStream(P2PStreamId stream);
    bool IsStream(P2PStreamId stream) const;
    // If no stream has been set, plays the first one that sends a frame. Frames of other streams are dropped.
    void AddFrame(P2PStreamId stream, const P2PFrame &frame);
    int GetBufLen(P2PStreamId stream) const;

private:
    PlayerOpenParams MakeParams(const char *url) const;
    void Open(const PlayerOpenParams &params); // call with mutex_ locked

    const StreamLibrary library_;
    UdpManager &relay_;
    const Setup setup_;
    const std::string logDir_, outputDir_;

    mutable std::mutex mutex_;
    TessPlayer *player_ = nullptr;
    P2PStreamId stream_ = 0;
    int volume_; // in the library's range
};

} // namespace kivo::lanternplay
