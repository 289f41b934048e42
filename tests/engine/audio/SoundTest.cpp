#include "engine/audio/FModSound.h"
#include "engine/audio/FileRecords.h"
#include "engine/audio/ISound.h"
#include "engine/common/memory/Held.h"
#include "engine/game/IFileSystem.h"
#include "tests/support/audio/AudioFixture.h"

#include <gmock/gmock.h>

#include <malloc.h>

#include <random>

namespace kivo::audio {
namespace {

using math3d::Vector3;
using tests::RecordedSound;
using tests::WavFile;

class SoundTest : public testing::Test, public tests::OfflineAudio {
protected:
    SoundTest() : OfflineAudio(4) { folder.Write("tone.wav", WavFile::Tone(500, 1).Bytes()); }

    using Held = common::Held<ISound>;
    Held Make(const char *path, uint32_t flags = kSound2D, GroupType group = GroupType::Scene) {
        return Held(audio.CreateSound(path, flags, group));
    }
    Held Play(const char *path, uint32_t flags = kSound2D, const Vector3 &position = {}, const Vector3 &velocity = {}) {
        Held sound = Make(path, flags);
        sound->Set3DAttributes(position, velocity);
        EXPECT_TRUE(sound->PlaySound());
        return sound;
    }
    RecordedSound RenderSoundAt(const Vector3 &position, const Vector3 &velocity = {}) {
        const Held sound = Play("tone.wav", kSound3D | kSoundLooped, position, velocity);
        return RenderSettledSound();
    }
};

// Stereo noise. The channels differ, only the last frame is silent, and nothing repeats within a short time.
WavFile Noise(double seconds) {
    std::minstd_rand random;
    WavFile file = WavFile::Of(
        seconds, [&](double, int) { return double(1 + random() % 20000) / 32768; }, 2);
    std::fill_n(file.samples.rbegin(), 2, int16_t(0));
    return file;
}

TEST_F(SoundTest, PlaysExactSamplesAndLoopsWithoutAGap) {
    // A sound in memory, streams that end inside a block and at the end of one, and a file too short to be streamed.
    const std::pair<uint32_t, double> cases[] = {
        {0, 0.3}, {kSoundStream, 0.9}, {kSoundStream, 10 * 4096 / 48000.0}, {kSoundStream, 0.001}};
    for (auto [flags, seconds] : cases) {
        const WavFile file = Noise(seconds);
        const std::string name = std::to_string(seconds) + ".wav";
        folder.Write(name, file.Bytes());
        {
            const Held once = Play(name.c_str(), flags);
            EXPECT_EQ(once->GetLength(), uint32_t(seconds * 1000 + 1e-6));
            EXPECT_TRUE(once->IsPlaying());
            EXPECT_TRUE(RenderSound(1).Trimmed().samples == RecordedSound{file.samples}.Trimmed().samples) << seconds;
            EXPECT_FALSE(once->IsPlaying());
            EXPECT_EQ(audio.GetFModSystem()->GetChannelsPlaying(), 0);
        }
        const Held loop = Play(name.c_str(), flags | kSoundLooped);
        const RecordedSound recorded = RenderSound(3);
        for (size_t i = 0; i < recorded.samples.size(); ++i)
            ASSERT_EQ(recorded.samples[i], file.samples[i % file.samples.size()]) << seconds << " s, sample " << i;
        loop->Stop();
        RenderSound(0.02); // the loop fades out
    }
}

TEST_F(SoundTest, DecodesEveryFormatInMemoryAndStreamed) {
    folder.Write("cd.wav", WavFile::Tone(500, 1, 0.5, 44100).Bytes());
    ASSERT_EQ(std::system("ffmpeg -v error -i cd.wav a.ogg a.flac a.mp3 -c:a pcm_f32le float.wav -c:a pcm_u8 byte.wav"),
              0);
    // Like a tag that contains an image.
    const std::string tag = std::string("ID3\4\0\0\0\x12\x27\x60", 10) + std::string(300000, '\0');
    folder.Write("tagged.mp3", tag + tag + folder.Read("a.mp3"));
    for (const char *name : {"cd.wav", "a.ogg", "a.flac", "a.mp3", "tagged.mp3", "float.wav", "byte.wav"})
        for (uint32_t flags : {uint32_t(kSoundLooped), uint32_t(kSoundLooped | kSoundStream)}) {
            SCOPED_TRACE(testing::Message() << name << ' ' << flags);
            const Held sound = Play(name, flags);
            EXPECT_NEAR(sound->GetLength(), 1000, 1);
            EXPECT_EQ(sound->GetFrequency(), 44100);
            RenderSound(1.3); // until the loop has started again
            const RecordedSound recorded = RenderSound(0.4);
            EXPECT_NEAR(recorded.Frequency(), 500, 1);
            EXPECT_NEAR(recorded.Left(), 0.5, 0.04);
            EXPECT_EQ(recorded.Left(), recorded.Right());
        }
}

TEST_F(SoundTest, PlaysMidiFiles) {
    constexpr int kOcarina = 79, kA = 69;
    folder.Write("tune.MID", tests::MidiNote(kOcarina, kA, 1.5));
    {
        const Held once = Play("tune.MID");
        EXPECT_NEAR(once->GetLength(), 1500, 5);
        RenderSound(0.2);
        const RecordedSound recorded = RenderSound(1);
        EXPECT_NEAR(recorded.Frequency(), 440, 3);
        EXPECT_GT(recorded.Peak(), 0.02);
        RenderSound(12); // the note dies away
        EXPECT_FALSE(once->IsPlaying());
    }
    const Held loop = Play("tune.MID", kSoundLooped);
    RenderSound(1.5 * 8 + 0.2);
    EXPECT_NEAR(RenderSound(1).Frequency(), 440, 3);
}

TEST_F(SoundTest, RefusesInvalidSoundFiles) {
    folder.Write("text.wav", std::string(100, 'x'));
    folder.Write("empty.wav", WavFile().Bytes());
    folder.Write("many.wav", WavFile{48000, 9, std::vector<int16_t>(90)}.Bytes());
    folder.Write("fast.wav", WavFile{2000000, 1, {1, 2}}.Bytes());
    folder.Write("tune.mid", std::string("MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\4\0\xff\x2f\0", 26));
    for (std::string name : {"none.wav", "text.wav", "empty.wav", "many.wav", "fast.wav", "tune.mid"}) {
        log.Clear();
        EXPECT_FALSE(Make(name.c_str())) << name;
        EXPECT_TRUE(log.Has(name == "none.wav" ? "[WARNING] Audio::CreateFModSound: [FMOD] (23)" : "[FMOD] (25)"))
            << name;
        EXPECT_TRUE(log.Has("FMOD error! fail to load " + name));
    }
}

TEST_F(SoundTest, VolumesMultiplyAndMuteSilences) {
    const Held sound = Make("tone.wav", kSoundLooped, GroupType::Ui);
    sound->SetVolume(0.5f);
    sound->PlaySound();
    EXPECT_NEAR(RenderSound(0.1).Peak(), 0.25, 1e-3);
    EXPECT_TRUE(audio.SetGroupVolumeByType(0.5f, GroupType::Ui));
    EXPECT_TRUE(audio.SetGroupVolumeByType(0, GroupType::Scene));
    EXPECT_NEAR(RenderSettledSound().Peak(), 0.125, 1e-3);
    EXPECT_FALSE(audio.SetGroupVolumeByType(0, GroupType(4)));
    EXPECT_TRUE(log.Has("Can't find group: (ID) 4"));

    audio.SetAppActive(false);
    EXPECT_EQ(RenderSettledSound().Peak(), 0);
    audio.SetMute(true);
    audio.SetAppActive(true);
    sound->PlaySound();
    EXPECT_EQ(RenderSettledSound().Peak(), 0);
    audio.SetMute(false);
    EXPECT_NEAR(RenderSettledSound().Peak(), 0.125, 1e-3);
    sound->SetPaused(true);
    EXPECT_EQ(RenderSettledSound().Peak(), 0);
    EXPECT_TRUE(sound->IsPlaying());
}

TEST_F(SoundTest, LimitsTheMixInsteadOfClipping) {
    const Held tone = Play("tone.wav", kSoundLooped);
    {
        const Held second = Play("tone.wav", kSoundLooped), third = Play("tone.wav", kSoundLooped);
        const RecordedSound recorded = RenderSettledSound();
        EXPECT_GT(recorded.Peak(), 0.99);
        const auto cut =
            std::ranges::count_if(recorded.samples, [](int16_t sample) { return std::abs(sample) >= 32767; });
        EXPECT_LT(cut, std::ssize(recorded.samples) / 10); // would be half of them if the mixer only clipped
    }
    RenderSound(2);
    EXPECT_NEAR(RenderSettledSound().Peak(), 0.5, 1e-4);
}

TEST_F(SoundTest, SetFrequencyAffectsOnlyAPlayingChannel) {
    const Held sound = Make("tone.wav", kSoundLooped);
    sound->SetFrequency(24000);
    EXPECT_EQ(sound->GetFrequency(), 24000);
    sound->PlaySound();
    EXPECT_NEAR(RenderSound(0.2).Frequency(), 500, 1);
    EXPECT_EQ(sound->GetFrequency(), 48000);
    sound->SetFrequency(22050);
    EXPECT_NEAR(RenderSound(0.2).Frequency(), 500 * 22050 / 48000.0, 1);
    EXPECT_EQ(sound->GetFrequency(), 22050);
}

TEST_F(SoundTest, LoopsKeepTheirLengthAtAnyFrequency) {
    struct Case {
        int rate, frequency;
        uint32_t flags;
    };
    for (auto [rate, frequency, flags] : {Case{48000, 48000, 0},
                                          {44100, 44100, 0},
                                          {44100, 44100, kSoundStream},
                                          {32000, 32000, 0},
                                          {8000, 8000, 0},
                                          {96000, 96000, kSoundStream},
                                          {44100, 43211, 0},
                                          {48000, 100003, kSoundStream}}) {
        SCOPED_TRACE(testing::Message() << rate << " Hz at " << frequency << ", " << flags);
        WavFile click{rate, 1, std::vector<int16_t>(rate)};
        std::fill_n(click.samples.begin() + rate / 2, rate / 1000, 10000);
        const std::string name = std::to_string(rate) + ".wav";
        folder.Write(name, click.Bytes());
        const Held loop = Play(name.c_str(), flags | kSoundLooped);
        loop->SetFrequency(float(frequency));
        const double round = 48000.0 * rate / frequency;
        const RecordedSound recorded = RenderSound(60);
        const size_t last = size_t(recorded.Frames() / round - 1), blur = 2 + 48000 / size_t(frequency);
        for (size_t i : {size_t(0), last}) {
            const auto due = size_t((double(i) + 0.5) * round);
            const RecordedSound before = recorded.Part(due - 1000, due - blur),
                                after = recorded.Part(due + blur, due + 20);
            EXPECT_TRUE(before.Peak() < 0.1 && after.Peak() > 0.2) << "round " << i;
        }
    }
}

TEST_F(SoundTest, ResamplingKeepsHighTonesLoud) {
    for (const auto &[rate, frequency] : {std::pair(44100, 10000), {44100, 15000}, {22050, 7000}, {8000, 2500}}) {
        folder.Write("high.wav", WavFile::Tone(frequency, 1, 0.5, rate).Bytes());
        const Held sound = Play("high.wav");
        RenderSound(0.1);
        double power = 0;
        const RecordedSound recorded = RenderSound(0.5);
        for (const int16_t sample : recorded.samples) power += std::pow(sample / 32768.0, 2);
        EXPECT_NEAR(std::sqrt(2 * power / double(recorded.samples.size())), 0.5, 0.005)
            << frequency << " Hz at " << rate;
    }
}

TEST_F(SoundTest, TakesTheLeastImportantThenTheOldestChannel) {
    std::vector<Held> sounds;
    auto playing = [&] {
        std::string marks;
        for (const Held &sound : sounds) marks += sound->IsPlaying() ? '+' : '-';
        return marks;
    };
    for (int priority : {0, 128, 200, 128}) sounds.emplace_back(Play("tone.wav"))->SetPriority(priority);
    sounds.push_back(Play("tone.wav"));
    EXPECT_EQ(playing(), "++-++");
    sounds.push_back(Play("tone.wav"));
    EXPECT_EQ(playing(), "+--+++");
    sounds[1]->Stop(); // its slot now belongs to another sound
    sounds[5]->PlaySound();
    EXPECT_EQ(playing(), "+--+++");
    EXPECT_FALSE(log.Has("[WARNING]"));
}

TEST_F(SoundTest, TakesTheSoftestChannelThatHasStarted) {
    const Held voice = Play("tone.wav", kSound3D, {1, 0, 1});
    std::vector<Held> steps;
    for (float distance : {50, 50, 50, 50, 90, 50}) steps.push_back(Play("tone.wav", kSound3D, {distance, 0, 0}));
    EXPECT_TRUE(voice->IsPlaying() && steps[4]->IsPlaying());
    EXPECT_FALSE(steps[2]->IsPlaying());
    steps.push_back(Play("tone.wav", kSound3D, {50, 0, 0}));
    EXPECT_TRUE(voice->IsPlaying() && steps[3]->IsPlaying());
    EXPECT_FALSE(steps[4]->IsPlaying());
}

TEST_F(SoundTest, IgnoresDistanceWithoutRolloffWhenTakingChannels) {
    audio.Set3DSetting(1, 1, 0);
    const Held near = Play("tone.wav", kSound3D, {1, 0, 0}), far = Play("tone.wav", kSound3D, {50, 0, 0});
    std::vector<Held> shots;
    for (int i = 0; i < 3; ++i) shots.push_back(Play("tone.wav"));
    EXPECT_TRUE(far->IsPlaying());
    EXPECT_FALSE(near->IsPlaying());
}

TEST_F(SoundTest, LoopsAndOneShotsShareTheChannels) {
    std::vector<Held> loops, shots;
    auto count = [](const std::vector<Held> &sounds) { return std::ranges::count_if(sounds, &ISound::IsPlaying); };
    loops.push_back(Play("tone.wav", kSoundLooped));
    for (int i = 0; i < 5; ++i) shots.push_back(Play("tone.wav"));
    EXPECT_TRUE(loops[0]->IsPlaying() && shots[4]->IsPlaying());
    EXPECT_EQ(count(shots), 3);

    for (int i = 0; i < 4; ++i) loops.push_back(Play("tone.wav", kSoundLooped));
    EXPECT_EQ(count(shots), 1);
    for (int i = 0; i < 5; ++i) shots.push_back(Play("tone.wav"));
    EXPECT_EQ(count(shots), 2);
}

TEST_F(SoundTest, TheNearestLoopsAreHeard) {
    std::vector<Held> torches;
    for (int i = 0; i < 10; ++i) torches.push_back(Play("tone.wav", kSound3D | kSoundLooped, {float(10 * i), 0, 0}));
    for (const float x : {0, 90, 40}) {
        audio.Set3DAttribute({x, 0, 1}, {}, {0, 0, 1}, {0, 1, 0});
        EXPECT_GT(RenderSettledSound().Peak(), 0.3) << x;
    }
}

TEST_F(SoundTest, SoftMusicIsHeardAmongLoudLoops) {
    folder.Write("silent.wav", WavFile::Tone(500, 1, 0).Bytes());
    const Held music = Play("tone.wav", kSoundLooped);
    music->SetVolume(0.2f);
    std::vector<Held> others;
    for (int i = 0; i < 10; ++i) others.push_back(Play("silent.wav", kSound3D | kSoundLooped));
    for (int i = 0; i < 10; ++i) others.push_back(Play("silent.wav"));
    EXPECT_NEAR(RenderSettledSound().Peak(), 0.1, 1e-3);
}

TEST_F(SoundTest, PansPlacedSoundsForTheListener) {
    const RecordedSound right = RenderSoundAt({1, 0, 0}), ahead = RenderSoundAt({0, 0, 1});
    EXPECT_TRUE(right.Right() > 5 * right.Left() && right.Right() < 10 * right.Left());
    EXPECT_NEAR(ahead.Left(), ahead.Right(), 1e-3);
    const RecordedSound steps = RenderSoundAt({0.1f, 0, 0}); // the listener's own steps, heard by both ears
    EXPECT_LT(steps.Right(), 1.5 * steps.Left());
    const RecordedSound companion = RenderSoundAt({3, 0, 3}); // the left ear hears the companion too
    EXPECT_LT(companion.Right(), 6 * companion.Left());
    // Facing +x, with an up that leans: +z is on the left.
    audio.Set3DAttribute({5, 0, 0}, {}, {2, 0, 0}, {1, 1, 0});
    const RecordedSound left = RenderSoundAt({5, 0, 1});
    EXPECT_NEAR(left.Left(), right.Right(), 1e-3);
    EXPECT_NEAR(left.Right(), right.Left(), 1e-3);

    audio.Set3DAttribute({}, {}, {}, {0, 1, 0});
    EXPECT_TRUE(log.Has("[ERROR] invalid forward / up value"));
    audio.Set3DAttribute({}, {}, {0, 3, 0}, {0, 1, 0});
    EXPECT_TRUE(log.Has("[ERROR] audio.Set3DListener() failed, forward and up are parallel!"));
    Vector3 position, up;
    audio.Get3DAttribute(&position, nullptr, nullptr, &up);
    EXPECT_EQ(position, (Vector3{5, 0, 0}));
    EXPECT_TRUE(up.IsEqual({0, 1, 0}, 1e-6f));
}

TEST_F(SoundTest, PansSoundsThatTheListenerApproaches) {
    const Held bell = Play("tone.wav", kSound3D | kSoundLooped, {300, 0, 0});
    RenderSound(0.1);
    audio.Set3DAttribute({297, 0, 0}, {}, {0, 0, 1}, {0, 1, 0});
    const RecordedSound recorded = RenderSettledSound();
    EXPECT_GT(recorded.Right(), 5 * recorded.Left());
}

TEST_F(SoundTest, AppliesDistanceAndDopplerEffect) {
    const double near = RenderSoundAt({0, 0, 1}).Peak();
    EXPECT_NEAR(RenderSoundAt({0, 0, 0.2f}).Peak() / near, 1, 0.1);
    EXPECT_NEAR(RenderSoundAt({0, 0, 4}).Peak() / near, 0.25, 0.02);
    EXPECT_NEAR(RenderSoundAt({0, 0, 4}, {0, 0, -34.33f}).Frequency(), 500 / 0.9, 1);
    audio.Set3DSetting(1, 2, 3);
    EXPECT_NEAR(RenderSoundAt({0, 0, 4}).Peak() / near, 0.1, 0.01);
    EXPECT_NEAR(RenderSoundAt({0, 0, 4}, {0, 0, 68.66f}).Frequency(), 500 / 1.1, 1);
    // A 2D sound has no position.
    const Held flat = Play("tone.wav", kSound2D, {100, 0, 0});
    float min = -1, max = -1;
    EXPECT_FALSE(flat->Get3DMinMaxDistance(min, max));
    EXPECT_NEAR(RenderSettledSound().Left(), 0.5, 1e-3);
}

TEST_F(SoundTest, InvalidNumbersDoNotBreakTheMix) {
    audio.SetGlobalReverbByIndex(1); // its buffer would keep a NaN
    for (float wild : {NAN, INFINITY, -INFINITY, 3e38f, -1.0f}) {
        const Vector3 v{wild, wild, wild};
        const Held sound = Make("tone.wav", kSound3D);
        for (int step = 0; step < 2; ++step) {
            sound->Set3DAttributes(v, v);
            sound->SetVolume(step ? wild : 1);
            sound->SetFrequency(wild);
            if (step == 0) sound->PlaySound();
            audio.Set3DSetting(wild, wild, wild);
            audio.Set3DAttribute(v * -1, v, {0, 0, 1}, {0, 1, 0});
            audio.SetGroupVolumeByType(wild, GroupType::Fx);
            RenderSound(0.05);
        }
    }
    audio.Set3DSetting(1, 1, 1);
    audio.Set3DAttribute({}, {}, {0, 0, 1}, {0, 1, 0});
    EXPECT_NEAR(RenderSoundAt({0, 0, 1}).Frequency(), 500, 2);
}

TEST_F(SoundTest, SoundsOfOneFileShareItsData) {
    sound::System &system = *audio.GetFModSystem();
    Held first = Make("tone.wav", kSound2D | kSoundHardware);
    const size_t once = system.GetMemorySize();
    Held second = Make("tone.wav", kSoundSoftware);
    EXPECT_TRUE(log.Has("[WARNING] Sound tone.wav is created in HARDWARE mode"));
    EXPECT_STREQ(second->GetName(), "tone.wav");
    second->PlaySound();
    first.reset();
    EXPECT_EQ(system.GetMemorySize(), once);
    second.reset();
    Make("tone.wav");
    EXPECT_EQ(system.GetMemorySize(), once); // stays in memory for the next sound
    for (int i = 1; i < 100; ++i) {
        folder.Write("other.wav", WavFile::Tone(i, 1).Bytes());
        Make("other.wav");
    }
    EXPECT_LT(system.GetMemorySize(), 16u << 20);
}

TEST_F(SoundTest, ReadsAChangedFileAgain) {
    folder.Write("take.wav", WavFile::Tone(300, 1).Bytes());
    Held first = Make("take.wav");
    folder.Write("take.wav", WavFile::Tone(700, 1).Bytes());
    const Held second = Make("take.wav");
    second->PlaySound();
    EXPECT_NEAR(RenderSound(0.2).Frequency(), 700, 1);
    second->Stop();
    first->PlaySound(); // still plays the old content of the file
    EXPECT_NEAR(RenderSettledSound().Frequency(), 300, 1);
    first.reset();
    second->PlaySound();
    EXPECT_NEAR(RenderSettledSound().Frequency(), 700, 1);
    second->Stop();
    folder.Write("take.wav", WavFile::Tone(300, 1).Bytes());
    const Held third = Play("take.wav");
    EXPECT_NEAR(RenderSettledSound().Frequency(), 300, 1);
}

TEST_F(SoundTest, SoundsOfOneFileHaveTheirOwnModes) {
    const Held loop = Make("tone.wav", kSoundLooped), once = Play("tone.wav");
    EXPECT_NEAR(RenderSound(3).Trimmed().Seconds(), 1, 0.001);
    const Held placed = Play("tone.wav", kSound3D, {1000, 0, 0});
    EXPECT_LT(RenderSound(0.5).Peak(), 0.01);
    EXPECT_FALSE(once->GetFlags() & kSound3D);
    loop->PlaySound();
    EXPECT_NEAR(RenderSound(3).Trimmed().Seconds(), 3, 0.001);
}

TEST_F(SoundTest, PlaysRawSamples) {
    const std::string data = ' ' + WavFile::Tone(500, 0.5, 0.5, 16000).Data(); // at an odd address
    const Held sound(audio.InitFromRaw(&data[1], {uint32_t(data.size() - 1), 16000, 1, "raw"}, GroupType::Fx));
    sound->PlaySound();
    const RecordedSound recorded = RenderSound(1).Trimmed();
    EXPECT_NEAR(recorded.Frequency(), 500, 1);
    EXPECT_NEAR(recorded.Seconds(), 0.5, 0.01);
    for (const RawSoundInfo &bad :
         {RawSoundInfo{0, 8000, 1}, {100, 0, 1}, {100, 8000, 0}, {100, 8000, 9}, {100, -1, -1}})
        EXPECT_EQ(audio.InitFromRaw(data.data(), bad, GroupType::Fx), nullptr);
    EXPECT_TRUE(log.Has("[ERROR] CreateSound faild, Could not load sound stream data!"));
}

TEST_F(SoundTest, MixerSuspendLastsForTwentyUpdates) {
    const Held sound = Play("tone.wav");
    audio.MixerSuspend();
    for (int i = 0; i < 10; ++i) EXPECT_EQ(RenderSound(0.1).Peak(), 0);
    EXPECT_TRUE(audio.MixerSuspend() && audio.MixerResume());
    for (int i = 0; i < 19; ++i) EXPECT_EQ(RenderSound(0.1).Peak(), 0);
    EXPECT_NEAR(RenderSound(2).Trimmed().Seconds(), 1, 0.001);
}

size_t GetUsedMemory() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

TEST(SilentAudio, UsesLittleMemory) {
    const size_t before = GetUsedMemory();
    const tests::OfflineAudio quiet(4);
    EXPECT_LT(GetUsedMemory(), before + (1 << 20)); // the mixer alone would use eight times as much
}

TEST_F(SoundTest, StreamsUseLittleMemory) {
    ASSERT_EQ(std::system("ffmpeg -v error -f lavfi -i anoisesrc=d=20 -ac 2 long.wav -ac 2 long.ogg"), 0);
    Make("tone.wav"); // the first sound starts the mixer
    for (const char *name : {"long.wav", "long.ogg"}) {
        const size_t before = GetUsedMemory();
        const Held sound = Play(name, kSoundStream);
        for (int i = 0; i < 10; ++i) EXPECT_GT(RenderSound(1).Peak(), 0.1);
        EXPECT_LT(GetUsedMemory(), before + (1 << 20)) << name;
    }
}

TEST_F(SoundTest, SoundsOutliveTheService) {
    const Held sound = Play("tone.wav");
    audio.Release();
    EXPECT_FALSE(sound->IsPlaying() || sound->PlaySound() || sound->GetLength());
}

TEST_F(SoundTest, SharesOpenBankFiles) {
    struct Counter final : game::IFileListener {
        void OnFileOpened(std::string_view, const game::IFile *) override { ++opens; }
        int opens = 0;
    } counter;
    common::g_interfaces.resFileSystem->AddFileListener(&counter);
    for (auto [name, opens] : {std::pair("x.fsb", 1), {"x.FSB", 1}, {"xxfsb", 1}, {".fsb", 2}, {"x.wav", 2}}) {
        SCOPED_TRACE(name);
        folder.Write(name, "0123456789");
        counter.opens = 0;
        void *a = nullptr, *b = nullptr;
        uint32_t size = 0;
        auto read = [](void *handle, uint32_t count) {
            std::string bytes(count, '\0');
            return FModRead(handle, bytes.data(), count, &count) == sound::Result::FileEof ? "end"
                                                                                           : bytes.substr(0, count);
        };
        FModOpen(name, false, &size, &a);
        FModOpen(name, false, nullptr, &b);
        EXPECT_EQ(size, 10u);
        EXPECT_EQ(counter.opens, opens);
        FModSeek(b, 7);
        EXPECT_THAT((std::vector{read(a, 2), read(b, 2), read(a, 2), read(b, 2), read(b, 2)}),
                    testing::ElementsAre("01", "78", "23", "9", "end"));
        FModClose(a);
        FModClose(b);
        FModOpen(name, false, nullptr, &a);
        EXPECT_EQ(counter.opens, opens + 1);
        FModClose(a);
    }
    EXPECT_EQ(int(FModClose(nullptr)), 19);
    common::g_interfaces.resFileSystem->RemoveFileListener(&counter);
}

} // namespace
} // namespace kivo::audio
