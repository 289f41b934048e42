#include "engine/audio/Gain.h"
#include "engine/framework/Path.h"
#include "engine/voice/Voice.h"
#include "engine/voice/VoiceFile.h"
#include "tests/support/HttpServer.h"
#include "tests/support/audio/AmrFile.h"
#include "tests/support/audio/AudioFixture.h"

#include <pthread.h>

namespace kivo::voice {
namespace {

using tests::RecordedSound;
using tests::WavFile;

std::string Message(double frequency, double seconds) {
    return tests::Encode("amr", WavFile::Tone(frequency, seconds, 0.2, 8000));
}
std::string Frame(int type, size_t payload) { return char(type << 3 | 4) + std::string(payload, '\0'); }

TEST(DecodeVoice, RestoresTheTone) {
    for (auto [format, rate] : {std::pair("amr", 8000), {"amr-wb", 16000}}) {
        const VoiceSamples voice = DecodeVoice(tests::Encode(format, WavFile::Tone(400, 0.64, 0.2, rate)), 2);
        const RecordedSound recorded{voice.samples, 1, voice.rate};
        EXPECT_DOUBLE_EQ(recorded.Seconds(), 0.64);
        EXPECT_NEAR(recorded.Part(rate / 5, rate / 2).Frequency(), 400, 2);
        EXPECT_NEAR(recorded.Part(rate / 5, rate / 2).Peak(), 0.4, 0.08);
    }
}

TEST(DecodeVoice, LimitsTheVolumeWithoutClipping) {
    auto decode = [](const std::string &file, float volume) {
        return RecordedSound{DecodeVoice(file, volume).samples, 1}.Part(8000, 12000);
    };
    const RecordedSound loud = decode(Message(400, 2), 10);
    EXPECT_GT(loud.Peak(), 0.9);
    EXPECT_LT(std::ranges::count_if(loud.samples, [](int sample) { return std::abs(sample) == 32767; }), 100);

    WavFile soft = WavFile::Tone(400, 4, 0.05, 8000);
    std::fill_n(soft.samples.begin() + 800, 40, int16_t(30000)); // a click of the microphone's switch
    const std::string clicked = tests::Encode("amr", soft);
    EXPECT_NEAR(decode(clicked, 10).Peak() / decode(clicked, 1).Peak(), 10, 0.01);
}

TEST(DecodeVoice, StopsAtIncompleteFrames) {
    const std::string frame = Frame(7, 31), wide = Frame(8, 60);
    std::string endless = "#!AMR\n";
    for (int i = 0; i < 30010; ++i) endless += Frame(0, 12);
    const std::pair<std::string, size_t> cases[] = {
        {"#!AMR\n" + frame + frame, 320},
        {"#!AMR\n" + frame + Frame(15, 0) + frame, 160},
        {"#!AMR\n" + frame + Frame(7, 30), 160},
        {"#!AMR\n" + Frame(8, 5) + Frame(9, 6) + Frame(11, 5), 480},
        {"#!AMR\n" + Frame(8, 2), 0},
        {"#!AMR-WB\n" + wide + Frame(9, 5) + Frame(10, 60) + wide, 640},
        {WavFile::Tone(400, 0.1).Bytes(), 0},
        {endless, 600 * 8000},
    };
    for (const auto &[file, count] : cases) EXPECT_EQ(DecodeVoice(file, 1).samples.size(), count) << file.size();
}

TEST(ApplyGain, RoundsTowardZeroAndClamps) {
    using Samples = std::vector<int16_t>;
    const std::pair<float, Samples> cases[] = {{1.00005f, {5000, -32768, -3}},
                                               {10, {32767, -32767, -30}},
                                               {0.5f, {2500, -16384, -1}},
                                               {INFINITY, {32767, -32767, -32767}},
                                               {NAN, {0, 0, 0}}};
    for (const auto &[gain, expected] : cases) {
        Samples samples{5000, -32768, -3};
        audio::ApplyGain(samples, gain);
        EXPECT_EQ(samples, expected) << gain;
    }
}

class PlaybackTest : public testing::Test, public tests::OfflineAudio {
protected:
    PlaybackTest() {
        states.clear();
        voice.SetAudio(&audio);
        voice.playStateCallback = [](int state, int id) { states[id] += char('0' + state); };
        folder.Write("short.amr", Message(400, 0.2));
    }
    // Waits for the state `last`, and returns all states of the voice. Nothing is mixed in the meantime.
    std::string WaitFor(int id, char last) {
        tests::Eventually([&] {
            voice.Update();
            return states[id].ends_with(last) || states[id].ends_with('3');
        });
        return states[id];
    }

    static inline std::map<int, std::string> states;
    Voice voice;
};

TEST_F(PlaybackTest, LoadsFromFilesAndUrls) {
    const std::string bytes = folder.Read("short.amr"), root = folder.Path().string();
    const tests::HttpServer server(404, bytes), large(200, std::string(kMaxVoiceFileSize + 1, 'x'));
    for (const std::string &path :
         {std::string("short.amr"), root + "/short.amr", root + "\\Short.AMR",
          framework::ToEnginePath(root + "/short.amr"), "file://" + root + "/short.amr", server.Url()})
        EXPECT_EQ(FetchVoice(path), bytes) << path;

    folder.Write("large.amr", std::string(kMaxVoiceFileSize + 1, 'x'));
    for (const std::string &path : {std::string("large.amr"), root + "/large.amr", large.Url(), root, root + "/none",
                                    std::string("/dev/zero"), "HTTP" + server.Url().substr(4), std::string()})
        EXPECT_EQ(FetchVoice(path).size(), 0u) << path;
}

TEST_F(PlaybackTest, PlaysSeveralMessagesToTheirEnd) {
    folder.Write("long.amr", Message(700, 20));
    EXPECT_EQ(voice.PlayVoice("short.amr", 2), 1);
    EXPECT_EQ(voice.PlayVoice("long.amr", 0.25f), 2);
    EXPECT_TRUE(states.empty());
    ASSERT_EQ(WaitFor(1, '1') + WaitFor(2, '1'), "0101");
    RenderSound(0.1);
    const RecordedSound both = RenderSound(0.1), rest = RenderSound(0.3).Part(4800, 14400);
    EXPECT_NEAR(both.Frequency(), 400, 10);
    EXPECT_NEAR(both.Peak(), 0.45, 0.1);
    EXPECT_NEAR(rest.Frequency(), 700, 5);
    EXPECT_NEAR(rest.Peak(), 0.05, 0.015);
    EXPECT_EQ(WaitFor(1, '3'), "013");

    for (int id : {2, 2, 1, 99}) voice.StopVoice(id);
    EXPECT_EQ(WaitFor(2, '3'), "0123");
    RenderSound(0.05); // it fades for a moment
    EXPECT_EQ(RenderSound(0.1).Peak(), 0);

    voice.StopVoice(voice.PlayVoice("long.amr", 1));
    EXPECT_EQ(WaitFor(3, '3'), "0123");
    EXPECT_EQ(audio.GetFModSystem()->GetMemorySize(), 0u);
}

TEST_F(PlaybackTest, ReportsStartAndEndOfUnplayableMessages) {
    folder.Write("nine.amr", "#!AMR\nabc");
    EXPECT_EQ(WaitFor(voice.PlayVoice("nine.amr", 1), '3'), "03");
    EXPECT_FALSE(log.Has("[ERROR]"));
    EXPECT_EQ(WaitFor(voice.PlayVoice("none.amr", 1), '3'), "03");
    EXPECT_TRUE(log.Has("[ERROR] Failed to open voice file none.amr"));
    folder.Write("said.wav", "RIFF");
    EXPECT_EQ(WaitFor(voice.PlayVoice("said.wav", 1), '3'), "03");
    EXPECT_TRUE(log.Has("[ERROR] Voice file said.wav is neither AMR nor AMR-WB"));

    pthread_attr_t usual, impossible;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&impossible);
    pthread_attr_setstacksize(&impossible, size_t(1) << 60);
    pthread_setattr_default_np(&impossible);
    const int threadless = voice.PlayVoice("short.amr", 1);
    pthread_setattr_default_np(&usual);
    EXPECT_EQ(WaitFor(threadless, '3'), "03");

    audio.Release();
    EXPECT_EQ(WaitFor(voice.PlayVoice("short.amr", 1), '3'), "03");
}

TEST_F(PlaybackTest, PrereleaseWaitsForNoServerOrMessage) {
    const tests::HttpServer stalled(0);
    voice.PlayVoice(stalled.Url().c_str(), 1);
    // Plays forever, because the test does not render the mixer.
    ASSERT_EQ(WaitFor(voice.PlayVoice("short.amr", 1), '1'), "01");
    ASSERT_TRUE(tests::Eventually([&] { return !stalled.Request().empty(); }));
    voice.Prerelease();
    EXPECT_EQ(audio.GetFModSystem()->GetMemorySize(), 0u);
    EXPECT_EQ(WaitFor(voice.PlayVoice("short.amr", 1), '3'), "03");
    EXPECT_FALSE(log.Has("[ERROR]")); // there would be an error after the transfer's time limit
}

} // namespace
} // namespace kivo::voice
