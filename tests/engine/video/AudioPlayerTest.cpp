#include "engine/video/IAudioPlayer.h"
#include "platform/sound/Mixer.h"
#include "platform/sound/PcmStream.h"
#include "tests/engine/video/VideoFolder.h"

#include <future>

namespace kivo::media {
namespace {

using namespace std::chrono_literals;
using platform::sound::Mixer;
using platform::sound::PcmStream;
using tests::Eventually;

constexpr double kBufferSeconds = 4096 / 192000.0;

class AudioPlayerTest : public tests::VideoFolder, public IAudioPlayerCallback {
protected:
    AudioPlayerTest() { output->SetCallback(this); }
    ~AudioPlayerTest() override {
        output->Close();
        TakePlayed(2048); // the sound fades out; otherwise the next test would hear the end of it
        PcmStream::SetMixer(nullptr);
    }
    void AppendPlayedTime(double seconds) override { buffersDone += int(std::lround(seconds / kBufferSeconds)); }

    // Writes 1000 to the left channel, and -2000 to the right one.
    bool Write(size_t bytes, std::stop_token stop = {}) {
        std::vector<int16_t> samples(bytes / 2, 1000);
        for (size_t i = 1; i < samples.size(); i += 2) samples[i] = -2000;
        return output->WriteAudio(std::as_bytes(std::span(samples)), stop);
    }
    std::vector<int16_t> TakePlayed(size_t bytes) {
        std::vector<int16_t> samples(bytes / 2);
        mixer.Render(samples);
        return samples;
    }
    // No device plays the sound. It waits until the test calls Hear.
    void OpenInMixer() {
        PcmStream::SetMixer([] { return true; });
        ASSERT_TRUE(mixer.Open() && mixer.Start(1) && output->Open(2, 48000, 2));
    }

    Mixer mixer;
    std::unique_ptr<IAudioPlayer> output = CreateAudioPlayer();
    std::atomic<int> buffersDone = 0;
};

TEST_F(AudioPlayerTest, PlaysFullBuffersWithTheVolume) {
    output->SetVolume(0.5);
    OpenInMixer();
    EXPECT_EQ(output->GetVolume(), 32767 / 65535.0);
    ASSERT_TRUE(Write(10000));
    const auto played = TakePlayed(12000);
    EXPECT_EQ(std::ranges::count(played, 500), 2048);
    EXPECT_EQ(std::ranges::count(played, -1000), 2048);
    EXPECT_EQ(played[0], 500);
    EXPECT_EQ(buffersDone, 2);

    std::jthread drainer([&](std::stop_token stop) { output->Drain(stop); });
    int64_t rest = 0;
    EXPECT_TRUE(Eventually([&] { return rest += std::ranges::count(TakePlayed(4096), 500), buffersDone == 3; }));
    EXPECT_EQ(rest, 1808 / 4);
}

TEST_F(AudioPlayerTest, WritingWaitsForSpaceOrForAStopRequest) {
    OpenInMixer();
    ASSERT_TRUE(Write(4 * 4096));
    std::stop_source stop;
    auto writer = std::async([&] { return Write(4096, stop.get_token()); });
    output->Pause();
    EXPECT_EQ(TakePlayed(4096)[0], 0);
    EXPECT_EQ(writer.wait_for(30ms), std::future_status::timeout);
    output->Resume();
    EXPECT_EQ(TakePlayed(4096)[0], 1000);
    EXPECT_TRUE(writer.get());

    writer = std::async([&] { return Write(4096, stop.get_token()); }); // the device does not play anymore
    stop.request_stop();
    writer.get();
    output->Reset();
    EXPECT_EQ(buffersDone, 5);
    TakePlayed(2048); // the sound fades out
    EXPECT_EQ(TakePlayed(4096)[0], 0);
}

// The left channel is constantly 1000, so if it is cut off anywhere, there is a jump.
TEST_F(AudioPlayerTest, DoesNotClick) {
    OpenInMixer();
    ASSERT_TRUE(Write(4 * 4096));
    EXPECT_EQ(TakePlayed(2048)[0], 1000) << "the beginning is heard in full";
    int refilled = 0;
    struct Act {
        const char *name;
        std::function<void()> run;
        int level; // afterwards
    };
    int last = 1000;
    for (const auto &[name, run, level] : {Act{"pause", [&] { output->Pause(); }, 0},
                                           {"go on", [&] { output->Resume(); }, 1000},
                                           {"turn down", [&] { output->SetVolume(0); }, 0},
                                           {"turn up", [&] { output->SetVolume(1); }, 1000},
                                           {"seek", [&] { output->Reset(), output->FadeIn(); }, 1000},
                                           {"close", [&] { output->Close(); }, 0}}) {
        run();
        for (; refilled < buffersDone; ++refilled) Write(4096);
        const auto played = TakePlayed(2 * 2048);
        for (size_t i = 0; i < played.size(); i += 2) {
            ASSERT_NEAR(played[i], last, 5) << name << ", frame " << i / 2;
            last = played[i];
        }
        EXPECT_EQ(last, level) << name;
    }
}

TEST_F(AudioPlayerTest, OpensADeviceWithoutAMixer) {
    EXPECT_FALSE(Write(4));
    EXPECT_FALSE(output->Open(2, 44100, 2));
    EXPECT_TRUE(log.Has("Unable to open WAVE_MAPPER device."));
    ASSERT_TRUE(output->Open(2, 48000, 2));
    ASSERT_TRUE(Write(6 * 4096));
    EXPECT_TRUE(Eventually([&] { return buffersDone == 6; }));
}

} // namespace
} // namespace kivo::media
