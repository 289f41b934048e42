#include "lanternplay/ipc/FrameMapping.h"
#include "lanternplay/util/PlayerText.h"
#include "platform/Process.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

#include <unistd.h>

#include <filesystem>

namespace kivo::lanternplay {
namespace {

using namespace std::string_literals;
using namespace testing;
using Params = std::vector<IPCParam>;

const std::string kHeader(16, '\0');

std::vector<Params> ReadAll(std::string_view received) {
    std::vector<Params> messages;
    IPCMessage message;
    for (std::string body; const size_t used = IPCFrameExtract(received, body); received.remove_prefix(used)) {
        IPCMessageParse(body, message);
        messages.push_back(message.params);
    }
    return messages;
}

TEST(IPCMessage, HasADocumentedBinaryFormat) {
    std::string frame;
    IPCFrameWrite(Params{0x5D5C5B, "a", u"é"}, frame);
    EXPECT_EQ(frame, "[" + kHeader + "\1\0\0\0\\L\\\\\\R\0\3\0\0\0\1\0\0\0a\4\0\0\0\1\0\0\0\xE9\0]"s);
    EXPECT_THAT(ReadAll(frame + frame + frame.substr(0, 9)), ElementsAre(Params{0x5D5C5B, "a", u"é"}, SizeIs(3)));
}

TEST(IPCMessage, ReadsDamagedMessagesAsFarAsPossible) {
    const std::string seven = "\1\0\0\0\7\0\0\0"s;
    const std::pair<std::string, Params> cases[] = {
        {"x]y[z[" + kHeader + seven + "]", {7}},
        {"[][" + kHeader + "\\x" + seven + "\\]", {7}},
        {"[" + seven + seven + "]", {7}}, // the first value is never a parameter
        {"[" + kHeader + "\2\0\0\0\x09\x63\0\0\0"s + seven + "]", {uint8_t{9}, 0, 7}},
        {"[" + kHeader + "\3\0\0\0\3\0\0\0a\0b"s + seven + "]", {"a", 7}},
        {"[" + kHeader + seven + "\4\0\0\0\0\0\0\x80]"s, {7}},
        {"[x]", {}},
    };
    for (const auto &[bytes, params] : cases) EXPECT_THAT(ReadAll(bytes), ElementsAre(params)) << PrintToString(bytes);
}

// Counts the pipes, shared blocks, and events whose names contain `text`.
int CountNames(const std::string &text) {
    return int(std::ranges::count_if(std::filesystem::directory_iterator("/dev/shm"), [&](const auto &entry) {
        return entry.path().native().find(text) != std::string::npos;
    }));
}

class PipeTest : public Test {
protected:
    void Connect() {
        client.emplace(name, IPCService::Role::Client);
        ASSERT_TRUE(server->WaitForClient([] { return false; }));
    }
    IPCMessage Next() {
        IPCMessage message;
        EXPECT_TRUE(server->Receive(message));
        return message;
    }

    const std::string ownId = Format("%08X", getpid()), name = "TEST" + ownId;
    std::optional<IPCService> server{std::in_place, name, IPCService::Role::Server}, client;
};

TEST_F(PipeTest, SendsMessagesInBothDirections) {
    EXPECT_FALSE(IPCService(name, IPCService::Role::Server).HasPipes());
    EXPECT_FALSE(IPCService(name + "x", IPCService::Role::Client).HasPipes());
    EXPECT_FALSE(server->WaitForClient([] { return false; }));
    EXPECT_EQ(CountNames(name), 2);
    Connect();
    EXPECT_EQ(CountNames(name), 0);

    const std::string large(400'000, '[');
    const auto isCarried = [&] {
        std::jthread sender([&] { client->Send({1, large}), client->Send({2}); });
        IPCMessage first, second;
        return server->Receive(first) && first.Get<std::string>(1) == large && server->Receive(second) &&
               second.params == Params{2};
    };
    // On a busy machine, nobody may read for a second. Then the sender gives up the connection, so connect again.
    ASSERT_TRUE(tests::Eventually([&] {
        if (isCarried()) return true;
        client.reset();
        server.emplace(name, IPCService::Role::Server);
        Connect();
        return false;
    }));
    server->Send({3});
    server.reset();
    IPCMessage message;
    EXPECT_TRUE(client->Receive(message) && message.params == Params{3});
    EXPECT_FALSE(client->Receive(message));
    EXPECT_NE(client->Send({4}), 0);
}

TEST_F(PipeTest, SendsFramesThroughSharedMemory) {
    Connect();
    FrameWriter writer(*client);
    FrameReader reader;
    const IPCMessage lockName = Next();
    platform::NamedEvent lock;
    ASSERT_TRUE(lock.Open(WideToNarrow(lockName.Get<std::u16string>(1))));
    reader.OnCommand(lockName);

    std::vector<uint32_t> pixels(640 * 360, 5);
    writer.SendFrame(640, 360, pixels.data());
    const IPCMessage map = Next();
    platform::SharedBlock block;
    ASSERT_TRUE(block.Open(WideToNarrow(map.Get<std::u16string>(1))));
    EXPECT_EQ(block.Size(), 922'624u);
    auto *words = static_cast<uint32_t *>(block.Map(0, 2048));
    EXPECT_EQ(std::tuple(words[0], words[1], words[2], words[255], words[256]), std::tuple(10000, 640, 360, 0, 5));

    const IPCMessage ready = Next();
    for (const auto &[width, height] : {std::pair(640, 361), {0, 1}, {-640, -360}, {16385, 1}, {65536, 65536}}) {
        reader.OnCommand({.params = {IPCCMD_FRAME_MAP, map.params[1], width, height}});
        EXPECT_FALSE(reader.OnCommand(ready).pixels) << width;
    }
    const auto see = [&] {
        const FrameReader::Frame frame = reader.OnCommand(ready);
        return frame.pixels
                   ? Format("%dx%d %u", frame.width, frame.height, *static_cast<const uint32_t *>(frame.pixels))
                   : "";
    };
    reader.OnCommand(map);
    EXPECT_EQ(see(), "640x360 5");
    EXPECT_EQ(CountNames(ownId), 0);

    ASSERT_TRUE(lock.Wait(0));
    writer.SendFrame(1, 1, pixels.data()); // dropped, because the lock is taken
    words[256] = 6;
    EXPECT_EQ(see(), "640x360 5");
    lock.Set();
    pixels[0] = 7;
    writer.SendFrame(2, 3, pixels.data());
    const IPCMessage unmap = Next();
    EXPECT_EQ(unmap.params, Params{IPCCMD_FRAME_UNMAP});
    reader.OnCommand(unmap);
    EXPECT_EQ(see(), "");
    reader.OnCommand(Next());
    EXPECT_EQ(see(), "2x3 7");
    platform::SharedBlock::Unmap(words, 2048);
}

TEST_F(PipeTest, AProcessEndsWithItsHostAndDeletesItsPipes) {
    const int program = platform::StartChild({PUPPET_FOLDER "/LanternPlayApp", "/ipc", name}).id;
    ASSERT_TRUE(server->WaitForClient([&] { return platform::IsProcessAlive(program); }));
    server->Send({IPCCMD_INVOKE, "Frames", "100000 4 4"});
    while (Next().Get<int32_t>(0) != IPCCMD_FRAME_READY && !HasFailure()) {
    }
    EXPECT_EQ(CountNames(Format("_%08X", program)), 2);
    server.reset();
    EXPECT_TRUE(tests::Eventually([&] { return !platform::IsProcessAlive(program); }));
    EXPECT_EQ(CountNames(Format("_%08X", program)), 0);
}

} // namespace
} // namespace kivo::lanternplay
