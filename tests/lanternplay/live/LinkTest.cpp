/*
 * Checks the link from the bottom up: ring buffer, framing with encryption, TCP client, and the
 * signed-in link that carries the reports. The lower tests call their class directly, while the
 * LinkTest fixture opens a NetStream against the fake server and moves it by steps and fake time.
 * Progress is judged by the messages the server has collected, of which a complete sign-in
 * accounts for two, the key exchange and the identity.
 */
#include "lanternplay/util/PlayerText.h"
#include "tests/lanternplay/live/LiveTest.h"

namespace kivo::lanternplay {
namespace {

using Phase = NetStream::Phase;
using Bytes = std::vector<uint8_t>;

TEST(CRingBuf, KeepsTheOrderWhenItWrapsAndGrows) {
    CRingBuf ring;
    ring.Reserve(64);
    EXPECT_EQ(ring.GetFree(), 72u);
    uint8_t written = 0, read = 0;
    // With 72 bytes of room, 10 bytes remain after the first step, the next 40 wrap past the end,
    // and 65 are held when the last 100 no longer fit, so Put must grow a buffer that is already
    // wrapped. The 260 bytes written overflow both counters alike, so they still agree.
    for (const auto &[in, out] : {std::pair(60, 50), {40, 45}, {60, 0}, {100, 165}}) {
        Bytes bytes(in), taken(out);
        for (uint8_t &byte : bytes) byte = written++;
        ring.Put(bytes);
        ASSERT_EQ(ring.Read(taken), taken.size());
        for (const uint8_t byte : taken) ASSERT_EQ(byte, read++);
    }
    EXPECT_EQ(ring.GetFree(), 264u);
    EXPECT_EQ(ring.Write(Bytes(300)), 264u);
    EXPECT_EQ(ring.Drop(300), 264u);
}

TEST(LinkFraming, DetectsCompleteEmptyAndMalformedFrames) {
    // The first four bytes hold the frame's length, lowest byte first and themselves included, so
    // {6, 0, 0, 0} announces two bytes of payload. PeekSize gives 0 while a frame is incomplete,
    // skips empty frames of length 4, and gives -1 for lengths below 4 or above 0x100000.
    for (auto [bytes, size] : {std::pair<Bytes, int>({6, 0, 0}, 0),
                               {{6, 0, 0, 0, 'a'}, 0},
                               {{6, 0, 0, 0, 'a', 'b', 5}, 2},
                               {{4, 0, 0, 0, 4, 0, 0, 0, 5, 0, 0, 0, 'a'}, 1},
                               {{3, 0, 0, 0}, -1},
                               {{0, 0, 16, 0}, 0},
                               {{1, 0, 16, 0}, -1}}) {
        LinkReader reader;
        reader.Add(bytes);
        EXPECT_EQ(reader.PeekSize(), size) << PrintToString(bytes);
    }
}

TEST(LinkFraming, DecryptionStartsAfterTheLastReadFrame) {
    const Bytes key{'K', 'e', 'y'};
    LinkWriter writer;
    writer.Add("k");
    writer.SetKey(key);
    writer.Add("ab");
    Bytes wire(writer.GetBytes().GetUsed());
    writer.GetBytes().Read(wire);
    // The first frame stays plain because the key is set after it. After that the header is
    // encrypted too: its zero bytes show the key stream itself, and the payload continues that
    // stream instead of restarting it.
    ASSERT_THAT(wire, ElementsAre(5, 0, 0, 0, 'k', 0xEB ^ 6, 0x9F, 0x77, 0x81, 0xB7 ^ 'a', 0x34 ^ 'b'));
    // From cut 6 on, encrypted bytes are already buffered when the key arrives, so SetKey must
    // also cover what lies behind the frame just taken.
    for (size_t cut = 5; cut <= wire.size(); ++cut) {
        Bytes bytes = wire;
        LinkReader reader;
        reader.Add(std::span(bytes).first(cut));
        EXPECT_EQ(reader.Take(), "k");
        reader.SetKey(key);
        reader.Add(std::span(bytes).subspan(cut));
        EXPECT_EQ(reader.Take(), "ab") << cut;
    }
}

TEST(CTcpClient, ReturnsErrorCodesAndClosesAfterAMalformedFrame) {
    tests::FakeLinkServer server;
    CTcpClient client;
    const auto until = [&](auto condition) { return Eventually([&] { return client.Process(), condition(); }); };
    std::string text;
    ASSERT_EQ(client.Connect("localhost", server.Port()), 0);
    EXPECT_EQ(client.Send("early"), -4);
    ASSERT_TRUE(until([&] { return client.GetState() == CTcpClient::State::Connected; }));
    const std::string large(900000, 'x');
    client.Send(large);
    ASSERT_TRUE(until([&] { return server.Messages() == std::vector{large}; }));
    EXPECT_EQ(client.Recv(text), -1);
    server.SendBytes({7, 0, 0, 0, 'a', 'b', 'c', 1, 0, 0, 0});
    ASSERT_TRUE(until([&] { return client.PeekSize() == 3; }));
    // A limit below the size gives -2 and leaves the message in place for the next call. The bad
    // length of 1 behind it does not spoil the good frame and shows up as -3 later.
    EXPECT_EQ(client.Recv(text, 2), -2);
    EXPECT_EQ(client.Recv(text, 3), 3);
    EXPECT_EQ(text, "abc");
    ASSERT_TRUE(until([&] { return client.Recv(text) == -3; }));
    EXPECT_EQ(client.GetState(), CTcpClient::State::Closed);

    client.Connect("127.0.0.1", 0);
    ASSERT_TRUE(until([&] { return client.GetState() == CTcpClient::State::Closed; }));
    EXPECT_EQ(client.GetLastError().kind, CTcpClient::ErrorKind::Connect);
}

class LinkTest : public LiveTest {
protected:
    LinkTest() { OpenLink(); }
    AssertionResult HasGot(size_t count) {
        return Until([&] { return fake.link.Messages().size() == count; });
    }
    // Sends a text back and forth. Everything that was sent before it has arrived then.
    void AwaitEcho() {
        // The same text serves as request and answer. The link finds the callback by the "context"
        // number, so a fresh id keeps other requests from matching.
        bool isBack = false;
        const std::string text = Format(R"({"context":%d})", table.NewCallbackId());
        link.Request(text, &link, {}, [&](CallbackId, IAsync_CallbackParam *answer) {
            isBack = static_cast<NetStreamCallbackParam *>(answer)->text == text;
        });
        fake.link.Send(text);
        ASSERT_TRUE(Until([&] { return isBack; }));
    }
};

TEST_F(LinkTest, SignsInAndSendsReportsFromTheLastMinute) {
    service.sid = "a\"b";
    fake.SetLinkFlags("3, 0");
    link.SendStartPlayTrace("too old");
    // At sign-in the first trace is 60 seconds old and is dropped, while the second, at 59
    // seconds, is still sent. Interval traces are not kept: before sign-in the call returns false.
    unixTime += 1;
    link.SendStartupTrace("a \"start\"");
    EXPECT_FALSE(link.SendIntervalTrace("lost"));
    unixTime += 59;
    ASSERT_TRUE(Reaches(Phase::Verified));
    link.SendStartPlayTrace("play");
    EXPECT_TRUE(link.SendIntervalTrace("interval"));
    ASSERT_TRUE(HasGot(5));
    EXPECT_THAT(fake.link.Messages(),
                ElementsAre(R"({"context": 0, "cmd": 262})",
                            R"({"context": 0, "cmd": 257, "identity": "player", "sid": "a\"b", "ruvoid": 7})",
                            R"({"cmd":791,"context":1002,"serviceid":768,"data":"a \"start\""})",
                            R"({"cmd":790,"context":1004,"serviceid":768,"data":"play"})",
                            R"({"cmd":789,"context":1005,"serviceid":768,"data":"interval"})"));
    const std::string fields =
        Format(" ruvoid=7 version=100001 ip=127.0.0.1 port=%d httpIfFailed=3 httpAlways=0", fake.link.Port());
    EXPECT_THAT(Reports(""), ElementsAre("[TRACE] (PLAYER_VIDEOLINK) type=CONNECTING" + fields,
                                         "[TRACE] (PLAYER_VIDEOLINK) type=CONNECTED" + fields));
    EXPECT_EQ(fake.Requests("")[0],
              "/appsvrinfo_byplayer?version=100001&platform=pc&src=ruvoplayer&t=1700001059&iplay=1");
    EXPECT_THAT(fake.Requests("")[1], StartsWith("/query?type=video&t=1700001059&content=%5BTRACE%5D%20%28PLAYER%5F"));
    link.Stop();
    EXPECT_EQ(link.Request("{}"), -1);
}

TEST_F(LinkTest, RetriesAMinuteAfterAWrongOrMissingAnswer) {
    size_t attempts = 0, messages = 0;
    // The number is the count of messages the client sends per attempt: one if the key answer is
    // unusable, two if the identity went out as well. An empty answer stands for silence, which
    // the link bears for 5 seconds before it pauses.
    for (const auto &[script, sent] : {std::pair<tests::FakeLinkServer::Script, int>({.keyAnswer = "nonsense"}, 1),
                                       {{.keyAnswer = R"({"cmd": 262, "exchange": ""})"}, 1},
                                       {{.keyAnswer = R"({"cmd": 263, "exchange": "Key"})"}, 1},
                                       {{.keyAnswer = ""}, 1},
                                       {{.identityAnswer = R"({"cmd": 257, "code": 5})"}, 2},
                                       {{.identityAnswer = R"({"code": 0})"}, 2},
                                       {{.identityAnswer = ""}, 2}}) {
        SCOPED_TRACE(++attempts);
        fake.link.Follow(script);
        ASSERT_TRUE(HasGot(messages += sent));
        if (script.keyAnswer.empty() || script.identityAnswer.empty()) {
            Pass(4900ms);
            EXPECT_NE(link.GetPhase(), Phase::Pausing);
            Pass(100ms);
        }
        ASSERT_TRUE(Reaches(Phase::Pausing));
        Pass(59900ms);
        EXPECT_EQ(fake.Requests("/appsvrinfo").size(), attempts);
        Pass(100ms);
    }
    // An identity answer without a code counts as success, while the one above without a command
    // number does not.
    fake.link.Follow({.identityAnswer = R"({"cmd": 257})"});
    EXPECT_TRUE(Reaches(Phase::Verified));
}

TEST_F(LinkTest, ReconnectsToTheOldListOrTheLastServer) {
    fake.SetLinkFlags("0, 0");
    ASSERT_TRUE(Reaches(Phase::Verified));
    // A failed request leaves the old server and its flags of 0 in use. The 200 answer has no
    // usable entry (empty address, port 0, no port, not a list), so the link returns to the last
    // address with both flags at 1.
    for (const auto &[status, flag] : {std::pair(500, 0), {200, 1}}) {
        fake.Set("/appsvrinfo", {status, R"({"svrAddrList": [["", 1], ["host", 0], ["host"], 3]})"});
        fake.link.HangUp();
        ASSERT_TRUE(Reaches(Phase::Pausing));
        Pass(60s);
        ASSERT_TRUE(Reaches(Phase::Verified));
        EXPECT_THAT(link.GetServer(), FieldsAre("127.0.0.1", fake.link.Port(), flag, flag));
    }
}

TEST_F(LinkTest, DisconnectsAfterTwoUnansweredHeartbeats) {
    ASSERT_TRUE(Reaches(Phase::Verified));
    Pass(30s);
    // Heartbeats fall on full minutes and the phase checks halfway between them. The answer to the
    // second one resets the count, so the link survives the third silence and pauses only after
    // the fourth.
    for (size_t count = 2; const bool answers : {false, true, false, false}) {
        ASSERT_EQ(link.GetPhase(), Phase::Verified);
        fake.link.Follow({.answersHeartbeats = answers});
        Pass(30s);
        ASSERT_TRUE(HasGot(++count));
        EXPECT_THAT(fake.link.Messages().back(), MatchesRegex(R"(\{"cmd":256,"context":[0-9]+\})"));
        AwaitEcho();
        ASSERT_TRUE(HasGot(++count));
        Pass(30s);
    }
    EXPECT_EQ(link.GetPhase(), Phase::Pausing);
    EXPECT_THAT(
        Reports("HTTIMEOUT"),
        ElementsAre(Format("[TRACE] (PLAYER_VIDEOLINK) type=HTTIMEOUT ruvoid=7 version=100001 ip=127.0.0.1 port=%d",
                           fake.link.Port())));
}

TEST_F(LinkTest, IgnoresAnswersWithoutARequest) {
    ASSERT_TRUE(Reaches(Phase::Verified));
    ASSERT_TRUE(HasGot(2));
    // Id 5 belongs to another owner of the shared table, so an answer with that context must not
    // fire it. The echo then shows that the link outlived the odd texts.
    table.RegisterOwner(this);
    table.AddOneShotCallback(5, this, [](auto...) { ADD_FAILURE(); });
    for (const char *text : {R"({"context": 5})", "[", "7"}) fake.link.Send(text);
    AwaitEcho();
}

} // namespace
} // namespace kivo::lanternplay
