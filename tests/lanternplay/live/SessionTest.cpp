/*
 * Plays whole sessions without real media: the session asks the fake service for an address, opens
 * the player or peer-to-peer library through a table of functions, and reports to the test as its
 * host. The fake libraries log each call and keep the parameters they were given, so that a test
 * can act as the library and call back into the session. Notifications take effect once messages
 * are dispatched on the test's thread. Most tests therefore offer an answer, start, wait for
 * Opening, and then notify.
 */
#include "lanternplay/live/session/LiveSession.h"
#include "lanternplay/util/PlayerText.h"
#include "tests/lanternplay/live/LiveTest.h"

// A session between the fake service and two fake libraries that only record their calls.

namespace kivo::lanternplay {
namespace {

using State = LiveSessionState;
using Texts = std::vector<std::string>;

// Shared with the library functions below, which capture nothing and so cannot reach the fixture.
// The fixture's constructor clears the calls, as they outlive a test.
Texts s_calls;
PlayerOpenParams s_player;
MeshRelayParams s_layer;

void Record(std::string call) { s_calls.push_back(std::move(call)); }
Texts TakeCalls() { return std::exchange(s_calls, {}); }

constexpr StreamLibrary kStreamLibrary{
    [](const PlayerOpenParams *params) {
        Record(Format("open %s", params->url));
        // The kept copy doubles as the player's handle. Its callbacks and user pointer are what
        // the tests use to play the library's part.
        return reinterpret_cast<TessPlayer *>(&(s_player = *params));
    },
    [](TessPlayer *) { Record("close"); },
    [](TessPlayer *, int volume) { Record(Format("volume %d", volume)); },
    [](TessPlayer *, int isOn) { Record(Format("low delay %d", isOn)); },
    [](TessPlayer *, intptr_t a, intptr_t b, intptr_t c) { Record(Format("frame %tx %tx %tx", a, b, c)); },
    [](TessPlayer *) { return 42; },
    [] { return "v9"; }};

constexpr RelayLibrary kRelayLibrary{
    [](MeshRelayParams params) {
        Record("create");
        return reinterpret_cast<MeshRelay *>(&(s_layer = params));
    },
    [](MeshRelay *) { Record("destroy"); },
    [](MeshRelay *, const char *address, int32_t user) { Record(Format("subscribe %s %d", address, user)); },
    [](MeshRelay *, int mode) { Record(Format("delay mode %d", mode)); }};

class SessionTest : public LiveTest, public IPlayerHost {
protected:
    SessionTest() { s_calls.clear(); }

    void SendFrame(int32_t width, int32_t height, const void *) override {
        events.push_back(Format("%dx%d", width, height));
    }
    void SendEvent(const std::string &json) override { events.push_back(json); }
    void SendError() override { events.push_back("error"); }

    // The line breaks around the address and the entries that are no text are there to be removed:
    // the lines become "a" and "b", the qualities "lo" and "h"i". The answer stays in force until
    // the next call.
    void Offer(const std::string &line, const std::string &url = "http://10.1.2.3:80/live/s.1.flv?k=1",
               const std::string &more = R"("cdn_list": ["a", 1, "b"])") {
        fake.Set("/video_play_url", {200, Format(R"({"cdn_sel": "%s", "videourl": "\r\n%s\n", "vbr_sel": 900, %s,
            "vbrname_list": ["lo", null, "h\"i"], "vbrname_sel": "lo", "transformer_id": 8})",
                                                 line.c_str(), url.c_str(), more.c_str())});
    }
    void Start(const ColorEnhanceConfig &colors = {}) {
        // A second Start in the same test replaces the previous session.
        session.emplace(LiveSession::Dependencies{service, *this, link, relay, kStreamLibrary},
                        ReadVideoInfo(R"({"file": 33, "cuteid": 7, "src": "game", "transformer": 2, "roomid": 3,
                            "channelid": 4, "gametype": 5, "canfwd": 11, "fwdnew": 12, "maxjitter": 13})"),
                        colors);
        session->Start();
    }
    AssertionResult Becomes(State state) {
        return Until([&] { return session->GetState() == state; });
    }
    AssertionResult Opens() { return Becomes(State::Opening); }
    // The members must begin with a comma, as they are appended to the type. The dispatch lets the
    // session handle the notification before the call returns.
    void Notify(const std::string &type, const std::string &members = "") {
        s_player.notify_cb(s_player.user, (R"({"type":")" + type + '"' + members + '}').c_str());
        Dispatch();
    }
    void Play() { Notify("buffingPercentage", R"(,"value":100)"); }
    // Returns the part of each address request that changes.
    Texts GetRequests() const {
        Texts requests = fake.Requests("/video_play_url");
        // The part up to the user id is the same for each request, so what remains is the quality
        // and line asked for, or nothing for a fresh request.
        for (std::string &request : requests) request.erase(0, request.find("&uid=7") + 6);
        return requests;
    }

    Texts events;
    // Declared before the session, which holds a reference to it and is destroyed first.
    UdpManager relay{kRelayLibrary};
    std::optional<LiveSession> session;
};

TEST_F(SessionTest, OpensTheUrlOfTheServiceAndForwardsFrames) {
    Offer("a");
    Start({true, true, 1, 21, 0, 22, 2, 23, 24});
    // There is no player yet, so the volume is kept and applied after opening. 0.5 of 255 is 127.5
    // and is cut to 127.
    session->SetVolume(0.5);
    ASSERT_TRUE(Opens());
    EXPECT_THAT(fake.Requests("/video_play_url"),
                ElementsAre("/video_play_url/33?vbrmode=1&udp_identy=udp&vrn=S1@localhost&src=game&t=1700000&sid=S1"
                            "&secret=None&uid=7"));
    // Compares the structure word by word behind its first eight, so a moved or forgotten field
    // shows up too. 11, 12 and 13 come from the text in Start, and 30, 400 and 600 are defaults
    // that the live info also lists.
    const auto words = std::bit_cast<std::array<intptr_t, 29>>(s_player);
    EXPECT_THAT(std::vector(words.begin() + 8, words.end()),
                ElementsAre(0, 0, 0, 1, 0, 0, 11, 30, 12, 400, 600, 13, 1500, 5000, 1, 0, 21, 24, 23, 0, 0));
    EXPECT_EQ(s_player.output_dir, GetProgramDir() + '/');

    // Playing starts at 100 percent, so the 1x1 frame at 99 is dropped and the later 3x2 frame
    // arrives. The unknown type and the quote, which breaks the JSON, do not reach the host.
    Notify("buffingPercentage", R"(,"value":99)");
    s_player.frame_cb(s_player.user, "", 1, 1);
    Play();
    for (const char *type : {"onBuffering", "unknown", "\"", "stopBuffering"}) Notify(type);
    s_player.frame_cb(s_player.user, "", 3, 2);
    EXPECT_THAT(events,
                ElementsAre(R"({"type":"onGetVbr","current":"lo","list":["lo","h\"i"]})",
                            R"({"type":"buffingPercentage","value":99})", R"({"type":"buffingPercentage","value":100})",
                            R"({"type":"onBuffering"})", R"({"type":"stopBuffering"})", "3x2"));
    session->SetVolume(1);
    session->Stop();
    EXPECT_THAT(s_calls, ElementsAre("open http://10.1.2.3:80/live/s.1.flv?k=1", "volume 127", "volume 255", "close"));
}

TEST_F(SessionTest, SendsExactReports) {
    Offer("a", "http://10.1.2.3:80/live/s.1.flv?k=1", R"("cdn_list": ["a"])");
    Start();
    ASSERT_TRUE(Opens());
    // The state and bufpre of 9 must not appear in the interval report, which shows 58 and 1.23
    // from "statistics". Times are converted: conn_wait 2500000 becomes 2.50 in the live info but
    // 2 in the reports, and 1023 kbps become 127 KB per second.
    Notify("statistics2", R"(,"state":9,"bufpre":9,"bufcnt":41,"bufsum":4200,"forward":43,"replaybuftime":4400)");
    Notify("statistics", R"(,"bufpre":1234,"gbufcnt":51,"gbufsum":5200,"gforward":53,"gdropframe":54,"buflen":5500,)"
                         R"("kbps":1023,"fps":57,"state":58,"playtime":59,"bitrate":60)");
    Notify("otherParameters", R"(,"conn_wait":2500000,"use_dxva":61,"src_width":62,"src_height":63,)"
                              R"("imageEnhancer":64,"bufferWaitFirst":65)");
    EXPECT_EQ(
        events.back(),
        R"({"type":"showLiveInfo","info":"cdn: a\r\nip: 10.1.2.3\r\ndxva: 61\r\nimgEnhancer: 64\r\nfps: 57\r\n)"
        R"(bufferWaitFirst:65\r\nvbr: 60\r\nbufferCount: 51\r\ntime: 59\r\nbufferLength: 5500\r\nconnWait: 2.50\r\n)"
        R"(bufferTime: 1234\r\ndropFrames: 54\r\ngbufferTime: 5200\r\ndownloadKBPS: 127\r\nforwardCount: 53\r\n)"
        R"(srcDim: 62x63,\r\ncanfwd: 11\r\nfwdnew: 12\r\nfwdexttime: 400\r\nperiod: 30\r\nminJitter: 600\r\n)"
        R"(maxJitter: 13\r\nversion: v9\r\n"})");
    Play();
    Notify("playFailed");
    Notify("loadFailed");
    const std::string address = "addr=127.0.0.1/redirect/video/33 ", room = "template_type=8 room_id=3 sub_id=4";
    const std::string failure = " server=10.1.2.3:80 version=2.0 cdn=a vbr=900 stream=s.1 ruvoid=7 " + room;
    EXPECT_THAT(
        Reports(""),
        ElementsAre("[TRACE] (PLAYER_STARTUP) sid=S1 startup=1700000999 ver=100001 src=game server= version=2.0 "
                    "vrn=S1@localhost ruvoid=7 video_ruvoid=33 template_type=2 room_id=3 sub_id=4 type=1 game_type=5",
                    "[TRACE] (PLAYER_STARTPLAY) sid=S1 " + address +
                        "vbr=900 buf1st= connwait=2 code=200 stagevideo=false src=ruvo server=10.1.2.3:80 "
                        "version=100001 cdn=a stream=s.1 vrn=S1@localhost ruvoid=7 " +
                        room,
                    "[TRACE] (PLAYER_INTERVAL) sid=S1 live=1 " + address +
                        "state=58 bufpre=1.23 bufsum=4.20 reconn=0 forward=43 bufcnt=41 buflen=5.50 buftime=4.40 "
                        "kbps=1023 playtime=59 gbufcnt=51 gbufsum=5.20 greconn=0 gforward=53 src=game "
                        "server=10.1.2.3:80 version=100001 cdn=a vbr=900 stream=s.1 vrn=S1@localhost ruvoid=7 " +
                        room + " type=1 game_type=5",
                    "[TRACE] (PLAYER_PLAYERROR) sid=S1 " + address + "connwait=2 code=0 ver=100001 src=game" + failure,
                    "[TRACE] (PLAYER_LOADERROR) sid=S1 " + address + "connwait=2 code=0 ver=100001 src=ruvo" +
                        failure));
    EXPECT_THAT(fake.Requests("/query"), Each(StartsWith("/query?t=1700000999&content=%5BTRACE")));
    EXPECT_THAT(events, Not(Contains("error"))) << "the last line fails silently";
    EXPECT_EQ(session->GetState(), State::Failed);
}

TEST_F(SessionTest, SendsHeartbeatsAndIntervalReportsOnlyWhilePlaying) {
    Offer("a");
    Start();
    ASSERT_TRUE(Opens());
    // Nothing is sent while the player is still opening. After that, 600 seconds bring ten
    // heartbeats and three interval reports, the first of them at once when playing starts.
    Pass(420s);
    Play();
    Pass(600s);
    EXPECT_EQ(Reports("PLAYER_INTERVAL").size(), 3u);
    // The time in the requests stays the same because Pass does not move the Unix time.
    EXPECT_EQ(fake.Requests("/visitorhb"), Texts(10, "/visitorhb/33?sid=S1&t=1700000999&src=game"));
}

TEST_F(SessionTest, ServerFlagsEnableIntervalReportsOverHttp) {
    Offer("a");
    Start();
    ASSERT_TRUE(Opens());
    // The first flag allows HTTP while the link is down, the second demands it even when the link
    // is up. "1, 0" therefore sends nothing over HTTP at first, but does once the link has
    // stopped.
    for (const auto &[flags, isUp, isSent] :
         {std::tuple("1, 0", true, false), {"0, 1", true, true}, {"1, 0", false, true}, {"0, 0", false, false}}) {
        fake.SetLinkFlags(flags);
        // The flags come with the server list, so the link has to sign in again to learn the new
        // ones.
        link.Stop();
        OpenLink();
        ASSERT_TRUE(Reaches(NetStream::Phase::Verified));
        if (!isUp) link.Stop();
        const size_t before = Reports("PLAYER_INTERVAL").size();
        Play();
        EXPECT_EQ(Reports("PLAYER_INTERVAL").size() - before, size_t(isSent)) << flags << isUp;
    }
    for (const char *start : {R"({"cmd":791)", R"({"cmd":790)", R"({"cmd":789)"})
        EXPECT_THAT(fake.link.Messages(), Contains(StartsWith(start)));
}

TEST_F(SessionTest, SwitchesToTheNextLineAfterAFailure) {
    Offer("a");
    Start();
    for (const auto &[type, next] : {std::pair("loadFailed", "b"), {"playFailed", "a"}}) {
        ASSERT_TRUE(Opens());
        Offer(next);
        // Called without a dispatch, so the failure and the message from Play are handled
        // together, in this order. The late one must neither start playback nor reach the host.
        s_player.notify_cb(s_player.user, Format(R"({"type":"%s"})", type).c_str());
        Play(); // comes from a player that is already closed
        // Ends the block on the failed line. Without it "a" could not be chosen again after "b"
        // fails.
        unixTime += 30001;
    }
    ASSERT_TRUE(Opens());
    EXPECT_THAT(GetRequests(), ElementsAre("", "&vbrname=lo&cdn=b", "&vbrname=lo&cdn=a"));
    EXPECT_THAT(events, Each(HasSubstr("onGetVbr")));
    EXPECT_THAT(s_calls, Contains("close").Times(2));
}

TEST_F(SessionTest, AsksOnceForEachOtherLineIfTheServiceAlwaysReturnsTheSame) {
    const auto failTimes = [&](int times, const std::function<void()> &fail) {
        // Starts a new session and fails it the given number of times, each time after the address
        // request has ended. The last round only waits and dispatches, so the state is final when
        // the checks run.
        for (Start(); times >= 0; --times) {
            ASSERT_TRUE(Until([&] { return session->GetState() != State::RequestingUrl; }));
            if (times) fail();
            Dispatch();
        }
    };
    Offer("a");
    failTimes(5, [&] { Notify("loadFailed"); });
    // The service answers "a" even when asked for "b", so the second failure leaves no line to try
    // and the other three cause no requests.
    EXPECT_THAT(GetRequests(), ElementsAre("", "&vbrname=lo&cdn=b"));
    EXPECT_EQ(session->GetState(), State::Failed);

    Offer("wy");
    failTimes(5, [&] { s_layer.notify(s_layer.user, kMeshRelayNetworkError, ""); });
    // The list adds up over both sessions. "wy" is not among the offered lines, so both "a" and
    // "b" remain to be asked for.
    EXPECT_THAT(GetRequests(), ElementsAre("", "&vbrname=lo&cdn=b", "", "&vbrname=lo&cdn=a", "&vbrname=lo&cdn=b"));
}

TEST_F(SessionTest, ReportsAnErrorIfNoLineRemains) {
    Start();
    ASSERT_TRUE(Becomes(State::Failed));
    // No answer has been offered yet, so the request fails with 404. The refresh below shows that
    // a failed session can recover.
    EXPECT_THAT(Reports("PLAYER_LOADERROR"), ElementsAre(HasSubstr(" code=404 ")));
    Offer("");
    session->Refresh();
    ASSERT_TRUE(Opens());
    Notify("playFailed");
    Notify("loadFailed");
    EXPECT_THAT(events, ElementsAre("error", HasSubstr("onGetVbr"), "error"));
}

TEST_F(SessionTest, UsesOnlyTheNewestAnswer) {
    fake.Set("/video_play_url", {404});
    fake.Set("&vbrname=odd%20one", {200, "<html>"});
    Start();
    // These calls follow each other without waiting, and the service sees only two requests for
    // the three of them. The answers with 404 and HTML must not reach the host.
    session->Refresh();
    session->SetVbr("odd one");
    ASSERT_TRUE(Until([&] { return GetRequests().size() == 2; }));
    Offer("a");
    ASSERT_TRUE(Until([&] { return session->GetState() == State::Opening || (session->Refresh(), false); }));
    EXPECT_THAT(events, ElementsAre(HasSubstr("onGetVbr")));
    session->SetVbr("hi");
    ASSERT_TRUE(Opens());
    session->Refresh();
    ASSERT_TRUE(Opens());
    // SetVbr asks for the new quality on the current line "a". The refresh during playback moves
    // on to "b" and takes the quality "lo" from the last answer.
    EXPECT_THAT(GetRequests(), ElementsAre("", "&vbrname=odd%20one", "", "&vbrname=hi&cdn=a", "&vbrname=lo&cdn=b"));
}

TEST_F(SessionTest, ResolvesPullAddressesFirst) {
    // Addresses that begin with the prefix are not played directly; the service is first asked for
    // the real one.
    const std::string pull = service.config.pullPrefixes[0] = fake.Url() + "/pull";
    fake.Set("/pull/a?ws_getip=1", {200, "http://1.2.3.4/5.6.7.8/host/a.flv\r\n"});
    fake.Set("/pull/a?k&get_url=1", {200, "\nrtmp://there/a\n"});
    // "multiplyIpReq" selects the question: 0 asks for several addresses, which are used in turn,
    // and 1 for a single one. The parameter is joined with "&" if there is a query already. "/b"
    // has no answer, so the requested address itself is played.
    for (const auto &[path, single, played] :
         {std::tuple<std::string, int, std::string>("/a", 0, "http://1.2.3.4/host/a.flv"),
          {"/a", 0, "http://5.6.7.8/host/a.flv"},
          {"/a?k", 1, "rtmp://there/a"},
          {"/b", 1, pull + "/b?get_url=1"}}) {
        Offer("a", pull + path, Format(R"("multiplyIpReq": %d)", single));
        session ? session->SetVbr("") : Start();
        ASSERT_TRUE(Opens());
        EXPECT_THAT(TakeCalls(), Contains("open " + played));
    }
}

TEST_F(SessionTest, PeerToPeerLayerSendsOneStreamToThePlayer) {
    // Would match the stream's address too, but the layer is still given it unresolved.
    service.config.pullPrefixes[0] = "http://";
    Offer("wy", "http://relay/s.flv");
    Start();
    ASSERT_TRUE(Opens());
    EXPECT_EQ(s_player.p2p_input, 1);
    // The layer already runs, so another anchor neither creates it again nor subscribes to
    // "again".
    relay.AddAnchor(33, nullptr, "again", 0);
    EXPECT_THAT(TakeCalls(), ElementsAre("open file", "volume 255", "low delay 0", "create",
                                         "subscribe http://relay/s.flv 7", "delay mode 0", "low delay 0"));
    void *user = s_layer.user;
    // The newest stream for file 33 wins: 2 replaces 1, announcing 1 again changes nothing, and 3
    // belongs to another file. Only stream 2 passes its data on and gets the player's buffer
    // length of 42.
    s_layer.createStream(user, 1, 1, 33);
    s_layer.createStream(user, 1, 2, 33);
    s_layer.createStream(user, 1, 1, 33);
    s_layer.createStream(user, 1, 3, 99);
    for (const uint32_t high : {1, 2, 3, 4}) {
        s_layer.streamData(user, 1, high, high, intptr_t(1) << 40, 3);
        EXPECT_EQ(s_layer.getBufLen(user, 1, high), high == 2 ? 42 : 0);
    }
    EXPECT_EQ(s_layer.getBufLen(nullptr, 1, 2), 0);
    // Closing a stream that is not in use has no effect.
    s_layer.closeStream(user, 1, 1);
    s_layer.notify(user, 0, nullptr);
    s_layer.notify(user, 2, "peer");
    Play();
    EXPECT_THAT(Reports("STARTPLAY"), ElementsAre(HasSubstr("server=peer version=100001 cdn=wy stream=s ")));
    EXPECT_THAT(TakeCalls(), ElementsAre("frame 2 10000000000 3"));

    // The layer is not destroyed from within its own callback. The failure waits for the dispatch
    // in Opens, which removes the layer before the player and then asks for line "a".
    s_layer.closeStream(user, 1, 2);
    s_layer.notify(user, 1, "");
    EXPECT_THAT(s_calls, IsEmpty()) << "not on the layer's thread";
    ASSERT_TRUE(Opens());
    EXPECT_THAT(GetRequests(), ElementsAre("", "&vbrname=lo&cdn=a"));
    EXPECT_THAT(s_calls, ElementsAre("destroy", "close", "open file", "volume 255", "low delay 0", "create",
                                     "subscribe http://relay/s.flv 7", "delay mode 0", "low delay 0"));
}

TEST_F(SessionTest, UsesAnExistingPeerToPeerLayerWithoutSubscribing) {
    // This anchor creates the layer before the session starts and outlives it. The session
    // therefore does not subscribe, and its Stop closes the player without a "destroy".
    relay.AddAnchor(1, nullptr, nullptr, 0);
    Offer("wy");
    Start();
    ASSERT_TRUE(Opens());
    s_layer.notify(s_layer.user, 0, "");
    session->Stop();
    EXPECT_THAT(s_calls, ElementsAre("create", "open file", "volume 255", "low delay 0", "delay mode 0", "delay mode 0",
                                     "low delay 0", "close"));
}

} // namespace
} // namespace kivo::lanternplay
