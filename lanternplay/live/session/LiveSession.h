#pragma once

#include "lanternplay/app/IPlayerHost.h"
#include "lanternplay/live/link/NetStream.h"
#include "lanternplay/live/service/HttpTask.h"
#include "lanternplay/live/session/LineChoice.h"
#include "lanternplay/live/session/LiveReports.h"
#include "lanternplay/live/session/StreamPlayer.h"

namespace kivo::lanternplay {

enum class LiveSessionState { Idle, RequestingUrl, Opening, Playing, Failed };

// The one stream of the program: it asks the service for an address, plays it, takes another line after a failure, and
// reports on all that. It lives on the main thread; answers and the libraries' notifications are posted to it.
class LiveSession final : private IAnchor {
public:
    // All of which outlasts it.
    struct Surroundings {
        const LiveService &service;
        IPlayerHost &host;
        NetStream &link;
        UdpManager &relay;
        StreamLibrary library;
    };

    LiveSession(const Surroundings &surroundings, const VideoInfo &video, const ColorEnhanceConfig &colors);
    ~LiveSession();

    void Start();
    // Closes the player. What is still on its way is dropped.
    void Stop(const char *logText = "");
    // On a line that is chosen anew; not while an address is awaited.
    void Refresh();
    void SetVbr(const std::string &name) { RequestPlayUrl(name, facts_.cdn); }
    void SetVolume(float volume) { player_.SetVolume(volume); }
    LiveSessionState GetState() const { return state_; }

private:
    using AnswerFn = void (LiveSession::*)(CallbackId context, const HttpTaskCallbackParam &answer);
    enum class Retry { No, OtherLine };

    // LiveSession.cpp: the way to an address.
    void RequestPlayUrl(const std::string &vbrname, const std::string &cdn);
    void Ask(const std::string &url, AnswerFn onAnswer);
    void AsyncCallback_OnGetVideoPlayUrl(CallbackId context, const HttpTaskCallbackParam &answer);
    void SendVbrList(const std::vector<std::string> &names);
    void ParseWsSource();
    void AsyncCallback_OnParseWsSource(CallbackId context, const HttpTaskCallbackParam &answer);
    std::string PickRetryCdn() const { return lines_.PickRetryCdn(facts_.cdn, service_.unixTime()); }

    // LiveSessionPlayback.cpp
    void PlayUrl(const std::string &url);
    void PlayUrlP2P(const std::string &url);
    void ClosePlayer(const char *logText);
    void OnNotify(const std::string &text);
    void OnP2PNotify(int code, const std::string &text);
    void OnLoadError(int code, Retry retry);
    void OnPlayError();
    void LeaveFailedLine();
    // On the libraries' threads.
    static void OnPlayerFrame(void *user, const void *pixels, int width, int height);
    static void OnPlayerNotify(void *user, const char *text);
    void PostForThisPlay(std::function<void()> work);
    void OnP2PStream(P2PStreamId stream) override { player_.SetStream(stream); }
    void OnP2PFrame(P2PStreamId stream, const P2PFrame &frame) override { player_.AddFrame(stream, frame); }
    void OnP2PStreamClosed(P2PStreamId stream) override;
    int GetP2PBufLen(P2PStreamId stream) override { return player_.GetBufLen(stream); }
    void PostP2PNotify(int code, const std::string &text) override;

    // LiveSessionReports.cpp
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
    std::string askedCdn_; // the service may answer with another
    bool ipListMode_ = false;
    LineChoice lines_;
    AddressChoice addresses_;
    CallbackId context_ = 0; // of the one request whose answer counts

    std::atomic<LiveSessionState> state_ = LiveSessionState::Idle;
    std::atomic<uint32_t> play_ = 0; // counts them, so that what a closed player has posted can be told
    StreamPlayer player_;
    TaskService worker_; // of its own: no report holds up an address
};

} // namespace kivo::lanternplay
