// The audio service with its device and its threads.

#include "platform/sound/Output.h"
#include "engine/audio/ISound.h"
#include "engine/common/memory/Held.h"
#include "tests/support/audio/AudioFixture.h"

#include <SDL.h>
#include <sys/stat.h>

#include <fstream>
#include <random>
#include <thread>

namespace kivo::audio {
namespace {

using tests::RecordedSound;
using tests::SoundDriver;
using tests::WavFile;

class OutputTest : public testing::Test, public tests::AudioEnvironment {
protected:
    void PlayToItsEnd(const char *path, uint32_t flags) { PlayToItsEnd(path, flags, audio); }
    static void PlayToItsEnd(const char *path, uint32_t flags, Audio &service) {
        ISound *sound = service.CreateSound(path, flags, GroupType::Scene);
        EXPECT_TRUE(sound->PlaySound());
        service.Update();
        EXPECT_TRUE(tests::Eventually([&] { return !sound->IsPlaying(); }));
        sound->Release();
    }
    void ExpectNeutralAnswers() {
        folder.Write("a.wav", WavFile::Tone(500, 0.1).Bytes());
        folder.Write("a.fev", "<EventProject Name='a'/>");
        char buffer[9];
        const char *name = nullptr;
        float value = 7;
        math3d::Vector3 vector{7, 7, 7};
        EXPECT_FALSE(audio.IsInitialized() || audio.GetFModSystem());
        EXPECT_FALSE(audio.CreateSound("a.wav", 0, {}) || audio.InitFromRaw("abcd", {4, 8000, 1}, {}) ||
                     audio.CreateFModSound("a.wav", 0) || audio.CreateSoundFromFModSound(nullptr, {}));
        EXPECT_FALSE(audio.LoadEvents("a.fev") || audio.UnloadEvents("a.fev") || audio.IsEventExist("a/b") ||
                     audio.GetEventCount() || audio.GetEventName(0, buffer, 9) || audio.CreateEvent("a/b") ||
                     audio.PlayEvent("a/b", 1, {}) || audio.PrintPlayingEvents(0));
        EXPECT_FALSE(audio.StopGroup("Master") || audio.SetGroupVolume("Master", 1) ||
                     audio.GetGroupVolume("Master", value) || audio.SetGroupVolumeByType(1, {}) ||
                     audio.GetGroupVolumeByType(value, {}));
        EXPECT_FALSE(audio.GetCue("c") || audio.PlayCue("c") || audio.GetMusicVolume() || audio.GetMusicParameter("p"));
        EXPECT_FALSE(audio.GetReverbCount() || audio.GetReverbName(0, name) || audio.CreateReverb("r") ||
                     audio.SetGlobalReverb(nullptr) || audio.SetGlobalReverbByIndex(0));
        EXPECT_FALSE(audio.MixerSuspend() || audio.MixerResume());
        audio.Update();
        audio.FreeAllEventData();
        audio.StopCue("c");
        audio.StopAllCues();
        audio.EnumerateCues(nullptr);
        audio.SetMusicVolume(1);
        audio.SetCueParameter("p", 1);
        audio.Set3DAttribute({}, {}, {0, 0, 1}, {0, 1, 0});
        audio.Get3DAttribute(&vector, &vector, &vector, &vector);
        audio.Set3DSetting(1, 1, 1);
        audio.Get3DSetting(&value, &value, &value);
        audio.SetAppActive(false);
        audio.SetMute(false);
        audio.SetPause(true);
        audio.Prerelease();
        EXPECT_TRUE(value == 7 && vector.x == 7);
        audio.PrintMemoryStatus();
        EXPECT_TRUE(log.Has("[ERROR] FMOD is not initialized, unable to print fmod memory status!"));
    }

    Audio audio;
};

TEST_F(OutputTest, AllCallsAreSafeBeforeInit) { ExpectNeutralAnswers(); }

TEST_F(OutputTest, FailedInitChangesNothing) {
    {
        const SoundDriver driver("no such driver");
        EXPECT_FALSE(audio.Init(16));
        EXPECT_TRUE(log.Has("[WARNING] Audio::Init: [FMOD] (59)") && log.Has("[ERROR] Audio::Init - failed!"));
    }
    const SoundDriver driver("dummy");
    EXPECT_FALSE(audio.Init(0));
    common::g_interfaces.utils = nullptr;
    EXPECT_FALSE(audio.Init(16));
    ExpectNeutralAnswers();
}

TEST_F(OutputTest, SoundsKeepTheirLengthWithoutASoundCard) {
    folder.Write("rest.wav", WavFile::Tone(500, 0.1, 0).Bytes());
    folder.Write("second.wav", WavFile::Tone(500, 1, 0).Bytes());
    for (const char *name : {static_cast<const char *>(nullptr), "dummy"}) {
        const SoundDriver driver(name);
        Audio service;
        testing::internal::CaptureStderr();
        const bool hasStarted = service.Init(16);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        ASSERT_TRUE(hasStarted);
        EXPECT_TRUE(SDL_GetCurrentAudioDriver() || !service.GetFModSystem()->HasRecordDriver());
        PlayToItsEnd("rest.wav", kSound2D, service); // by now the device is open, or could not be opened
        const auto start = std::chrono::steady_clock::now();
        PlayToItsEnd("second.wav", kSound2D, service);
        // The last block is mixed ahead.
        EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(980));
    }
    EXPECT_FALSE(log.Has("[WARNING]"));
}

TEST_F(OutputTest, DoesNotCatchUpAfterAStallWithoutASoundCard) {
    const SoundDriver driver("dummy");
    std::atomic<int> blocks = 0;
    std::chrono::steady_clock::time_point goesOn;
    platform::sound::Output output([&](std::span<int16_t>) {
        if (++blocks > 1) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(600));
        goesOn = std::chrono::steady_clock::now();
    });
    output.Open();
    output.Start();
    EXPECT_TRUE(tests::Eventually([&] { return blocks > 40; }));
    EXPECT_GE(std::chrono::steady_clock::now() - goesOn, std::chrono::milliseconds(400));
}

TEST_F(OutputTest, SoundsThatStartInOneFrameAreInSync) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    // In the right channel, two files cancel each other out while they are in sync. The left channel shows that they
    // play. The other channels add up to zero, but take time to decode.
    std::minstd_rand random;
    for (const char *name : {"noise.wav", "inverse.wav"}) {
        random.seed(1);
        const double sign = name[0] == 'n' ? 1 : -1;
        double last = 0;
        const auto wave = [&](double, int channel) {
            if (channel == 0) return 0.03;
            last = channel % 2 && channel > 1 ? -last : double(random() % 5000) / 32768;
            return channel == 1 ? sign * last : last;
        };
        folder.Write(name, WavFile::Of(1, wave, 8, 44100).Bytes());
    }
    ASSERT_EQ(std::system("ffmpeg -v error -i noise.wav noise.flac -i inverse.wav -map 1 inverse.flac"), 0);
    for (uint32_t flags : {uint32_t(kSoundStream), uint32_t(kSoundLooped)}) {
        std::vector<common::Held<ISound>> layers;
        for (int i = 0; i < 12; ++i)
            layers.emplace_back(audio.CreateSound(i % 2 ? "inverse.flac" : "noise.flac", flags, GroupType::Scene));
        for (int round = 0; round < 30; ++round) {
            // Streams start again. Sounds in memory are paused and continued.
            for (const auto &layer : layers)
                if (flags == kSoundStream || round == 0) layer->PlaySound();
            for (const auto &layer : layers) layer->SetPaused(false);
            audio.Update();
            std::this_thread::sleep_for(std::chrono::milliseconds(40));
            for (const auto &layer : layers) layer->SetPaused(true);
            audio.Update();
        }
    }
    audio.Release();
    const RecordedSound recorded = RecordedSound::FromBytes(folder.Read("heard.raw"));
    EXPECT_GT(recorded.Left(), 0.3);
    EXPECT_EQ(recorded.Right(), 0);
}

TEST_F(OutputTest, FadesOutOnRelease) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    folder.Write("level.wav", WavFile::Of(1, [](double, int) { return 0.5; }).Bytes());
    const common::Held<ISound> sound(audio.CreateSound("level.wav", kSoundLooped, GroupType::Scene));
    sound->PlaySound();
    audio.Update();
    EXPECT_TRUE(tests::Eventually([&] { return RecordedSound::FromBytes(folder.Read("heard.raw")).Peak() > 0.4; }));
    audio.Release();
    const std::vector<int16_t> recorded = RecordedSound::FromBytes(folder.Read("heard.raw")).Trimmed().samples;
    EXPECT_LT(recorded.back(), 0.01 * 32768);
}

TEST_F(OutputTest, StreamsReachTheDeviceUnchanged) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    int count = 0;
    WavFile file = WavFile::Of(
        1.5, [&](double, int) { return (1 + count++ % 30001) / 32768.0; }, 2);
    file.samples.resize(file.samples.size() + 2); // silence at the end
    folder.Write("ramps.wav", file.Bytes());
    PlayToItsEnd("ramps.wav", kSoundStream);
    audio.Release();
    // On a busy machine, the device may be faster than the stream. The stream is then silent for a while, but stays in
    // sync.
    const RecordedSound recorded = RecordedSound::FromBytes(folder.Read("heard.raw")).Trimmed();
    ASSERT_LE(recorded.samples.size(), file.samples.size());
    EXPECT_GT(recorded.Seconds(), 0.7);
    for (size_t i = 0; i < recorded.samples.size(); ++i)
        ASSERT_TRUE(recorded.samples[i] == 0 || recorded.samples[i] == file.samples[i]) << "sample " << i;
}

TEST_F(OutputTest, SlowDevicesBlockNoCalls) {
    const SoundDriver driver("disk");
    ASSERT_EQ(mkfifo("heard.raw", 0600), 0); // opening it blocks until the test reads from it
    ASSERT_TRUE(audio.Init(16));
    // The left sample is a frame's column, and the right sample its row, so each frame can be identified.
    constexpr int kRow = 30000;
    WavFile numbers{48000, 2, {}};
    for (int frame = 0; frame < 20 * 48000; ++frame)
        numbers.samples.insert(numbers.samples.end(), {int16_t(1 + frame % kRow), int16_t(1 + frame / kRow)});
    folder.Write("numbers.wav", numbers.Bytes());
    folder.Write("short.wav", WavFile::Tone(500, 0.3).Bytes());
    const common::Held<ISound> longer(audio.CreateSound("numbers.wav", kSoundStream, GroupType::Scene));
    EXPECT_TRUE(longer->PlaySound() && longer->IsPlaying());
    PlayToItsEnd("short.wav", kSound2D);
    EXPECT_TRUE(longer->IsPlaying());

    std::ifstream device("heard.raw", std::ios::binary);
    std::string bytes(2 * 48000 * 4, '\0');
    device.read(bytes.data(), std::streamsize(bytes.size()));
    const std::jthread rest([&] { device.ignore(std::numeric_limits<std::streamsize>::max()); });
    audio.Release();
    std::vector<int16_t> recorded = RecordedSound::FromBytes(bytes).samples;
    std::erase(recorded, 0);
    ASSERT_GT(recorded.size(), 1u);
    const size_t first = size_t(recorded[0] - 1 + kRow * (recorded[1] - 1));
    EXPECT_GE(first, 48000 * 0.3) << "it has not gone on unheard";
    ASSERT_LE(2 * first + recorded.size(), numbers.samples.size());
    EXPECT_TRUE(std::ranges::equal(recorded, std::span(numbers.samples).subspan(2 * first, recorded.size())));
}

TEST_F(OutputTest, ContinuesWhenTheDeviceChanges) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    folder.Write("rest.wav", WavFile::Tone(500, 0.1, 0).Bytes());
    PlayToItsEnd("rest.wav", kSound2D);
    std::filesystem::remove("heard.raw"); // the old device keeps writing to the deleted file
    SDL_Event change{.type = SDL_AUDIODEVICEREMOVED};
    SDL_PushEvent(&change);
    audio.Update();
    folder.Write("tone.wav", WavFile::Tone(500, 0.1).Bytes());
    PlayToItsEnd("tone.wav", kSound2D);
    audio.Release();
    EXPECT_NEAR(RecordedSound::FromBytes(folder.Read("heard.raw")).Frequency(), 500, 1);
}

} // namespace
} // namespace kivo::audio
