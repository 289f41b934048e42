#include "engine/audio/IVoiceRecorder.h"
#include "engine/common/memory/Held.h"
#include "engine/common/module/IModule.h"
#include "engine/voice/Module.h"
#include "engine/voice/Voice.h"
#include "platform/sound/RecordBuffer.h"
#include "tests/support/audio/AmrFile.h"
#include "tests/support/audio/AudioFixture.h"

namespace kivo::voice {
namespace {

using tests::RecordedSound;
using tests::WavFile;

TEST(AudioEncoder, WritesAllFormats) {
    const WavFile twoBlocks = WavFile::Tone(500, 2048 / 16000.0, 0.5, 16000);
    EXPECT_TRUE(tests::Encode("wav", twoBlocks) == twoBlocks.Bytes());
    EXPECT_EQ(tests::Encode("AMR", {}), WavFile().Bytes());
    const std::string wide = tests::Encode("amr-wb", WavFile::Tone(500, 5 * 1024 / 16000.0, 0.5, 16000));
    EXPECT_TRUE(wide.starts_with("#!AMR-WB\n\x44"));
    EXPECT_EQ(wide.size(), 9u + 16 * 61); // no sample is lost between blocks

    for (auto [rate, mode] : {std::pair(4749, 7), {4750, 0}, {7949, 4}, {8000, 5}, {12199, 6}, {16000, 7}}) {
        const std::string narrow = tests::Encode("amr", {rate, 1, std::vector<int16_t>(160)});
        EXPECT_EQ(narrow.substr(0, 7), "#!AMR\n" + std::string(1, char(mode << 3 | 4))) << rate;
    }
    for (const char *format : {"wav", "amr", "amr-wb"}) {
        const auto encoder = audio::AudioEncoder::Create(format);
        EXPECT_STREQ(encoder->GetName(), format);
        EXPECT_TRUE(encoder->Init() && !encoder->Init());
        encoder->Uninit();
        EXPECT_TRUE(encoder->Init());
    }
    EXPECT_EQ(audio::AudioEncoder::Create("wav")->GetFrameDuration(), 10);
}

TEST(RecordBuffer, ReadsAcrossTheEndOfTheBuffer) {
    platform::sound::RecordBuffer buffer({8000, 2}, 3);
    uint32_t position = 0;
    std::vector<int16_t> read;
    for (int16_t first = 0; first < 16; first += 4) {
        const std::vector<int16_t> written{first, int16_t(first + 1), int16_t(first + 2), int16_t(first + 3)};
        buffer.Write(written);
        buffer.Read(position, read);
        EXPECT_EQ(read, written);
        buffer.Read(position, read);
        EXPECT_TRUE(read.empty());
    }
}

class RecordingTest : public testing::Test, public tests::AudioEnvironment {
protected:
    RecordingTest() {
        audio.Init(16);
        voice.SetAudio(&audio);
    }

    // Writes a tone to the left channel for `seconds`, and a higher one to the right channel.
    void Speak(double seconds, int rate, double level = 0.25) {
        auto wave = [&](double time, int side) {
            return level * std::sin(2 * std::numbers::pi * (side ? 900 : 400) * time);
        };
        folder.Write("spoken.raw", WavFile::Of(seconds, wave, 2, rate).Data());
    }
    static bool WaitForSize(IVoice &service, const char *name, size_t size) {
        return tests::Eventually([&] {
            service.Update();
            return std::filesystem::file_size(name) >= size;
        });
    }
    // Decodes the file with another program.
    RecordedSound Decode(const std::string &name, int rate) {
        EXPECT_EQ(std::system(("ffmpeg -v error -y -i " + name + " -f s16le decoded.raw").c_str()), 0);
        return RecordedSound::FromBytes(folder.Read("decoded.raw"), 1, rate);
    }

    const tests::SoundDriver driver{"disk"};
    audio::Audio audio;
    Voice voice;
};

TEST_F(RecordingTest, KeepsPitchAndLengthInEveryFormat) {
    struct Case {
        const char *format;
        int rate;
        size_t bytesASecond;
    };
    for (auto [format, rate, bytesASecond] :
         {Case{"wav", 44100, 88200}, {"amr", 8000, 50 * 21}, {"amr-wb", 16000, 50 * 61}}) {
        SCOPED_TRACE(format);
        Speak(0.5, rate);
        ASSERT_TRUE(voice.StartRecording("said", format, 2, rate, 1));
        EXPECT_FALSE(voice.StartRecording("said", format, 2, rate, 1));
        ASSERT_TRUE(WaitForSize(voice, "said", bytesASecond * 7 / 10));
        voice.StopRecording();
        EXPECT_FALSE(voice.IsRecording() || audio.GetFModSystem()->IsRecording());

        const RecordedSound recorded = Decode("said", rate);
        ASSERT_GT(recorded.Seconds(), 0.65);
        EXPECT_NEAR(recorded.Part(rate / 10, rate * 4 / 10).Frequency(), 400, 2);
        EXPECT_NEAR(recorded.Part(rate * 45 / 100, rate / 2).Peak(), 0.25, 0.08);
        EXPECT_LT(recorded.Part(rate * 55 / 100, recorded.Frames()).Peak(), 0.03);
    }
    EXPECT_FALSE(log.Has("[WARNING]"));
}

TEST_F(RecordingTest, FinishesTheFileWhenTheClientEnds) {
    game::InterfaceMgr directory;
    directory.Register("IAudio_1.16", static_cast<audio::IAudio *>(&audio));
    ASSERT_TRUE(GetModule()->Init(directory) && GetModule()->Start(directory));
    IVoice &service = *directory.Get<IVoice>("IVoice_1_0");
    WavFile spoken{8000, 1, {100, -101, 20000, -20000}}, expected{8000, 1, {250, -252, 32767, -32767}};
    folder.Write("spoken.raw", spoken.Data());
    ASSERT_TRUE(service.StartRecording("said.wav", "wav", 1, 8000, 2.5f));
    ASSERT_TRUE(WaitForSize(service, "said.wav", 1000));
    GetModule()->Prerelease();

    const std::string file = folder.Read("said.wav");
    expected.samples.resize((file.size() - 44) / 2);
    EXPECT_TRUE(file == expected.Bytes());
    EXPECT_FALSE(service.StartRecording("late.wav", "wav", 1, 8000, 1));
}

TEST_F(RecordingTest, LogsWhyRecordingFails) {
    auto expectRefusal = [&](int channels, int rate, const char *warning) {
        log.Clear();
        folder.Write("said", "older");
        EXPECT_FALSE(voice.StartRecording("said", "wav", channels, rate, 1) || voice.IsRecording());
        EXPECT_TRUE(log.Has(std::string("[WARNING] ") + warning)) << warning;
        return folder.Read("said").size();
    };
    EXPECT_EQ(expectRefusal(3, 8000, "Only 1 or 2 channel is supported for voice recording."), 0u);
    for (int rate : {999, 192001, -1}) expectRefusal(2, rate, "Voice is recorded at sample rates");
    EXPECT_EQ(expectRefusal(2, 8000, "Failed to start voice record"), 44u); // the driver has no file to read
    EXPECT_FALSE(voice.StartRecording("no/folder", "wav", 2, 8000, 1));
    EXPECT_TRUE(log.Has("[ERROR] Failed to make the voice recording no/folder"));

    Speak(0.1, 8000);
    common::Held<audio::IVoiceRecorder> other(audio.CreateVoiceRecorder());
    EXPECT_TRUE(other->Init(1, 8000, "") && !other->Init(1, 8000, "") && other->Start() && !other->Start());
    expectRefusal(2, 8000, "Voice has already been recording!");
    other.reset();

    audio.Release();
    expectRefusal(2, 8000, "FMod System not found for recording voice.");
    audio::Audio deaf(false);
    deaf.Init(16);
    voice.SetAudio(&deaf);
    expectRefusal(2, 8000, "Cannot find any record driver on this deface!");
}

TEST_F(RecordingTest, CanRecordAgainFromTheStart) {
    const common::Held<audio::IVoiceRecorder> recorder(audio.CreateVoiceRecorder());
    const std::string spoken = WavFile::Tone(400, 1, 0.5, 48000).Data();
    folder.Write("spoken.raw", spoken);
    for (int round = 0; round < 2; ++round) {
        std::string taken;
        ASSERT_TRUE(recorder->Init(1, 48000, "wav"));
        recorder->GetEncoder()->SetUserData(&taken);
        recorder->GetEncoder()->SetCallback(
            [](const void *data, int32_t size, int32_t, void *out, audio::IAudioEncoder *) {
                return int(static_cast<std::string *>(out)->append(static_cast<const char *>(data), size).size());
            });
        recorder->Start();
        ASSERT_TRUE(tests::Eventually([&] {
            recorder->Update();
            return taken.size() >= 4096;
        }));
        recorder->Stop();
        EXPECT_TRUE(taken.starts_with(spoken.substr(0, 4096)));
    }
}

TEST_F(RecordingTest, LogsAFullDiskOnce) {
    Speak(0.1, 48000);
    ASSERT_TRUE(voice.StartRecording("/dev/full", "wav", 2, 48000, 1));
    for (int frame = 0; frame < 30; ++frame, std::this_thread::sleep_for(std::chrono::milliseconds(5))) voice.Update();
    voice.StopRecording();
    auto isFailure = [](const auto &line) {
        return line.text.starts_with("[ERROR] Failed to write the voice recording");
    };
    EXPECT_EQ(std::ranges::count_if(log.Lines(), isFailure), 1);
}

} // namespace
} // namespace kivo::voice
