#include "engine/game/loader/AsyncLoader.h"
#include "engine/kvmedia/RecentVideos.h"
#include "engine/kvmedia/VideoPlayerTextured.h"
#include "engine/kvmedia/VideoPlayerWindowed.h"
#include "tests/engine/video/VideoFolder.h"

namespace kivo::media {
namespace {

using namespace testing;
using namespace tests;
using dyntex::DeviceType;

class PlayerTest : public VideoFolder {
protected:
    PlayerTest() { DrainMediaEvents(); }

    // Runs the player for one frame, and collects its events.
    void Pass() {
        player->Render();
        now += 0.004;
        constexpr const char *kNames[] = {"completion ", "error ", "prepared ", "seek ", "size "};
        for (const MediaEvent &event : DrainMediaEvents()) events += kNames[event.kind];
    }
    AssertionResult RunUntil(const std::function<bool()> &isSo) {
        return Eventually([&] { return Pass(), isSo(); });
    }
    // Returns all events until `last`, and for a short time after it.
    std::string RunUntilEvent(const std::string &last) {
        EXPECT_TRUE(RunUntil([&] { return events.ends_with(last); })) << events;
        for (int i = 0; i < 5; ++i) Pass();
        return std::exchange(events, "");
    }
    int ShownNumber() {
        const auto provider =
            std::dynamic_pointer_cast<dyntex::IDataProviderPBO>(player->FetchDataProvider(DeviceType::PixelBuffer));
        std::vector<uint8_t> pixels(size_t(provider->GetDataSize()));
        provider->CopyTo(pixels.data(), provider->GetDataSize());
        return NumberOfPicture(pixels.data());
    }

    std::atomic<double> now = 0;
    IAudioPlayer *output = nullptr;
    std::unique_ptr<VideoPlayerTextured> player = std::make_unique<VideoPlayerTextured>([this] {
        auto sound = CreateAudioPlayer();
        output = sound.get();
        return CreateFrameDecoder(std::move(sound), {.clock = [this] { return now.load(); }});
    });
    std::string events;
};

TEST_F(PlayerTest, ReportsEachEndOnceAndRestarts) {
    player->SeekTo(100); // it has no length yet
    EXPECT_FALSE(player->Open(""));
    ASSERT_TRUE(player->Open(MakeClip("a.ts", CountingPictures(10) + "-c:v h264")));
    EXPECT_EQ(std::pair(player->GetCurrentPosition(), player->GetDuration()), std::pair(0, 400));
    EXPECT_FALSE(player->IsPlaying());
    for (const auto &[asked, volume] : {std::pair(0.5f, 0.5), {-0.1f, 0.0}, {1.3f, 1.0}, {NAN, 1.0}}) {
        player->SetVolume(asked, 0);
        EXPECT_NEAR(output->GetVolume(), volume, 0.001) << asked;
    }
    player->Start();
    EXPECT_EQ(RunUntilEvent("completion "), "prepared size completion ");
    EXPECT_TRUE(player->IsPlaying());
    EXPECT_EQ(std::pair(player->GetCurrentPosition(), ShownNumber()), std::pair(400, 9));
    player->Start();
    EXPECT_EQ(RunUntilEvent("completion "), "completion ");
    player->PrepareAndStart();
    EXPECT_EQ(RunUntilEvent("completion "), "prepared completion ");

    player->Reset();
    EXPECT_FALSE(player->IsPlaying());
    EXPECT_EQ(player->GetVideoSize(), platform::Size{});
    EXPECT_EQ(player->GetDuration(), 400);
}

TEST_F(PlayerTest, SeeksBeforeTheStartAndWhilePaused) {
    ASSERT_TRUE(player->Open(MakeClip("a.mp4", CountingPictures(30) + "-g 5 -sc_threshold 0")));
    player->SeekTo(610);
    player->Start();
    player->Pause();
    EXPECT_EQ(RunUntilEvent("size "), "prepared seek size ");
    EXPECT_GE(ShownNumber(), 15);
    player->SeekTo(-1);
    player->SeekTo(230);
    EXPECT_TRUE(RunUntil([&] { return ShownNumber() == 5; }));
    EXPECT_EQ(RunUntilEvent("seek "), "seek ");
    EXPECT_EQ(player->GetCurrentPosition(), 200);

    player->Stop();
    EXPECT_FALSE(player->IsPlaying());
    player->Start();
    player->Pause();
    EXPECT_TRUE(RunUntil([&] { return ShownNumber() < 5; }));
}

TEST_F(PlayerTest, LoopsWithoutAnEvent) {
    ASSERT_TRUE(player->Open(MakeClip("a.mkv", CountingPictures(3))));
    player->SetLooping(true);
    player->Start();
    for (int round = 0; round < 3; ++round) {
        ASSERT_TRUE(RunUntil([&] { return player->GetCurrentPosition() == 120; }));
        ASSERT_TRUE(RunUntil([&] { return player->GetCurrentPosition() < 120; }));
    }
    player->SetLooping(false);
    EXPECT_EQ(RunUntilEvent("completion "), "prepared size completion ");
}

TEST_F(PlayerTest, ProviderKeepsItsFrameAndOutlivesThePlayer) {
    folder.Write("both.ts",
                 folder.Read(MakeClip("a.ts", CountingPictures(20, "20x10") + "-c:v h264")) +
                     folder.Read(MakeClip("b.ts", CountingPictures(20) + "-c:v h264 -output_ts_offset 0.9")));
    ASSERT_TRUE(player->Open("both.ts"));
    EXPECT_FALSE(player->FetchDataProvider(DeviceType::Direct3D9));
    player->Start();
    player->Pause();
    EXPECT_EQ(RunUntilEvent("size "), "prepared size ");
    const auto provider =
        std::dynamic_pointer_cast<dyntex::IDataProviderDX9>(player->FetchDataProvider(DeviceType::Direct3D9));
    EXPECT_EQ(provider, player->FetchDataProvider(DeviceType::Direct3D9));
    EXPECT_FALSE(player->FetchDataProvider(DeviceType(1)));
    const uint64_t serial = provider->GetFrameSerial();
    Pass();
    EXPECT_EQ(provider->GetFrameSerial(), serial);

    ASSERT_TRUE(provider->HasData());
    player->Start();
    EXPECT_EQ(RunUntilEvent("completion "), "size completion ");
    EXPECT_NE(provider->GetFrameSerial(), serial);
    ASSERT_EQ(std::pair(provider->GetWidth(), provider->GetHeight()), std::pair(20, 10));
    std::vector<uint32_t> rows(24 * 10, 7);
    provider->CopyTo(rows.data(), 24 * 4, 20, 10);
    for (size_t i = 0; i < rows.size(); ++i) ASSERT_EQ(rows[i] >> 24, i % 24 < 20 ? 255u : 0u) << i;
    EXPECT_EQ(provider->GetWidth(), 64);
    rows.assign(rows.size(), 7);
    provider->CopyTo(rows.data(), 24 * 4, 20, 10);
    EXPECT_THAT(rows, Each(7u)) << "it does not suit any more";

    player.reset();
    EXPECT_FALSE(provider->HasData());
    EXPECT_EQ(std::pair(provider->GetWidth(), provider->GetHeight()), std::pair(0, 0));
}

TEST(RecentVideos, AreSavedForTheNextRun) {
    const TempFolder folder;
    recent_videos::Save(); // clears what other tests have opened
    for (const char *video : {"intro.mp4", "b.mp4", "intro.mp4", "c", "d", "e", "f", "g", "h", "late.mp4"})
        recent_videos::OnOpened(video);
    recent_videos::Save();
    EXPECT_EQ(folder.Read("Documents/recent_films.txt"), "intro.mp4\nb.mp4\nc\nd\ne\nf\ng\nh\n");
}

TEST(RecentVideos, LoadAfterTheFirstScene) {
    struct Scene final : common::AsyncData {
        int32_t GetProgress() override { return 1; }
        void StartLoad() override {}
        void Execute() override {}
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return common::SharedString("scene"); }
    } scene;
    const TempFolder folder;
    folder.Write("Documents/recent_films.txt", "intro.mp4\nb.mp4\n");
    const std::atomic<int> frame = 0;
    game::AsyncLoader loader(frame); // without its thread, so that all of them wait
    common::g_interfaces.asyncLoader = &loader;
    recent_videos::Prepare();
    loader.Submit(&scene);
    std::vector<std::string> order;
    for (const common::SharedString &name : loader.GetQueuedNames(9)) order.push_back(name.c_str());
    EXPECT_THAT(order, ElementsAre("video decoder", "scene", "intro.mp4", "b.mp4"));
    common::g_interfaces.asyncLoader = nullptr;
}

TEST(FitPicture, FollowsTheScaleMode) {
    const platform::Area all{0, 0, 640, 360};
    const std::tuple<ScaleMode, platform::Size, PictureFit> cases[] = {
        {SM_SHOW_ALL, {800, 600}, {all, {0, 75, 800, 450}}},
        {ScaleMode(7), {1000, 180}, {all, {340, 0, 320, 180}}},
        {SM_SHOW_ALL, {2'000'000'000, 2'000'000'000}, {all, {0, 437'500'000, 2'000'000'000, 1'125'000'000}}},
        {SM_NO_BORDER, {800, 600}, {{80, 0, 480, 360}, {0, 0, 800, 600}}},
        {SM_NO_BORDER, {1280, 200}, {{0, 130, 640, 100}, {0, 0, 1280, 200}}},
        {SM_NO_BORDER, {0, 0}, {}},
        {SM_NO_SCALE, {800, 600}, {all, {80, 120, 640, 360}}},
        {SM_NO_SCALE, {101, 400}, {{269, 0, 101, 360}, {0, 20, 101, 360}}},
        {SM_EXACT_FIT, {800, 600}, {all, {0, 0, 800, 600}}},
    };
    for (const auto &[mode, window, fit] : cases)
        EXPECT_EQ(FitPicture(mode, {640, 360}, window), fit) << mode << " in " << window.width;
}

} // namespace
} // namespace kivo::media
