#pragma once

#include "lanternplay/app/IPlayerHost.h"
#include "lanternplay/live/link/NetStream.h"
#include "lanternplay/live/service/HttpTask.h"
#include "lanternplay/live/session/LineChoice.h"
#include "lanternplay/live/session/LiveReports.h"
#include "lanternplay/live/session/StreamPlayer.h"

namespace kivo::lanternplay {

enum class LiveSessionState { Idle, RequestingUrl, Opening, Playing, Failed };

// The live stream of the program. Requests a URL from the service, plays it, switches to another CDN after an error,
// and sends reports. Only used on the main thread. Responses, and notifications from the libraries, are posted to it.
class LiveSession final : private IAnchor {
public:
    // All of these must outlive the session.
    struct Dependencies {
        const LiveService &service;
        IPlayerHost &host;
        NetStream &link;
        UdpManager &relay;
        StreamLibrary library;
    };

    LiveSession(const Dependencies &dependencies, const VideoInfo &video, const ColorEnhanceConfig &colors);
    ~LiveSession();

    void Start();
    // Closes the player. Responses and notifications that arrive later are ignored.
    void Stop(const char *logText = "");
    // Restarts the stream with another CDN. Does nothing while a URL is being requested.
    void Refresh();
    void SetVbr(const std::string &name) { RequestPlayUrl(name, facts_.cdn); }
    void SetVolume(float volume) { player_.SetVolume(volume); }
    LiveSessionState GetState() const { return state_; }

private:
    using ResponseHandler = void (LiveSession::*)(CallbackId context, const HttpTaskCallbackParam &response);
    enum class Retry { No, OtherLine };

    // --- Requesting a URL (LiveSession.cpp)
    void RequestPlayUrl(const std::string &vbrname, const std::string &cdn);
    void SendRequest(const std::string &url, ResponseHandler onResponse);
    void AsyncCallback_OnGetVideoPlayUrl(CallbackId context, const HttpTaskCallbackParam &response);
    void SendVbrList(const std::vector<std::string> &names);
    void ParseWsSource();
    void AsyncCallback_OnParseWsSource(CallbackId context, const HttpTaskCallbackParam &response);
    std::string PickRetryCdn() const { return lines_.PickRetryCdn(facts_.cdn, service_.unixTime()); }

    // --- Playback (LiveSessionPlayback.cpp)
    void PlayUrl(const std::string &url);
    void PlayUrlP2P(const std::string &url);
    void ClosePlayer(const char *logText);
    void OnNotify(const std::string &text);
    void OnP2PNotify(int code, const std::string &text);
    void OnLoadError(int code, Retry retry);
    void OnPlayError();
    void SwitchFromFailedLine();
    // Called on threads of the libraries.
    static void OnPlayerFrame(void *user, const void *pixels, int width, int height);
    static void OnPlayerNotify(void *user, const char *text);
    void PostForThisPlay(std::function<void()> work);
    void OnP2PStream(P2PStreamId stream) override { player_.SetStream(stream); }
    void OnP2PFrame(P2PStreamId stream, const P2PFrame &frame) override { player_.AddFrame(stream, frame); }
    void OnP2PStreamClosed(P2PStreamId stream) override;
    int GetP2PBufLen(P2PStreamId stream) override { return player_.GetBufLen(stream); }
    void PostP2PNotify(int code, const std::string &text) override;

    // --- Reports (LiveSessionReports.cpp)
    void StartTimers();
    void StartIntervalTimer();
    void SendTrace(const std::string &report);
    void SendIntervalReport();
    void SendVisitorHeartbeat();
    void SendLiveInfo();

    const LiveService &service_;
    IPlayerHost &host_;
    NetStream &link_;
    UdpManager &relay_;

    PlayFacts facts_;
    std::string vbrname_, videourl_;
    std::string askedCdn_; // the service may choose another one
    bool ipListMode_ = false;
    LineChoice lines_;
    AddressChoice addresses_;
    CallbackId context_ = 0; // id of the current request; responses to others are ignored

    std::atomic<LiveSessionState> state_ = LiveSessionState::Idle;
    // Number of the current playback; identifies notifications from a player that was closed.
    std::atomic<uint32_t> play_ = 0;
    StreamPlayer player_;
    TaskService worker_; // separate from service_.worker, so that reports do not delay URL requests
};

} // namespace kivo::lanternplay
