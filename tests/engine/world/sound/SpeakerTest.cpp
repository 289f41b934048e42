#include "engine/world/sound/Speaker.h"
#include "engine/math3d/GeoObject.h"
#include "engine/world/sound/AreaReverb.h"
#include "engine/world/sound/SpeakerMgr.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using math3d::Vector3;
using testing::ElementsAre, testing::IsEmpty;

// Must outlive the world.
struct WithAudio {
    WithAudio() { common::g_interfaces.audio = &audio; }
    ~WithAudio() { common::g_interfaces.audio = nullptr; }
    tests::FakeAudio audio;
};

class SpeakerTest : public WithAudio, public tests::WorldTest {
protected:
    // Adds an area of size 10 around x.
    Speaker &AddArea(float x, const char *main, const char *effect = "") {
        Speaker &speaker = *SpeakerFactory::Instance().CreateSpeaker(main, false, 0, false);
        if (*effect) speaker.Load(Speaker::kEffectSlot, effect, 0, AreaType::None);
        speaker.SetAreaType(AreaType::Box);
        scene->AddObject(&speaker)->SetLocalTransform({{x, 0, 0}, {10, 10, 10}});
        return speaker;
    }
    std::vector<std::string> ListenAt(float x) {
        audio.calls.clear();
        audio.listener.position = {x, 0, 0};
        speakers.Update();
        return audio.TakeCalls();
    }

    SpeakerMgr &speakers = static_cast<SpeakerMgr &>(*scene->GetObjectMgr(TypeId::kSpeaker));
};

TEST_F(SpeakerTest, NamesWithAnExtensionAreFiles) {
    const common::Held<Speaker> speaker(SpeakerFactory::Instance().CreateEmptySpeaker());
    for (const auto &[name, isFile] : {std::pair("sfx/bird.wav", true), {"music/forest", false}, {"a.b/c", false}}) {
        ASSERT_TRUE(speaker->Load(0, name, audio::kSound3D, AreaType::None));
        EXPECT_EQ(speaker->GetSound() != nullptr, isFile) << name;
        EXPECT_EQ(speaker->GetEventName(0) != nullptr, !isFile) << name;
    }
    EXPECT_FALSE(speaker->Load(2, "a", 0, AreaType::None));
    audio.isInitialized = false;
    EXPECT_EQ(SpeakerFactory::Instance().CreateSpeaker("a.wav", false, 0, false), nullptr);
    EXPECT_TRUE(log.Has("Failed to load audio resource: a.wav! Audio module not loaded."));
}

TEST_F(SpeakerTest, PlaysAtItsNode) {
    Speaker &speaker = *SpeakerFactory::Instance().CreateSpeaker("game/fire", false, 0, true);
    const tests::FakeAudioEvent &event = audio.events.back();
    speaker.SetVolume(0.25f);
    speaker.Play();
    EXPECT_EQ(event.position, Vector3(100000, 100000, 100000));
    EXPECT_EQ(event.volume, 0.25f);
    scene->AddObject(&speaker)->SetPosition({1, 2, 3});
    EXPECT_EQ(event.position, Vector3(1, 2, 3));
    float min, max;
    EXPECT_TRUE(speaker.GetDistance(min, max));

    speakers.SetEnabled(false);
    EXPECT_FALSE(event.isPlaying || event.isDistanceCull);
    speakers.SetEnabled(true);
    EXPECT_TRUE(event.isPlaying && event.isDistanceCull);
    SafeReleaseWithChildren(speaker);
    EXPECT_TRUE(event.isReleased);
}

TEST_F(SpeakerTest, TheAreaAroundTheListenerSelectsTheAmbience) {
    ASSERT_TRUE(speakers.SetDefaultSound(0, "theme.ogg", false));
    EXPECT_EQ(audio.sounds.back().flags, 5u);
    AddArea(100, "game/forest", "game/wind");
    AddArea(200, "game/cave", "game/wind");

    EXPECT_THAT(ListenAt(0), ElementsAre("play theme.ogg"));
    EXPECT_THAT(ListenAt(1), IsEmpty());
    EXPECT_THAT(ListenAt(100), ElementsAre("stop theme.ogg", "play game/forest", "play game/wind"));
    EXPECT_THAT(ListenAt(200), ElementsAre("stop game/forest", "play game/cave"));
    EXPECT_THAT(ListenAt(0), ElementsAre("stop game/cave", "stop game/wind", "play theme.ogg"));
    // The cave must stop the same wind sound that the forest has started.
    EXPECT_TRUE(std::ranges::none_of(audio.events, &tests::FakeAudioEvent::isPlaying));
    for (const float x : {300, 400}) AddArea(x, "game/sea").LoadCue(Speaker::kEffectSlot, "surf");
    for (const float x : {300, 400, 0}) ListenAt(x);
    EXPECT_EQ(audio.cues[0].playCount + audio.cues[1].playCount, 1);
    EXPECT_TRUE(std::ranges::none_of(audio.cues, &tests::FakeCue::isPlaying));
}

TEST_F(SpeakerTest, RemovedOrDisabledSpeakersHaveNoAmbience) {
    Speaker &forest = AddArea(0, "game/forest");
    speakers.SetDefaultSound(1, "calm", true);
    bool isCue = false;
    EXPECT_STREQ(speakers.GetDefaultSoundName(1, isCue), "calm");
    EXPECT_TRUE(isCue);
    EXPECT_EQ(speakers.GetDefaultSoundName(0, isCue), nullptr);

    speakers.SetEnabled(false);
    EXPECT_THAT(ListenAt(0), IsEmpty());
    speakers.SetEnabled(true);
    EXPECT_THAT(ListenAt(0), ElementsAre("play game/forest"));
    scene->RemoveObject(&forest);
    EXPECT_FALSE(forest.IsPlaying());
    EXPECT_THAT(ListenAt(0), ElementsAre("play calm"));
    SafeReleaseWithChildren(forest);
}

TEST_F(SpeakerTest, ReverbsFollowTheirNode) {
    audio.missing = {"nowhere"};
    EXPECT_EQ(ReverbFactory::Instance().CreateAreaReverb("nowhere"), nullptr);
    AreaReverb &area = *ReverbFactory::Instance().CreateAreaReverb("cave");
    scene->AddObject(&area)->SetPosition({1, 2, 3});
    const tests::FakeReverb &reverb = audio.reverbs.back();
    EXPECT_EQ(reverb.position, Vector3(1, 2, 3));
    const float cases[][4] = {{10, 5, 5, 5}, {-3, 8, 0, 8}, {2, -1, 0, 0}, {NAN, 4, 4, 4}, {1, NAN, 0, 0}};
    for (const auto &[inner, outer, min, max] : cases) {
        area.SetRadius(inner, outer);
        EXPECT_EQ(std::pair(reverb.minDistance, reverb.maxDistance), std::pair(min, max));
    }
}

} // namespace
} // namespace kivo::world
