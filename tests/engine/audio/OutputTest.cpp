// The service with its device and its threads.

#include "engine/audio/ISound.h"
#include "tests/support/audio/AudioFixture.h"

#include <SDL.h>

namespace kivo::audio {
namespace {

using tests::Heard;
using tests::SoundDriver;
using tests::WavFile;

class OutputTest : public testing::Test, public tests::AudioGround {
protected:
    void PlayToItsEnd(const char *path, uint32_t flags) {
        ISound *sound = audio.CreateSound(path, flags, GroupType::Scene);
        EXPECT_TRUE(sound->PlaySound());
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

TEST_F(OutputTest, EverythingAnswersBeforeInit) { ExpectNeutralAnswers(); }

TEST_F(OutputTest, AFailedStartLeavesItAsItWas) {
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

TEST_F(OutputTest, WithoutASoundCardSoundsTakeTheirTimeQuietly) {
    const SoundDriver driver(nullptr);
    testing::internal::CaptureStderr();
    const bool hasStarted = audio.Init(16);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    ASSERT_TRUE(hasStarted);
    const bool isStandIn = SDL_GetCurrentAudioDriver() == std::string_view("dummy");
    EXPECT_FALSE(isStandIn && audio.GetFModSystem()->HasRecordDriver());
    folder.Write("rest.wav", WavFile::Tone(500, 0.1, 0).Bytes());
    PlayToItsEnd("rest.wav", kSound2D);
    EXPECT_FALSE(log.Has("[WARNING]"));
}

TEST_F(OutputTest, TheDeviceGetsAStreamSampleForSample) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    int count = 0;
    const WavFile file = WavFile::Of(
        1.5, [&](double, int) { return (1 + count++ % 30001) / 32768.0; }, 2);
    folder.Write("ramps.wav", file.Bytes());
    PlayToItsEnd("ramps.wav", kSoundStream);
    audio.Release();
    // On a busy machine the device may run ahead of the stream. That is a pause then, and nothing is lost.
    std::vector<int16_t> heard = Heard::FromBytes(folder.Read("heard.raw")).samples;
    std::erase(heard, 0);
    EXPECT_TRUE(heard == file.samples);
}

TEST_F(OutputTest, OutputGoesOnWhenTheDevicesChange) {
    const SoundDriver driver("disk");
    ASSERT_TRUE(audio.Init(16));
    folder.Write("rest.wav", WavFile::Tone(500, 0.1, 0).Bytes());
    PlayToItsEnd("rest.wav", kSound2D);
    std::filesystem::remove("heard.raw"); // the old device writes into the void
    SDL_Event change{.type = SDL_AUDIODEVICEREMOVED};
    SDL_PushEvent(&change);
    audio.Update();
    folder.Write("tone.wav", WavFile::Tone(500, 0.1).Bytes());
    PlayToItsEnd("tone.wav", kSound2D);
    audio.Release();
    EXPECT_NEAR(Heard::FromBytes(folder.Read("heard.raw")).Frequency(), 500, 1);
}

} // namespace
} // namespace kivo::audio
