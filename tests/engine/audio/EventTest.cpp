#include "engine/audio/IAudioEvent.h"
#include "engine/audio/ICueMusic.h"
#include "engine/audio/IEventProject.h"
#include "engine/audio/IReverb.h"
#include "engine/audio/ISound.h"
#include "engine/common/IEvent.h"
#include "engine/common/memory/Held.h"
#include "tests/support/FakeGame.h"
#include "tests/support/audio/AudioFixture.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::audio {
namespace {

using math3d::Vector3;
using tests::EventProjectFile;
using tests::RecordedSound;
using tests::WavFile;

class EventTest : public testing::Test, public tests::OfflineAudio {
protected:
    EventTest() : OfflineAudio(4) {
        tests::BankFile bank{"bank.fsb"};
        const tests::SoundSource low = bank.Add(WavFile::Tone(300, 1).Bytes()),
                                 high = bank.Add(WavFile::Tone(700, 1).Bytes());
        const EventProjectFile::Parameter level{"level", "Volume"}, speed{"speed", "Pitch", 0.5f, 2};
        const EventProjectFile file{
            .name = "game",
            .events = {{.path = "hero/step", .source = "tone.wav", .volume = 0.5f, .category = "steps"},
                       {.path = "hero/far/run", .source = "tone.wav", .isLooped = true, .parameters = {level, speed}},
                       {.path = "place/fire",
                        .source = "tone.wav",
                        .isLooped = true,
                        .is3D = true,
                        .minDistance = 2,
                        .maxDistance = 10},
                       {.path = "place/wind", .source = high, .isLooped = true, .parameters = {level}},
                       {.path = "bad/missing", .source = "none.wav", .isLooped = true, .is3D = true},
                       {.path = "bad/beyond", .source = {bank.name, bank.bytes.size() - 5, 10}},
                       {.path = "vital", .source = "tone.wav", .isLooped = true, .priority = 10}},
            .cues = {{.name = "theme", .source = low, .parameters = {level}},
                     {.name = "end/fanfare", .source = high, .isLooped = false, .parameters = {level}}},
            .reverbs = {{"cellar", 8}, {"cell", 1}}};
        folder.Write("sound/tone.wav", WavFile::Tone(500, 0.2).Bytes());
        folder.Write("sound/bank.fsb", bank.bytes);
        folder.Write("sound/game.fev", file.Bytes());
        project = audio.LoadEvents("sound/game.fev");
    }

    // The service releases all events that are left at the end.
    IAudioEvent &Make(const std::string &path) { return *audio.CreateEvent(("game/" + path).c_str()); }
    IAudioEvent &Play(const std::string &path) {
        IAudioEvent &event = Make(path);
        EXPECT_TRUE(event.Play());
        return event;
    }
    // Returns the sound that is left some time after the end of a short sound.
    double MeasureEcho() {
        RenderSound(8);
        audio.PlayEvent("game/hero/step", 1, {});
        RenderSound(0.25);
        return RenderSound(0.5).Peak();
    }

    IEventProject *project;
};

TEST_F(EventTest, LoadsAProjectOnceAndFindsItsEvents) {
    EXPECT_TRUE(log.Has("-----Load sound\\game.fev succeed!"));
    EXPECT_EQ(audio.LoadEvents("sound\\.\\game.fev"), project);
    EXPECT_STREQ(project->GetName(), "game");
    EXPECT_TRUE(audio.IsEventExist("GAME\\hero\\far/run"));
    for (const char *path : {"game", "game/hero", "game/run", "other/hero/step", ""})
        EXPECT_FALSE(audio.IsEventExist(path));
    EXPECT_FALSE(log.Has("[WARNING]"));
    EXPECT_EQ(audio.CreateEvent("game/none"), nullptr);
    EXPECT_TRUE(log.Has("[WARNING] [AUDIO]: none not found in project sound\\game.fev"));

    const std::string longName(300, 'x');
    folder.Write("more.fev", EventProjectFile{"more", {{"a/" + longName, "sound/tone.wav"}}}.Bytes());
    audio.LoadEvents("more.fev");
    EXPECT_EQ(audio.CreateEvent(("more/a/" + longName).c_str())->GetFullName(), "more/a/" + longName);
    char name[400];
    EXPECT_EQ(audio.GetEventCount(), 8);
    EXPECT_TRUE(audio.GetEventName(7, name, sizeof name) && name == "a/" + longName);
    EXPECT_TRUE(audio.GetEventName(1, name, 13) && name == std::string("hero/far/run"));
    EXPECT_FALSE(audio.GetEventName(1, name, 12) || audio.GetEventName(8, name, 99) ||
                 audio.GetEventName(-1, name, 99));

    EXPECT_FALSE(audio.UnloadEvents("sound/game.fev"));
    EXPECT_TRUE(log.Has("unable to unload event project sound/game.fev which has 7 events inside!"));
}

TEST_F(EventTest, RefusesMalformedProjectsWithAReason) {
    std::string deep;
    for (int i = 0; i < 5000; ++i) deep = "<Group Name='g'>" + deep + "</Group>";
    const std::pair<std::string, const char *> cases[] = {
        {"<Event Name='e' File='f'>", "mismatch"},
        {"\n\n<Event File='f'/>", "line 3: Event has no Name"},
        {"<Event Name='e'/>", "Event has no File"},
        {"<Group Name='a/b'/>", "Group has a slash in its Name"},
        {"<Event Name='ok' File='f'/>", "Event ok exists twice"},
        {"<Event Name='e' File='f' Volume='nan'/>", "invalid Volume"},
        {"<Event Name='e' File='f' Offset='-1'/>", "invalid Offset"},
        {"<Event Name='e' File='f' Size='4294967296'/>", "invalid Size"},
        {"<Event Name='e' File='f' Loop='maybe'/>", "invalid Loop"},
        {"<Event Name='e' File='f' Priority='257'/>", "invalid Priority"},
        {"<Event Name='e' File='f' MinDistance='5' MaxDistance='2'/>", "MaxDistance below"},
        {"<Cue Name='c' File='f'><Parameter Name='p' Value='2'/></Cue>", "invalid Value"},
        {"<Cue Name='c' File='f'><Parameter Name='p' Drives='Pan'/></Cue>", "invalid Drives"},
        {"<Group Name='g'><Cue Name='c' File='f'/></Group>", "Cue does not belong here"},
        {"<Reverb Name='r' Preset='23'/>", "invalid Preset"},
        {deep, "Group is nested too deeply"},
    };
    int count = 0;
    for (const auto &[content, reason] : cases) {
        const std::string name = std::to_string(++count) + ".fev";
        folder.Write(name,
                     "<EventProject Name='p'><Event Name='ok' File='f' Category='new'/>" + content + "</EventProject>");
        log.Clear();
        EXPECT_EQ(audio.LoadEvents(name.c_str()), nullptr) << reason;
        EXPECT_TRUE(log.Has(reason)) << reason;
    }
    EXPECT_FALSE(audio.IsEventExist("p/ok") || audio.SetGroupVolume("new", 1));
    EXPECT_EQ(audio.LoadEvents("none.fev"), nullptr);
    EXPECT_TRUE(log.Has("[ERROR] none.fev was not found"));
}

TEST_F(EventTest, LogsUnknownAttributes) {
    folder.Write("slips.fev", "<EventProject Name='p'><Group Name='g'>\n<Event Name='e' File='f' Volme='1'/>"
                              "<Event Name='f' File='f' Volume='1' Volme='2'/></Group>"
                              "<Cue Name='c' File='f'><Parameter Name='p' drives='Volume'/></Cue></EventProject>");
    log.Clear();
    EXPECT_NE(audio.LoadEvents("slips.fev"), nullptr);
    EXPECT_TRUE(log.Has("slips.fev: unknown attribute Event.Volme (line 2), Parameter.drives (line 2)"));
}

TEST_F(EventTest, ProjectsOfOtherToolsAcceptAllNamesAndAreSilent) {
    folder.Write("old/Alien.fev", std::string("RIFF\0\1\2", 7));
    log.Clear();
    EXPECT_STREQ(audio.LoadEvents("old/Alien.fev")->GetName(), "Alien");
    audio.LoadEvents("old/Alien.fev");
    IAudioEvent *event = audio.CreateEvent("alien/any/thing");
    EXPECT_TRUE(event->Play() && event->SetParameter("any", 55));
    EXPECT_STREQ(event->GetFullName(), "Alien/any/thing");
    ICueMusic *other = audio.GetCue("other");
    other->SetActive(true);
    EXPECT_TRUE(other->IsActive() && !audio.GetCue("any")->IsActive());
    EXPECT_TRUE(audio.PlayCue("any") && audio.SetGlobalReverb("any"));
    audio.CreateReverb("any")->Release();
    EXPECT_EQ(RenderSound(0.1).Peak(), 0);
    EXPECT_FALSE(audio.UnloadEvents("old/Alien.fev"));
    EXPECT_EQ(std::ranges::count(log.Lines(), int(common::LogLevel::Warning), &tests::CapturedLog::Line::level), 1);

    // The placeholder does not hide real cues, even if their project is loaded later.
    folder.Write("later.fev", EventProjectFile{.name = "later", .cues = {{"tune", "sound/tone.wav"}}}.Bytes());
    audio.LoadEvents("later.fev");
    audio.PlayCue("tune");
    EXPECT_NEAR(RenderSound(0.1).Frequency(), 500, 1);
}

TEST_F(EventTest, PlaysEventsRepeatedly) {
    IAudioEvent &step = Make("hero/step");
    EXPECT_FALSE(step.IsPlaying() || step.Stop() || step.GetVolume() || step.Is3D() || step.IsLooped());
    EXPECT_FLOAT_EQ(step.GetLength(), 0.2f);
    EXPECT_EQ(Make("place/wind").GetLength(), -1);
    for (int round = 0; round < 6; ++round) { // more than the number of channels
        ASSERT_TRUE(step.Play());
        RenderSound(0.1);
        if (round % 2) step.Play();
        EXPECT_NEAR(RenderSound(1).Trimmed().Seconds(), round % 2 ? 0.2 : 0.1, 0.001);
        EXPECT_FALSE(step.IsPlaying());
    }
    step.Play();
    RenderSound(0.15);
    step.Pause();
    constexpr double kBlock = 0.011; // seconds; a paused sound stops at the end of a block, and may be silent before
    const double faded = RenderSound(1).Trimmed().Seconds();
    EXPECT_LT(faded, kBlock);
    step.Play();
    const double recorded = faded + RenderSound(1).Trimmed().Seconds();
    EXPECT_TRUE(recorded > 0.05 - kBlock && recorded < 0.051) << recorded;
}

TEST_F(EventTest, StreamsLongEvents) {
    folder.Write("song.wav", WavFile::Tone(400, 4).Bytes());
    folder.Write("songs.fev", EventProjectFile{"songs", {{"song", "song.wav"}}}.Bytes());
    audio.LoadEvents("songs.fev");
    EXPECT_TRUE(audio.PlayEvent("songs/song", 1, {}));
    const RecordedSound recorded = RenderSound(5).Trimmed();
    EXPECT_NEAR(recorded.Seconds(), 4, 0.001);
    EXPECT_NEAR(recorded.Frequency(), 400, 1);
    // Only the queue is in memory, and not the whole song.
    EXPECT_LT(audio.GetFModSystem()->GetMemorySize(), 48000u * 4);
}

TEST_F(EventTest, LogsAMissingSoundFileOnce) {
    IAudioEvent &missing = Make("bad/missing");
    missing.Set3DAttributes({}, {});
    missing.SetDistanceCull(true); // tries to start in every frame
    log.Clear();
    for (int i = 0; i < 3; ++i) RenderSound(0.01);
    EXPECT_FALSE(missing.Play());
    ASSERT_EQ(log.Lines().size(), 1u);
    EXPECT_TRUE(log.Has("[WARNING] AudioEvent bad/missing AudioEvent::GetResource: [FMOD] (23)"));
    missing.SetDistanceCull(false);
    for (const int pitch : {500, 1000}) { // now the file exists, and is changed once
        folder.Write("sound/none.wav", WavFile::Tone(pitch, pitch * 1e-3).Bytes());
        Make("bad/missing");
        EXPECT_TRUE(missing.Play());
        EXPECT_NEAR(RenderSound(1).Frequency(), pitch, 5);
    }
    EXPECT_FALSE(Make("bad/beyond").Play());
    folder.Write("later.fev", EventProjectFile{.name = "later", .cues = {{"lost", "sound/lost.wav"}}}.Bytes());
    audio.LoadEvents("later.fev");
    audio.PlayCue("lost");
    EXPECT_TRUE(log.Has("AudioEvent lost CueMusic::SetActive(true): [FMOD] (23)"));
}

TEST_F(EventTest, CategoriesScalePauseAndStopTheirEvents) {
    IAudioEvent &step = Play("hero/step");
    step.SetVolume(0.8f);
    EXPECT_TRUE(audio.SetGroupVolume("steps", 0.5f) && audio.SetGroupVolume("Master", 0.5f));
    EXPECT_NEAR(RenderSettledSound().Peak(), 0.5 * 0.5 * 0.8 * 0.5 * 0.5, 1e-3);

    IAudioEvent &run = Play("hero/far/run");
    audio.PlayCue("theme");
    audio.SetPause(true);
    EXPECT_NEAR(RenderSound(0.5).Frequency(), 300, 1);
    EXPECT_TRUE(audio.StopGroup("steps"));
    EXPECT_TRUE(!step.IsPlaying() && run.IsPlaying());
    audio.StopAllCues();
    audio.SetPause(false);
    EXPECT_NEAR(RenderSettledSound().Frequency(), 500, 1);
    audio.SetMute(true);
    audio.PlayCue("theme");
    EXPECT_EQ(RenderSettledSound().Peak(), 0);
    step.Play();
    audio.StopGroup("Master");
    EXPECT_FALSE(step.IsPlaying() || run.IsPlaying());
    EXPECT_FALSE(audio.StopGroup("none"));
}

TEST_F(EventTest, SetPausePausesOnlyEventsThatPlay) {
    Play("place/wind");
    audio.SetPause(true);
    IAudioEvent &click = Play("hero/far/run");
    EXPECT_NEAR(RenderSettledSound().Frequency(), 500, 1);
    audio.SetPause(true);
    EXPECT_EQ(RenderSettledSound().Peak(), 0);
    click.Stop();
    audio.SetPause(false);
    EXPECT_NEAR(RenderSettledSound().Frequency(), 700, 1);
}

TEST_F(EventTest, ParametersDriveVolumeAndPitch) {
    IAudioEvent &run = Make("hero/far/run");
    EXPECT_TRUE(run.SetParameter("speed", 2));
    run.Play();
    EXPECT_TRUE(run.SetParameter("level", 0.5f));
    EXPECT_FALSE(run.SetParameter("speed", 2.01f) || run.SetParameter("level", NAN) || run.SetParameter("none", 1));
    EXPECT_TRUE(log.Has("[ERROR] game/hero/far/run set event parameter speed value 2.010000 invalid, value should in "
                        "range [0.500000, 2.000000]"));
    const RecordedSound recorded = RenderSettledSound();
    EXPECT_NEAR(recorded.Frequency(), 1000, 2);
    EXPECT_NEAR(recorded.Peak(), 0.25, 0.005);
}

TEST_F(EventTest, KeyOffEndsALoopAfterTheCurrentRound) {
    struct Case {
        const char *event;
        double after, left;
    };
    // The queue of a stream may already contain the start of the next round.
    for (auto [name, after, left] :
         {Case{"hero/far/run", 0.45, 0.15}, {"place/wind", 1.05, 0.95}, {"place/wind", 1.8, 0.2}}) {
        IAudioEvent &loop = Play(name);
        loop.KeyOff("none");
        RenderSound(after);
        loop.KeyOff("level");
        EXPECT_NEAR(RenderSound(2).Trimmed().Seconds(), left, 0.001) << name << " after " << after;
        EXPECT_FALSE(loop.IsPlaying());
    }
}

TEST_F(EventTest, PlayEventReleasesTheEventAndPostsItsEnd) {
    struct End final : common::EventBase {
        const char *GetTypeName() const override { return "End"; }
        bool IsReady() override { return true; }
        void Fire() override {}
        bool IsScriptCall() const override { return false; }
        bool Find(const void *) const override { return false; }
    };
    struct Game final : tests::FakeGame {
        uint32_t RegisterEvent(common::IEvent *event) override {
            event->Release();
            return ++posted;
        }
        uint32_t posted = 0;
    } game;
    common::g_interfaces.game = &game;

    EXPECT_TRUE(audio.PlayEvent("game/place/fire", 0.5f, {2, 0, 0}, nullptr, new End)); // the loop plays once
    const RecordedSound recorded = RenderSound(1).Trimmed();
    EXPECT_NEAR(recorded.Seconds(), 0.2, 0.001);
    EXPECT_TRUE(recorded.Right() > 0.2 && recorded.Right() < 0.28 && recorded.Left() < 0.05);
    EXPECT_EQ(game.posted, 0u);
    EXPECT_TRUE(audio.PlayEvent("game/bad/beyond", 1, {}, nullptr, new End)); // does not start
    audio.Update();
    EXPECT_EQ(game.posted, 2u);
    EXPECT_FALSE(project->HasEvents());

    Make("place/fire").SetAutoRelease();
    EXPECT_TRUE(log.Has("[ERROR] looping audio event can not be auto releasing!"));
    audio.Update();
    EXPECT_TRUE(project->HasEvents());
}

TEST_F(EventTest, CulledLoopsPlayWithinTheirRange) {
    IAudioEvent &fire = Make("place/fire");
    fire.SetDistanceCull(true);
    auto hearAt = [&](float z) {
        fire.Set3DAttributes({0, 0, z}, {});
        return RenderSettledSound().Peak();
    };
    const double near = hearAt(2);
    EXPECT_NEAR(hearAt(8) / near, 0.25, 0.02);
    EXPECT_EQ(hearAt(11), 0);
    EXPECT_EQ(hearAt(INFINITY), 0);
    EXPECT_NEAR(hearAt(1), near, 0.02);
    fire.Stop();
    EXPECT_NEAR(hearAt(NAN), near, 0.02);
    EXPECT_TRUE(log.Has("[ERROR] Invalid audio event position"));

    fire.SetDistanceCull(false);
    EXPECT_TRUE(Make("place/fire").Set3DMinMaxDistance(3, 6));
    fire.Stop();
    fire.Play();
    EXPECT_NEAR(hearAt(100) / near, 0.5, 0.04); // does not get softer beyond the maximum distance
}

TEST_F(EventTest, PansNearSoundsWithALargeMinDistance) {
    IAudioEvent &thunder = Make("place/fire");
    thunder.Set3DMinMaxDistance(1000, 10000);
    thunder.Set3DAttributes({3, 0, 0}, {});
    thunder.Play();
    const RecordedSound recorded = RenderSettledSound();
    EXPECT_GT(recorded.Right(), 5 * recorded.Left());
}

TEST_F(EventTest, ImportantEventsTakeChannelsFromOthers) {
    std::vector<IAudioEvent *> events;
    auto playing = [&] {
        std::string marks;
        for (IAudioEvent *event : events) marks += event->IsPlaying() ? '+' : '-';
        return marks;
    };
    for (const char *path : {"game/vital", "game/hero/far/run", "game/place/wind", "game/hero/far/run"}) {
        events.push_back(audio.CreateEvent(path, true));
        events.back()->Play();
    }
    IAudioEvent &late = Make("vital");
    events.push_back(&late);
    EXPECT_TRUE(late.Play());
    EXPECT_EQ(playing(), "+-+++");
    IAudioEvent *once = nullptr;
    EXPECT_TRUE(audio.PlayEvent("game/vital", 1, {}, &once));
    events.push_back(once);
    EXPECT_EQ(playing(), "+--+++");

    EXPECT_FALSE(events[1]->Play(129));
    EXPECT_TRUE(events[1]->SetParameter("speed", 2));
    EXPECT_EQ(playing(), "+--+++");
    EXPECT_TRUE(events[1]->Play(128));
    EXPECT_EQ(playing(), "++--++");
    // A loop that is kept playing waits for a free channel.
    events[3]->SetDistanceCull(true);
    IAudioEvent &fire = Make("place/fire");
    fire.Set3DAttributes({}, {});
    fire.SetDistanceCull(true);
    audio.Update();
    EXPECT_EQ(playing(), "++--++");
    events[1]->Stop();
    audio.Update();
    EXPECT_EQ(audio.GetFModSystem()->GetChannelsPlaying(), 4);
}

TEST_F(EventTest, SuppressesRepeatedEventsForSomeFrames) {
    audio.LimitEvents(true, 3);
    audio.Update();
    IAudioEvent &step = Play("hero/step");
    Play("hero/step"); // plays, because this event has no instance yet
    for (int frame = 0; frame < 3; ++frame, audio.Update()) EXPECT_FALSE(step.Play()) << frame;
    EXPECT_TRUE(step.Play() && step.Play()); // only new instances begin a window
    IAudioEvent *once = nullptr;
    EXPECT_TRUE(audio.PlayEvent("game/hero/step", 1, {}, &once) && once->IsPlaying());
    EXPECT_FALSE(step.Play());
    EXPECT_TRUE(audio.PlayEvent("game/hero/step", 1, {}, &once) && once->IsPlaying());

    audio.LimitEvents(true, 0); // until the next update
    audio.Update();
    EXPECT_TRUE(step.Play() && step.Stop() && step.Play()); // a stopped event gets a new instance
    EXPECT_FALSE(step.Play());
    audio.Update();
    EXPECT_TRUE(step.Play());
}

TEST_F(EventTest, UpdateAllocatesNothing) {
    for (int i = 0; i < 200; ++i) {
        IAudioEvent &fire = Make("place/fire");
        fire.SetDistanceCull(true);
        fire.Set3DAttributes({float(i % 20), 0, 0}, {});
    }
    const common::Held<IReverb> reverb(audio.CreateReverb("cellar"));
    audio.PlayEvent("game/bad/beyond", 1, {});
    // Each update can pass one of the four channels to a louder loop. OpenAL Soft 1.24 allocates memory for that.
    for (int i = 0; i < 4; ++i) audio.Update();
    const size_t before = tests::heapCalls;
    for (int i = 0; i < 10; ++i) audio.Update();
    EXPECT_EQ(tests::heapCalls, before);
    EXPECT_EQ(audio.GetFModSystem()->GetChannelsPlaying(), 4);
}

TEST_F(EventTest, ReportsPlayingEventsAndMemory) {
    EXPECT_FALSE(audio.PrintPlayingEvents(0));
    audio.RecordSoundPath(true);
    for (const char *name : {"vital", "hero/step", "vital"}) Play(name);
    EXPECT_FALSE(audio.PrintPlayingEvents(4));
    EXPECT_TRUE(audio.PrintPlayingEvents(3) && log.Has("* Audio playing 3 *") && log.Has("game/vital, 2"));
    EXPECT_EQ(audio.GetSoundPathCount(), 2u);
    EXPECT_STREQ(audio.GetSoundPathPlayed(1), "game/hero/step");
    EXPECT_EQ(audio.GetSoundPathPlayed(2), nullptr);
    audio.PrintMemoryStatus();
    EXPECT_TRUE(log.Has("******FMOD memory used: 0.0732") && log.Has("sound\\game.fev, 7 events : 0.07"));
    audio.StopGroup("steps");
    audio.FreeAllEventData();
    EXPECT_EQ(audio.GetFModSystem()->GetMemorySize(), 9600u * 4);

    folder.Write("any.fev", std::string(1, '\0'));
    audio.LoadEvents("any.fev");
    EXPECT_TRUE(audio.SetCueParameter("any", 1));
    audio.StopGroup("Master");
    for (int i = 0; i < 120; ++i) audio.PlayEvent(("any/" + std::to_string(i)).c_str(), 1, {});
    EXPECT_EQ(audio.GetSoundPathCount(), 100u);
}

TEST_F(EventTest, CuesAreSharedAndFollowTheMusicVolume) {
    audio.SetGroupVolume("Master", 0);
    audio.SetMusicVolume(0.5f);
    audio.SetCueParameter("level", 0.5f);
    ICueMusic *theme = audio.GetCue("theme"), *other = audio.GetCue("theme");
    theme->SetActive(true);
    EXPECT_TRUE(audio.PlayCue("theme"));
    RenderSound(1.5);
    const RecordedSound recorded = RenderSound(1);
    EXPECT_NEAR(recorded.Frequency(), 300, 1);
    EXPECT_NEAR(recorded.Peak(), 0.125, 1e-3);
    audio.StopCue("theme");
    EXPECT_FALSE(theme->IsActive());

    theme->SetActive(true);
    other->SetActive(true);
    theme->Release();
    audio.EndFrame();
    EXPECT_TRUE(other->IsActive());
    other->Release();
    audio.StopUnusedCues();
    EXPECT_EQ(RenderSettledSound().Peak(), 0);

    audio.SetCueParameter("level", 7);
    EXPECT_EQ(audio.GetMusicParameter("level"), 1);
    EXPECT_EQ(audio.GetMusicParameter("Level"), 0);
    EXPECT_FALSE(audio.SetCueParameter("Level", 1));
    ICueMusic *fanfare = audio.GetCue("end/fanfare");
    fanfare->SetActive(true);
    RenderSound(0.5);
    fanfare->Release();
    audio.PlayCue("end/fanfare"); // continues, and does not start again
    audio.EndFrame();
    EXPECT_NEAR(RenderSound(2).Trimmed().Seconds(), 0.5, 0.001);
    EXPECT_FALSE(audio.PlayCue("none"));
    EXPECT_TRUE(log.Has("[ERROR] Cue not found: none"));

    std::string names;
    audio.EnumerateCues([&](const char *name, int id) { return (names += name + std::to_string(id)).size(); });
    EXPECT_EQ(names, "theme0end/fanfare1");
}

TEST_F(EventTest, UnloadsAProjectWhileItsCuePlays) {
    folder.Write("music.fev", EventProjectFile{.name = "music", .cues = {{"tune", "sound/tone.wav"}}}.Bytes());
    for (int round = 0; round < 2; ++round) {
        audio.LoadEvents("music.fev");
        audio.PlayCue("tune");
        EXPECT_GT(RenderSound(0.1).Peak(), 0.4);
        EXPECT_TRUE(audio.UnloadEvents("music.fev"));
        EXPECT_EQ(RenderSettledSound().Peak(), 0);
    }
    EXPECT_FALSE(audio.UnloadEvents("music.fev"));
}

TEST_F(EventTest, ReverbsAffectEventsAndSoundsButNotMusic) {
    EXPECT_EQ(MeasureEcho(), 0);
    EXPECT_TRUE(audio.SetGlobalReverb("cellar"));
    const double cave = MeasureEcho();
    EXPECT_GT(cave, 0.01);
    EXPECT_TRUE(audio.SetGlobalReverbByIndex(1));
    EXPECT_LT(MeasureEcho(), cave / 4);
    EXPECT_FALSE(audio.SetGlobalReverbByIndex(23) || audio.SetGlobalReverbByIndex(-1) || audio.SetGlobalReverb("none"));

    audio.SetGlobalReverbByIndex(8);
    RenderSound(8);
    audio.PlayCue("end/fanfare");
    EXPECT_NEAR(RenderSound(2).Trimmed().Seconds(), 1, 0.001);
    const common::Held<ISound> sound(audio.CreateSound("sound/tone.wav", kSound2D, GroupType::Scene));
    sound->PlaySound();
    EXPECT_GT(RenderSound(2).Trimmed().Seconds(), 1);
    EXPECT_TRUE(audio.SetGlobalReverb(""));
    EXPECT_EQ(MeasureEcho(), 0);
}

TEST_F(EventTest, FirstSoundOfASceneHasReverb) {
    audio.SetGlobalReverb("cellar");
    audio.PlayEvent("game/hero/step", 1, {});
    RenderSound(0.25);
    const double first = RenderSound(0.5).Peak();
    EXPECT_NEAR(MeasureEcho() / first, 1, 0.01);
}

// The mixer aborts the program if it gets invalid reverb settings.
TEST_F(EventTest, FadesBetweenAllReverbPresets) {
    Play("hero/far/run");
    for (int from = 0; from < 23; ++from)
        for (const int to : {4, (from + 5) % 23}) {
            audio.SetGlobalReverbByIndex(from);
            RenderSound(0.4);
            audio.SetGlobalReverbByIndex(to);
            EXPECT_GT(RenderSound(0.4).Peak(), 0.1);
        }
}

TEST_F(EventTest, PlacedReverbsFadeWithDistance) {
    const char *name = nullptr;
    EXPECT_TRUE(audio.GetReverbCount() == 2 && audio.GetReverbName(1, name) && name == std::string("cell"));
    EXPECT_EQ(audio.CreateReverb("none"), nullptr);
    IReverb *reverb = audio.CreateReverb("cellar");
    auto echoAt = [&](float x) {
        EXPECT_EQ(reverb->Set3DAttributes({x, 0, 0}, 10, 20), 0);
        return MeasureEcho();
    };
    const double full = echoAt(9);
    EXPECT_GT(full, 0.01);
    EXPECT_NEAR(echoAt(15) / full, 0.5, 0.03);
    EXPECT_EQ(echoAt(21), 0);
    reverb->SetActive(false);
    EXPECT_EQ(echoAt(0), 0);
    reverb->SetActive(true);
    audio.SetGlobalReverb("cell");
    EXPECT_NEAR(echoAt(0) / full, 1, 0.03);
    EXPECT_NE(reverb->Set3DAttributes({NAN, 0, 0}, 1, 2), 0);
    reverb->Release();
    EXPECT_LT(MeasureEcho(), full / 4);
}

} // namespace
} // namespace kivo::audio
