#include "engine/common/log/LibraryMessages.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "tests/engine/kvruvolive/FakeLanternPlay.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/heap/HeapCalls.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::ruvolive {
namespace {

using namespace testing;
using dyntex::DeviceType;

class PlayerTest : public Test {
protected:
    PlayerTest() {
        g_log.Install(std::make_shared<common::LibraryMessages<>>());
        TakeRuvoLiveEvents();
    }
    void Start() {
        player->PlayVod("a.mp4");
        library.TakeCalls();
    }
    void Progress(const std::string &current, const std::string &whole) {
        library.callback->OnEvent(
            (R"({"type":"onPlayProgress","curTime":)" + current + R"(,"wholeTime":)" + whole + "}").c_str());
    }
    std::pair<int, int> Times() { return {player->GetCurrentPosition(), player->GetDuration()}; }
    static std::string TakeKinds() {
        std::string kinds;
        for (const RuvoLiveEvent &event : TakeRuvoLiveEvents()) kinds += std::to_string(event.kind);
        return kinds;
    }
    std::shared_ptr<dyntex::IDataProviderPBO> Provider() {
        return std::static_pointer_cast<dyntex::IDataProviderPBO>(player->GetDataProvider(DeviceType::PixelBuffer));
    }

    tests::CapturedLog log;
    tests::FakeLanternPlay library;
    std::optional<RuvoLivePlayer> player{library.Factory()};
};

TEST_F(PlayerTest, ForwardsCallsToTheLibrary) {
    const auto command = [&] {
        player->Pause(), player->Resume(), player->Refresh(), player->SetVolume(2), player->SetVbr("hd"),
            player->Stop();
    };
    library.isThere = false;
    player->PlayVod("a.mp4");
    command();
    library.isThere = true;
    for (const char *id : {"12x", "", " 1", "+-1", "2147483648", "+12345"}) player->PlayLive(id);
    EXPECT_TRUE(log.Has("[ERROR] 12x is not valid ruvoid"));
    command();
    EXPECT_EQ(library.TakeCalls(), "Play 12345 null;Pause;Resume;Refresh;SetVolume 2;SetVbr hd;Stop;");

    player->Login("s", "", "p");
    player->PlayLive("-3");
    player->Login("s", "v", "");
    player->PlayLive("3");
    EXPECT_EQ(library.TakeCalls(), R"(Play -3 {"src":"s","password":"p"};Play 3 {"src":"s","vrn":"v"};)");
    player->SetUserInfo(-5, "device");
    library.callback->OnEvent(R"({"type":"onGetVbr","current":"hd","list":["sd",1,"hd"]})");
    library.callback->OnEvent(R"({"type":"onGetVbr","current":1,"list":{"a":"b"}})");
    EXPECT_THAT(TakeRuvoLiveEvents(), ElementsAre(FieldsAre(0, player->GetId(), "hd", ElementsAre("sd", "hd")),
                                                  FieldsAre(0, player->GetId(), "", IsEmpty())));
    player->PlayLive("x://y");
    player.reset();
    EXPECT_EQ(library.TakeCalls(), "PlayUrl x://y s v -5 device hd;Stop;Release;");
    library.callback->OnError(-1);
    library.callback->OnEvent(R"({"type":"onPlayCompleted"})");
    EXPECT_EQ(TakeKinds() + library.TakeCalls(), "");
}

TEST_F(PlayerTest, TracksProgressSeeksAndErrors) {
    Start();
    player->SeekTo(0);
    EXPECT_TRUE(log.Has("[WARNING] Invalid SeekTo Operation"));
    Progress("1.9996", "10");
    for (const int time : {10001, 10000, 2500}) player->SeekTo(time);
    EXPECT_EQ(library.TakeCalls(), "Seek 1;Seek 0.25;");
    Progress("\"3\"", "10");
    EXPECT_EQ(Times(), std::pair(1999, 10000));
    EXPECT_EQ(TakeKinds(), "");
    Progress("3", "10");
    Progress("4", "1e300");
    library.callback->OnEvent(R"({"type":"onPlayCompleted"})");
    library.callback->OnError(3);
    EXPECT_TRUE(log.Has("[ERROR] LanternPlayCallback Error Code: 3"));
    EXPECT_EQ(Times(), std::pair(4000, INT32_MAX));
    library.callback->OnError(-1);
    EXPECT_TRUE(log.Has("[ERROR] Load video error"));
    EXPECT_EQ(Times(), std::pair(0, 0));
    EXPECT_EQ(TakeKinds() + library.TakeCalls(), "5311Stop;");
    Progress("3", "10");
    Start();
    EXPECT_EQ(Times(), std::pair(0, 0));
}

TEST_F(PlayerTest, KeepsTheNewestFrameWithoutAllocating) {
    Start();
    std::vector<uint32_t> pixels(6, 1), copy(6);
    library.callback->OnVideoFrame(65536, 65536, pixels.data());
    EXPECT_FALSE(Provider());
    library.callback->OnVideoFrame(1, 2, pixels.data());
    const auto provider = Provider();
    EXPECT_EQ(provider, Provider());
    EXPECT_EQ(player->GetDataProvider(DeviceType::Direct3D9)->GetDeviceType(), DeviceType::Direct3D9);
    EXPECT_FALSE(player->GetDataProvider(DeviceType(1)));

    size_t heapCalls = 0;
    for (uint32_t round = 0; round < 20; ++round) {
        if (round == 10) heapCalls = tests::heapCalls;
        provider->HasData(); // two more frames arrive before the copy
        for (const uint32_t value : {100u, round})
            pixels[5] = value, library.callback->OnVideoFrame(3, 2, pixels.data());
        provider->CopyTo(copy.data(), provider->GetDataSize());
    }
    EXPECT_EQ(tests::heapCalls, heapCalls);
    EXPECT_EQ(copy[5], 18u);
    EXPECT_TRUE(log.Has("Video Size Changed 3x2!"));
    EXPECT_EQ(TakeKinds(), "2");
    player->Stop();
    EXPECT_TRUE(provider->HasData());
}

TEST_F(PlayerTest, CanBeDeletedWhileFramesArriveAndAreCopied) {
    Start();
    const auto send = [&](uint32_t number) {
        library.callback->OnVideoFrame(int(number % 50 + 1), 16, std::vector(50 * 16, number).data());
    };
    send(0);
    std::atomic<int> copies = 0;
    const auto provider = Provider();
    const std::jthread sender([&](std::stop_token stop) {
        for (uint32_t number = 1; !stop.stop_requested(); ++number) send(number);
    });
    const std::jthread texture([&] {
        for (; provider->HasData(); ++copies) {
            std::vector<uint32_t> copy(size_t(provider->GetDataSize()) / 4);
            provider->CopyTo(copy.data(), int(copy.size() * 4));
            EXPECT_EQ(copy, std::vector((copy[0] % 50 + 1) * 16, copy[0]));
        }
    });
    while (copies < 500) std::this_thread::yield();
    player.reset();
}

} // namespace
} // namespace kivo::ruvolive
