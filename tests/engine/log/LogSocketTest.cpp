#include "engine/log/LogSocket.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "tests/support/Eventually.h"
#include "tests/support/FakeGame.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::common {
namespace {

using testing::ElementsAre;

struct CommandGame : tests::FakeGame {
    std::vector<std::string> commands;
    void QueueScriptCommand(const char *text) override { commands.push_back(text); }
};

struct LogSocketTest : testing::Test {
    LogSocket output;
    CommandGame game;
    sys::SocketAddress address{sys::kThisHost, 0};
    sys::Socket client = sys::kNoSocket;

    void SetUp() override {
        kivo::game::SetCurrent(&game);
        sys::Socket probe = sys::CreateSocket(sys::SocketType::Stream);
        ASSERT_EQ(sys::Bind(probe, address), 0);
        sys::GetSockName(probe, address);
        sys::CloseSocket(probe);
        output.SetOption("Port", std::to_string(address.port));
        output.SetOption("DeviceSyncSpan", "0");
        output.Open();
    }
    void TearDown() override {
        sys::CloseSocket(client);
        kivo::game::SetCurrent(nullptr);
    }

    void Poll(int times = 1) {
        for (; times > 0; --times) {
            std::this_thread::sleep_for(
                std::chrono::milliseconds(2)); // longer than the sync span and the delivery of a packet
            output.Flush();
        }
    }
    void Connect() {
        sys::CloseSocket(client);
        client = sys::CreateSocket(sys::SocketType::Stream);
        ASSERT_EQ(sys::Connect(client, address), 0);
        Poll(2);
    }
    void SendText(std::string_view text) { ASSERT_EQ(sys::Send(client, text.data(), text.size()), int(text.size())); }
    std::string ReceiveText() {
        char buffer[4096];
        return {buffer, size_t(std::max(0, sys::Recv(client, buffer, sizeof buffer)))};
    }
    bool IsDropped() {
        std::vector<char> buffer(1 << 16);
        sys::SetNonBlocking(client, true);
        int count;
        while ((count = sys::Recv(client, buffer.data(), buffer.size())) > 0) {
        }
        return count == 0 || errno != EWOULDBLOCK;
    }
};

TEST_F(LogSocketTest, SendsLinesWrittenAfterTheConnection) {
    output.Write(0, "[time] ", "before");
    Connect();
    output.Write(0, "[time] ", "a");
    output.Write(0, {}, "b\n");
    Poll();
    EXPECT_EQ(ReceiveText(), "[time] a\nb\n\n");
}

TEST_F(LogSocketTest, RunsOneCommandPerPoll) {
    Connect();
    SendText("first\nsecond\r\nth");
    Poll();
    EXPECT_THAT(game.commands, ElementsAre("first"));
    Poll(2);
    EXPECT_THAT(game.commands, ElementsAre("first", "second\r"));
    SendText("ird\n");
    Poll();
    EXPECT_THAT(game.commands, ElementsAre("first", "second\r", "third"));
}

TEST_F(LogSocketTest, AcceptsTheNextClientAfterTheFirst) {
    Connect();
    output.Write(0, {}, "it never reads this");
    Poll();
    SendText("a\nb\nlast words\nno whole li");
    sys::CloseSocket(std::exchange(client, sys::kNoSocket));
    Poll();
    EXPECT_THAT(game.commands, ElementsAre("a", "b", "last words"));
    output.Write(0, {}, "nobody hears");
    Connect();
    output.Write(0, {}, "hello");
    Poll();
    EXPECT_EQ(ReceiveText(), "hello\n");
}

TEST_F(LogSocketTest, AcceptsANewClientWhileAnotherDoesNotRead) {
    Connect();
    const std::string text(100000, 'x');
    for (int i = 0; i < 200; ++i) output.Write(0, {}, text);
    const sys::Socket silent = std::exchange(client, sys::kNoSocket);
    Connect();
    sys::SetNonBlocking(client, true);
    EXPECT_TRUE(tests::Eventually([&] {
        output.Write(0, {}, "the next one's");
        Poll();
        return ReceiveText().ends_with("the next one's\n");
    }));
    sys::CloseSocket(silent);
}

TEST_F(LogSocketTest, DeliversEverythingThatOneFrameWrites) {
    Connect();
    const std::string line(99, 'x');
    constexpr size_t count = 100000;
    for (size_t i = 0; i < count; ++i) output.Write(0, {}, line);
    std::vector<char> buffer(1 << 20);
    size_t received = 0;
    for (int news = 1; received < count * 100 && news > 0; received += size_t(std::max(0, news))) {
        output.Flush();
        news = sys::Recv(client, buffer.data(), buffer.size());
    }
    EXPECT_EQ(received, count * 100);
}

TEST_F(LogSocketTest, DropsClientsThatDoNotRead) {
    Connect();
    const std::string text(1 << 20, 'x');
    for (int i = 0; i < 100; ++i) output.Write(0, {}, text);
    Poll();
    EXPECT_TRUE(IsDropped());
}

TEST_F(LogSocketTest, DropsClientsThatNeverStopSending) {
    testing::internal::CaptureStderr(); // what it sends is shown there
    Connect();
    std::atomic<bool> refused = false;
    std::thread sender([&] {
        std::string text(1 << 16, 'x');
        while (sys::Send(client, text.data(), text.size()) > 0) {
        }
        refused = true;
    });
    EXPECT_TRUE(tests::Eventually([&] {
        Poll();
        return refused.load();
    }));
    output.Close();
    sender.join();
    testing::internal::GetCapturedStderr();
    EXPECT_THAT(game.commands, testing::IsEmpty());
}

TEST_F(LogSocketTest, StaysSilentIfThePortIsInUse) {
    LogSocket second;
    second.SetOption("Port", std::to_string(address.port));
    testing::internal::CaptureStderr();
    second.Open();
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[log socket]init failed, err code:-4\r\n");
    second.Write(0, {}, "x");
    second.Flush();
}

} // namespace
} // namespace kivo::common
