// No call may cause a click, which is a jump that the samples of the sound do not have.

#include "engine/audio/IAudioEvent.h"
#include "engine/audio/IReverb.h"
#include "engine/audio/ISound.h"
#include "engine/common/memory/Held.h"
#include "tests/support/audio/AudioFixture.h"

namespace kivo::audio {
namespace {

using tests::EventProjectFile;
using tests::RecordedSound;
using tests::WavFile;

class ClickTest : public testing::Test, public tests::OfflineAudio {
protected:
    ClickTest() : OfflineAudio(4) {
        // The level rises and falls slowly, and is constant in between. So if the sound is cut off anywhere, there is a
        // jump.
        for (const double seconds : {2, 5}) {
            const auto wave = [&](double time, int) { return 0.3 * std::min({1.0, time * 10, (seconds - time) * 10}); };
            folder.Write(seconds < 3 ? "short.wav" : "long.wav", WavFile::Of(seconds, wave).Bytes());
        }
        const EventProjectFile file{
            .name = "p",
            .events = {{.path = "short",
                        .source = "short.wav",
                        .isLooped = true,
                        .category = "c",
                        .parameters = {{.name = "end"}}},
                       {.path = "long",
                        .source = "long.wav",
                        .isLooped = true,
                        .category = "c",
                        .parameters = {{.name = "end"}}},
                       {.path = "far", .source = "short.wav", .isLooped = true, .is3D = true, .maxDistance = 10}},
            .cues = {{"one", "short.wav"}, {"two", "long.wav"}},
            .reverbs = {{"cave", 8}, {"hangar", 10}}};
        folder.Write("p.fev", file.Bytes());
        audio.LoadEvents("p.fev");
    }

    // Returns the largest difference between two samples since the last call. 1 is full scale.
    double MeasureJump(double seconds) {
        const RecordedSound recorded = RenderSound(seconds);
        EXPECT_GT(recorded.Peak(), 0.05) << "there is nothing that could click";
        int jump = 0;
        for (size_t i = 0; i < recorded.samples.size(); ++i) {
            int16_t &last = last_[i % 2];
            jump = std::max(jump, std::abs(recorded.samples[i] - last));
            last = recorded.samples[i];
        }
        return jump / 32768.0;
    }

    struct Act {
        const char *name;
        std::function<void()> run;
    };
    void ExpectNoClicks(std::initializer_list<Act> acts) {
        for (const auto &[name, run] : acts) {
            run();
            // Limit for five sounds that fade at once, as fast as the mixer fades.
            EXPECT_LT(MeasureJump(0.31), 0.02) << name;
        }
    }

private:
    int16_t last_[2] = {};
};

TEST_F(ClickTest, SoundsDoNotClick) {
    for (const uint32_t flags : {kSound2D, kSound3D, kSoundStream}) {
        SCOPED_TRACE(flags);
        const auto make = [&] { return common::Held<ISound>(audio.CreateSound("long.wav", flags | kSoundLooped, {})); };
        common::Held<ISound> sound = make();
        std::vector<common::Held<ISound>> others;
        ExpectNoClicks({
            {"play", [&] { sound->PlaySound(); }},
            {"play anew", [&] { sound->PlaySound(); }},
            {"pause", [&] { sound->SetPaused(true); }},
            {"go on", [&] { sound->SetPaused(false); }},
            {"pause and go on", [&] { sound->SetPaused(true), RenderSound(0), sound->SetPaused(false); }},
            {"volume", [&] { sound->SetVolume(0.5f); }},
            {"mute", [&] { audio.SetMute(true); }},
            {"no mute", [&] { audio.SetMute(false); }},
            {"suspend", [&] { audio.MixerSuspend(); }},
            {"the end of that",
             [&] {
                 for (int i = 0; i < 19; ++i) RenderSound(0);
             }},
            {"stop", [&] { sound->Stop(); }},
            {"play", [&] { sound->PlaySound(); }},
            {"drop", [&] { sound.reset(); }},
            {"play all",
             [&] {
                 for (int i = 0; i < 4; ++i) others.push_back(make()), others.back()->PlaySound();
             }},
            {"take a channel", [&] { others.push_back(make()), others.back()->PlaySound(); }},
            {"drop all", [&] { others.clear(); }},
        });
    }
}

TEST_F(ClickTest, EventsDoNotClick) {
    for (const char *path : {"p/short", "p/long"}) {
        SCOPED_TRACE(path);
        IAudioEvent *event = audio.CreateEvent(path);
        ExpectNoClicks({
            {"play", [&] { event->Play(); }},
            {"play anew", [&] { event->Play(); }},
            {"pause", [&] { event->Pause(); }},
            {"go on", [&] { event->Resume(); }},
            {"pause all", [&] { audio.SetPause(true); }},
            {"all go on", [&] { audio.SetPause(false); }},
            {"stop the category", [&] { audio.StopGroup("c"); }},
            {"play", [&] { event->Play(); }},
            {"key off, with the next round at hand", [&] { MeasureJump(4.2), event->KeyOff("end"); }},
            {"release", [&] { event->Release(); }},
        });
    }
    IAudioEvent *far = audio.CreateEvent("p/far");
    far->SetDistanceCull(true);
    ExpectNoClicks({{"within",
                     [&] {
                         far->Set3DAttributes({1, 0, 0}, {});
                     }},
                    {"beyond", [&] {
                         far->Set3DAttributes({11, 0, 0}, {});
                     }}});
}

TEST_F(ClickTest, ShortLoopsThatComeBackDoNotClick) {
    folder.Write("hum.wav", WavFile::Of(0.005, [](double, int) { return 0.3; }).Bytes());
    std::vector<common::Held<ISound>> hums;
    for (int i = 0; i < 10; ++i) {
        hums.emplace_back(audio.CreateSound("hum.wav", kSound3D | kSoundLooped, {}));
        hums.back()->Set3DAttributes({float(2 * i), 0, 0}, {});
        hums.back()->PlaySound();
    }
    MeasureJump(0.1);
    for (int i = 0; i < 100; ++i) {
        audio.Set3DAttribute({float(i % 20), 0, 0}, {}, {0, 0, 1}, {0, 1, 0});
        EXPECT_LT(MeasureJump(0.02), 0.02) << i;
    }
}

TEST_F(ClickTest, MusicDoesNotClick) {
    ExpectNoClicks({
        {"play", [&] { audio.PlayCue("one"); }},
        {"another", [&] { audio.StopCue("one"), audio.PlayCue("two"); }},
        {"stop", [&] { audio.StopCue("two"); }},
        {"play again", [&] { audio.PlayCue("two"); }},
        {"stop all", [&] { audio.StopAllCues(); }},
    });
}

TEST_F(ClickTest, ReverbChangesDoNotClick) {
    const common::Held<ISound> sound(audio.CreateSound("long.wav", kSoundLooped, {}));
    sound->SetVolume(0.5f);
    sound->PlaySound();
    MeasureJump(0.5);
    for (int preset = 0; preset < 23; ++preset) {
        audio.SetGlobalReverbByIndex(preset);
        EXPECT_LT(MeasureJump(0.6), 0.06) << "to " << preset;
        audio.SetGlobalReverb(nullptr);
        EXPECT_LT(MeasureJump(0.6), 0.06) << "from " << preset;
    }
}

TEST_F(ClickTest, FadesBetweenReverbs) {
    folder.Write("tone.wav", WavFile::Tone(500, 2, 0.3).Bytes());
    const common::Held<ISound> tone(audio.CreateSound("tone.wav", kSoundLooped, {}));
    tone->PlaySound();
    double before = 0;
    // Returns the factor by which the level has changed in 10 ms.
    auto hearChange = [&] {
        const double level = RenderSound(0.01).Peak(), last = std::exchange(before, level);
        return std::max(level / last, last / level);
    };
    for (const auto &[from, to] : {std::pair(3, 18), {8, 10}, {21, 13}}) {
        audio.SetGlobalReverbByIndex(from);
        RenderSound(1.5);
        hearChange();
        audio.SetGlobalReverbByIndex(to);
        double changes = 1;
        for (int i = 0; i < 40; ++i) changes *= hearChange();
        EXPECT_LT(changes, 35) << from << " to " << to; // would be thousands if each block had its own echoes
    }

    const common::Held<IReverb> cave(audio.CreateReverb("cave")), hangar(audio.CreateReverb("hangar"));
    cave->Set3DAttributes({-10, 0, 0}, 8, 30);
    hangar->Set3DAttributes({10, 0, 0}, 8, 30);
    RenderSound(1.5);
    hearChange();
    for (int i = 0; i < 100; ++i) { // moves back and forth across the border between the two reverbs
        audio.Set3DAttribute({i % 20 < 10 ? 0.1f : -0.1f, 0, 0}, {}, {0, 0, 1}, {0, 1, 0});
        EXPECT_LT(hearChange(), 1.1) << i;
    }
}

} // namespace
} // namespace kivo::audio
