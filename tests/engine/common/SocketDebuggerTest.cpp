/*
 * Connects a SocketDebugger to a Tool, which plays the other end on a free local port. A message
 * travels as a length of two bytes, low byte first, and then its text. Poll gives -1 before Start,
 * 1 with a tool and 0 without one. As the other end runs at its own pace, Eventually repeats a
 * check until it holds.
 */
#include "engine/common/SocketDebugger.h"

#include "engine/framework/Clock.h"
#include "platform/Message.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Tool.h"

#include <thread>

using namespace kivo;
using common::SocketDebugger;
using tests::Eventually, tests::Tool, tests::ToolThread;
using Reply = SocketDebugger::Reply;

namespace {

// A list keeps zero bytes, at which a plain C string would end.
std::string Bytes(std::initializer_list<char> bytes) { return bytes; }

} // namespace

TEST(SocketDebugger, SendsAndReceivesMessages) {
    const uint16_t port = tests::FindFreePort();
    SocketDebugger link;
    EXPECT_FALSE(link.Stop());
    EXPECT_EQ(link.Poll(), -1);
    ToolThread first(port, [](Tool &tool) { // connects while Start still waits for a tool
        tool.Send(Bytes({5, 0, 'h', 'e'}));
        EXPECT_EQ(tool.Receive(4), Bytes({2, 0, 'o', 'k'}));
        // This completes "hello", adds an empty message of length 0 and ends with half a length.
        tool.Send("llo" + Bytes({0, 0, 1}));
    });
    const double begin = sys::GetTimeMs();
    EXPECT_EQ(link.Start(port), 0);
    EXPECT_TRUE(link.GetState() == SocketDebugger::State::Connected || sys::GetTimeMs() - begin >= 2000);
    EXPECT_EQ(link.Start(port), 0);
    first.Await();
    ASSERT_TRUE(Eventually([&] { return link.Poll() == 1; }));

    std::string message;
    // The tool sends the rest only after it gets "ok", so exactly the 4 bytes 5, 0, h, e can
    // arrive. They stay in the buffer until the message is complete.
    ASSERT_TRUE(Eventually([&] { return link.ReadMessage(message), link.incoming.Size() == 4; }));
    EXPECT_EQ(link.ReadMessage(message), Reply::None);
    link.WriteMessage("ok");
    EXPECT_TRUE(link.WaitMessage(message));
    EXPECT_EQ(message, "hello");
    EXPECT_TRUE(link.WaitMessage(message));
    EXPECT_EQ(message, "");
    first.Join();
    EXPECT_FALSE(link.WaitMessage(message)); // the last message is incomplete

    // The next tool gets nothing that was meant for the previous one.
    link.WriteMessage("to nobody");
    Tool second(port);
    ASSERT_TRUE(Eventually([&] { return link.Poll() == 1; }));
    EXPECT_EQ(link.incoming.Size() + link.outgoing.Size(), 0u);
    const std::string large(60000, 'x');
    // That makes 50 * 60002 = 3000100 bytes with the lengths. They can only drain if the reader
    // empties the socket while Poll keeps sending.
    for (int i = 0; i < 50; ++i) link.WriteMessage(large); // more than the system's send buffer can hold
    std::thread reader([&] { EXPECT_EQ(second.Receive(50 * 60002).size(), 50u * 60002); });
    EXPECT_TRUE(Eventually([&] { return link.Poll() == 1 && link.outgoing.Size() == 0; }));
    reader.join();
    EXPECT_TRUE(link.Stop());
}

TEST(SocketDebugger, AClosedToolIsNoErrorAndASilentOneDoesNotBlock) {
    const tests::CapturedLog log;
    const uint16_t port = tests::FindFreePort();
    SocketDebugger link;
    std::optional<Tool> tool;
    std::thread coming([&] { tool.emplace(port); });
    EXPECT_EQ(link.Start(port), 0);
    coming.join();
    ASSERT_TRUE(Eventually([&] { return link.Poll() == 1; }));

    // A waiting quit message ends WaitMessage, which leaves it in the queue for the main loop.
    platform::PostQuitMessage(0);
    std::string message;
    EXPECT_FALSE(link.WaitMessage(message));
    EXPECT_EQ(platform::TakeMessage()->id, platform::message::Quit);

    tool.reset();
    EXPECT_TRUE(Eventually([&] { return link.Poll() == 0; })); // even if the engine sends nothing
    EXPECT_FALSE(log.Has("[ERROR]"));
}
