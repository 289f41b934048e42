// Tests the channel table with a mixer that renders only when the test calls it.

#include "platform/sound/ChannelTable.h"
#include "engine/audio/FileRecords.h"
#include "platform/sound/Mixer.h"
#include "tests/support/audio/AudioFixture.h"

#include <future>
#include <random>
#include <thread>

namespace kivo::audio {
namespace {

using namespace platform::sound;
using tests::RecordedSound;
using tests::WavFile;

class ChannelTableTest : public testing::Test, public tests::AudioEnvironment {
protected:
    // In the right channel the two loops cancel each other out as long as they are in sync. The left channel shows that
    // they play.
    ChannelTableTest() {
        EXPECT_TRUE(mixer.Open() && mixer.Start(table.GetSourceCount()));
        table.Open();
        for (const int sign : {1, -1}) {
            std::minstd_rand random;
            const auto wave = [&](double, int side) { return side ? sign * double(random() % 5000) / 32768 : 0.03; };
            folder.Write(sign > 0 ? "noise.wav" : "inverse.wav", WavFile::Of(0.9, wave, 2).Bytes());
        }
    }
    Channel Play(const char *path, float longestKept, bool isLooped = true) {
        SoundPtr sound;
        Channel channel;
        const SoundMode mode{.isLooped = isLooped, .longestKept = longestKept};
        EXPECT_EQ(LoadSound(kFileCallbacks, {path}, mode, sound), Result::Ok);
        EXPECT_EQ(table.Play(sound, {}, channel), Result::Ok);
        return channel;
    }
    RecordedSound RenderSound(int blocks, bool keepsUp = true) {
        RecordedSound recorded;
        std::array<int16_t, Mixer::kBlockFrames * Mixer::kChannels> block;
        for (; blocks > 0; --blocks) {
            if (keepsUp) table.FeedStreams();
            mixer.Render(block);
            recorded.samples.insert(recorded.samples.end(), block.begin(), block.end());
        }
        return recorded;
    }
    void ExpectInStep(const RecordedSound &recorded) {
        EXPECT_GT(recorded.Left(), 0.05);
        EXPECT_EQ(recorded.Right(), 0);
    }

    static Result Close(void *handle) {
        if (onClose) std::exchange(onClose, nullptr)();
        return kFileCallbacks.close(handle);
    }
    static inline std::function<void()> onClose; // called when the next stream is closed

    Mixer mixer;
    Room room;
    ChannelTable table{2, {kFileCallbacks.open, Close, kFileCallbacks.read, kFileCallbacks.seek}, mixer, room};
};

TEST_F(ChannelTableTest, StreamsRejoinInSyncAfterAnUnderrun) {
    Play("noise.wav", 0);
    Play("inverse.wav", INFINITY);
    table.EndFrame();
    for (const int stall : {75, 100, 300}) { // the stream's queue lasts for 64 blocks, and the loop for 84
        ExpectInStep(RenderSound(50));
        EXPECT_GT(RenderSound(stall, false).Right(), 0.1);
        RenderSound(1);
    }
    ExpectInStep(RenderSound(50));
}

TEST_F(ChannelTableTest, PausedSoundsKeepTheirPositionWhileTheFeederIsBusy) {
    const auto rise = [](double time, int) { return time * 24000 / 32768; }; // so a sample shows its position
    folder.Write("rise.wav", WavFile::Of(0.9, rise, 2).Bytes());
    for (const float longestKept : {INFINITY, 0.f}) {
        Channel channel = Play("rise.wav", longestKept);
        table.EndFrame();
        const int before = RenderSound(5).samples.back();
        channel.SetPaused(true);
        table.EndFrame();
        RenderSound(100, false);
        channel.SetPaused(false);
        table.EndFrame();
        // One more block plays while the sound fades out, and two after it continues.
        EXPECT_NEAR(RenderSound(2).samples.back() - before, 3 * Mixer::kBlockFrames / 2, 1);
        channel.Stop();
    }
}

TEST_F(ChannelTableTest, FreeingAFadedSoundBlocksNoOtherThread) {
    Channel channel = Play("noise.wav", 0);
    table.EndFrame();
    RenderSound(2);
    std::future<void> others;
    auto state = std::future_status::deferred;
    onClose = [&] {
        others = std::async(std::launch::async, [&] { RenderSound(1, false), table.CountPlaying(); });
        state = others.wait_for(std::chrono::seconds(20));
    };
    channel.Stop();
    RenderSound(2);
    EXPECT_EQ(state, std::future_status::ready);
}

TEST_F(ChannelTableTest, PitchChangesAtTheEndOfTheFrame) {
    using namespace std::chrono;
    Channel noise, inverse;
    RecordedSound between;
    // Repeats if it takes too long, because the table then ends the frame by itself.
    for (steady_clock::time_point start; steady_clock::now() - start > 90ms;) {
        noise = Play("noise.wav", INFINITY);
        inverse = Play("inverse.wav", INFINITY);
        table.EndFrame();
        RenderSound(1);
        start = steady_clock::now();
        noise.SetPitch(0.5);
        between = RenderSound(2);
    }
    ExpectInStep(between);
    inverse.SetPitch(0.5);
    table.EndFrame();
    ExpectInStep(RenderSound(5));
}

TEST_F(ChannelTableTest, HighPitchKeepsShortLoopsIntact) {
    const auto level = [](double, int) { return 0.25; };
    folder.Write("level.wav", WavFile::Of(0.005, level, 2).Bytes());
    Play("level.wav", INFINITY).SetPitch(8);
    table.EndFrame();
    RenderSound(2);
    const auto [least, most] = std::ranges::minmax(RenderSound(20).samples);
    EXPECT_GT(least, 1000);
    EXPECT_EQ(least, most);
}

TEST_F(ChannelTableTest, PlaysSoundsWithoutEndFrame) {
    const auto start = std::chrono::steady_clock::now();
    double level = 0;
    while (level == 0 && std::chrono::steady_clock::now() - start < std::chrono::seconds(5)) {
        Play("noise.wav", INFINITY);
        level = RenderSound(1).Left();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_GT(level, 0);
}

TEST_F(ChannelTableTest, PlaysShortSoundsBeforeTheNextFrameEnds) {
    Play("noise.wav", INFINITY, false);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_GT(RenderSound(1).Left(), 0);
}

} // namespace
} // namespace kivo::audio
