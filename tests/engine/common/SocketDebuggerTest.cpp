#include "engine/common/SocketDebugger.h"

#include "engine/framework/Clock.h"

#include <gtest/gtest.h>

#include <thread>

using namespace kivo;
using common::SocketDebugger;
using Reply = SocketDebugger::Reply;

namespace {

// The tool's end.
class Tool {
public:
    explicit Tool(uint16_t port) : socket_(sys::CreateSocket(sys::SocketType::Stream)) {
        EXPECT_EQ(sys::Connect(socket_, {sys::kThisHost, port}), 0);
    }
    ~Tool() { sys::CloseSocket(socket_); }
    void Send(std::string_view bytes) { EXPECT_EQ(sys::Send(socket_, bytes.data(), bytes.size()), int(bytes.size())); }
    std::string Receive(size_t size) {
        std::string bytes(size, '\0');
        for (size_t at = 0; at < size;) {
            int count = sys::Recv(socket_, bytes.data() + at, size - at);
            if (count <= 0) return "closed";
            at += size_t(count);
        }
        return bytes;
    }

private:
    sys::Socket socket_;
};

template <class Condition>
bool WaitUntil(Condition condition) {
    for (int tries = 0; tries < 500 && !condition(); ++tries) sys::Sleep(10);
    return condition();
}

std::string Bytes(std::initializer_list<char> bytes) { return bytes; }

} // namespace

TEST(SocketDebugger, FramesMessagesBothWays) {
    SocketDebugger link;
    EXPECT_FALSE(link.Stop());
    EXPECT_EQ(link.Poll(), -1);
    std::thread first([&] { // comes while Start still waits for a tool
        ASSERT_TRUE(WaitUntil([&] { return link.GetPort() != 0; }));
        Tool tool(link.GetPort());
        tool.Send(Bytes({5, 0, 'h', 'e'}));
        EXPECT_EQ(tool.Receive(4), Bytes({2, 0, 'o', 'k'}));
        tool.Send("llo" + Bytes({0, 0, 1}));
    });
    EXPECT_EQ(link.Start(0), 0);
    EXPECT_EQ(link.Start(0), 0);
    ASSERT_EQ(link.GetState(), SocketDebugger::State::Connected);

    std::string message;
    ASSERT_TRUE(WaitUntil([&] { return link.ReadMessage(message), link.incoming.Size() == 4; }));
    EXPECT_EQ(link.ReadMessage(message), Reply::None);
    link.WriteMessage("ok");
    EXPECT_TRUE(link.WaitMessage(message));
    EXPECT_EQ(message, "hello");
    EXPECT_TRUE(link.WaitMessage(message));
    EXPECT_EQ(message, "");
    first.join();
    EXPECT_FALSE(link.WaitMessage(message)); // half a length, then the end

    // The next tool finds nothing of the last one's.
    link.WriteMessage("to nobody");
    Tool second(link.GetPort());
    ASSERT_TRUE(WaitUntil([&] { return link.Poll() == 1; }));
    EXPECT_EQ(link.incoming.Size() + link.outgoing.Size(), 0u);
    const std::string large(60000, 'x');
    for (int i = 0; i < 50; ++i) link.WriteMessage(large); // more than the system takes at once
    std::thread reader([&] { EXPECT_EQ(second.Receive(50 * 60002).size(), 50u * 60002); });
    EXPECT_TRUE(WaitUntil([&] { return link.Poll() == 1 && link.outgoing.Size() == 0; }));
    reader.join();
    EXPECT_TRUE(link.Stop());
}
