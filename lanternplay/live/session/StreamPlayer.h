#pragma once

#include "lanternplay/live/service/Answers.h"
#include "lanternplay/live/session/UdpManager.h"

namespace kivo::lanternplay {

// A session's player of the stream library, open or not: the one thing that the main thread shares with the
// peer-to-peer layer's, behind one lock. The library's callbacks must not call it.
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

    // The main thread's.
    void OpenUrl(const std::string &url);
    void Close(const char *logText);
    void SetVolume(float volume); // 0 to 1; also of those that are opened later
    void ClearLowDelay();
    std::string GetVersion() const;

    // For the layer's frames; unless one is open.
    void OpenP2PPlayer();
    // Makes it the one that is played.
    void SetStream(P2PStreamId stream);
    bool IsStream(P2PStreamId stream) const;
    // The first stream to bring one is played, if none has been set. Those of others are dropped.
    void AddFrame(P2PStreamId stream, const P2PFrame &frame);
    int GetBufLen(P2PStreamId stream) const;

private:
    PlayerOpenParams MakeParams(const char *url) const;
    void Open(const PlayerOpenParams &params); // under the lock

    const StreamLibrary library_;
    UdpManager &relay_;
    const Setup setup_;
    const std::string logDir_, outputDir_;

    mutable std::mutex mutex_;
    TessPlayer *player_ = nullptr;
    P2PStreamId stream_ = 0;
    int volume_; // the library's
};

} // namespace kivo::lanternplay
