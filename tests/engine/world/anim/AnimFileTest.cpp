/*
 * Builds animation files in memory, writes them to disk or reads them directly, and checks the
 * keys, events and descriptions that come out. Many tests go through a player and compare the
 * place of a bone with the keys of kWalk, so a wrong offset or conversion shows up as a wrong
 * position. Files with separate clips load their keys through GisLoader in the background, and
 * ApplyCompleted must run before the finished keys count as resident. The .ags file beside an
 * animation adds groups, sequences, events and transitions.
 */
#include "engine/world/anim/GisLoader.h"
#include "tests/support/Misspellings.h"
#include "tests/support/world/AnimFixture.h"

namespace kivo::tests {
namespace {

using namespace world;
using AnimFiles = AnimTest;

// At 250 ms the hip is at z 2, halfway to its second key. The spine sits at y 1, is turned by 45
// degrees and doubles the size. The arm, one unit along x, therefore ends at (2 cos 45°, 1 + 2 sin
// 45°, 2), which is (1.414, 2.414, 2).
const Clip kWalk = {"walk",
                    {0, 500, 1000},
                    {{"Hip", {.positions = {{0, 0, 0}, {0, 0, 4}, {0, 0, 10}}}},
                     {"spine", {{{0, 1, 0}}, {{}, Turn(kZ, kQuarterTurn), {}}, {{2, 2, 2}}}},
                     Stay("arm", {1, 0, 0}),
                     Stay("leg", {0, -1, 0})}};

// The four clips differ in name alone. Their order gives the indices used below: idle 0, walk 1,
// run 2 and jump 3.
AnimFile Separate(uint32_t version = 0x60001) {
    AnimFile file = {.version = version, .isSeparate = true};
    for (const char *name : {"idle", "walk", "run", "jump"}) file.clips.push_back({name, kWalk.times, kWalk.tracks});
    return file;
}

TEST_F(AnimFiles, AllVersionsPlayTheSame) {
    // Pairs of a file version and the pack flags to write it with.
    const std::pair<uint32_t, uint8_t> forms[] = {
        {0x30000, 0}, {0x30001, 0}, {0x30002, 0},  {0x30003, 0},   {0x30004, 0}, {0x40000, 0},
        {0x40001, 0}, {0x40003, 0}, {0x40004, 0},  {0x1040004, 0}, {0x40005, 0}, {0x50000, 0},
        {0x50001, 6}, {0x50002, 6}, {0x50003, 14}, {0x4050004, 2}, {0x60000, 6}, {0x60001, 14}};
    for (const auto &[version, packFlags] : forms) {
        SCOPED_TRACE(testing::Message() << std::hex << version);
        Use({.clips = {kWalk, kWalk}, .version = version, .packFlags = packFlags});
        // Plays the second clip, so a reader that misjudges where the first one ends fails here.
        ASSERT_TRUE(player.PlayAnimation(1));
        EXPECT_NEAR(player.GetAnim(1)->length, 1000, 0.01);
        player.SetTime(250);
        EXPECT_THAT(Place(kArm), IsNear({1.414f, 2.414f, 2}, 0.01f));
    }
}

TEST_F(AnimFiles, EulerKeysInterpolateEachAngle) {
    // The angle runs through a full turn, whose two ends are the same orientation. Blending those
    // as quaternions would not move the bone at all, while blending the angle gives half a turn at
    // 500 ms and puts the arm at x -1.
    Use({{{"spin", {0, 1000}, {{"spine", {.rotations = {{0, 0, 0}, {0, 0, 4 * kQuarterTurn}}, .eulerOrder = 1}}}}}});
    Play("spin");
    player.SetTime(500);
    EXPECT_THAT(Place(kArm), IsNear({-1, 0, 0}));
}

TEST_F(AnimFiles, ResamplesBonesWithTheirOwnKeyTimes) {
    // The hip's positions are the squares 0, 1, 4, 9 and 16, which makes a curve easy to tell from
    // straight lines.
    const auto data = LoadAnims({{{"a",
                                   {},
                                   {{"hip", {.positions = {{0}, {1}, {4}, {9}, {16}}}, {0, 100.2f, 200, 300, 400}},
                                    {"leg", {.positions = {{0}, {1}, {2}}}, {0, 100.7f, 150}}}}}});
    // The clip gets one list of times for both bones. The leg's 100.7 is so close to the hip's
    // 100.2 that they become one key.
    const SkelAnimation &anim = data->GetAnim(0);
    EXPECT_THAT(std::vector(anim.keyTimes.GetKeys().begin(), anim.keyTimes.GetKeys().end()),
                testing::ElementsAre(0, 100.2f, 150, 200, 300, 400));
    TransInfo hip, leg;
    // Key 2 of the common list is 150 ms, about halfway between the hip's second and third keys,
    // and 1.5 squared is 2.25.
    AnimKeys::Sampler(*anim.keys, {2, 0}).Sample(0, hip);
    // Halfway between 300 and 400 ms the leg is past its last key at 150 ms, so it keeps the
    // position of that key.
    AnimKeys::Sampler(*anim.keys, {4, 0.5f}).Sample(1, leg);
    EXPECT_NEAR(hip.position.x, 2.25f, 0.01f); // linear interpolation would give 2.5
    EXPECT_EQ(leg.position.x, 2);
}

TEST_F(AnimFiles, RefusesInvalidFiles) {
    const auto with = [](uint32_t version) { return AnimFile{{kWalk}, version}.Bytes(); };
    const auto changed = [](auto change) {
        AnimFile file = {{kWalk}};
        change(file.clips[0]);
        return file.Bytes();
    };
    std::string noStride = Separate().Bytes();
    // Both replacements put in as many bytes as they take out, so the rest of the file stays where
    // it was.
    noStride.replace(8, 2, "\xFF\xFF").replace(18, 4, 4, '\0');
    // The file name is passed to Read, so it must appear in the messages. The version 0x5060001
    // differs from a supported one just in its top byte and is refused for that. A single missing
    // byte at the end is enough to refuse a file.
    const std::pair<std::string, const char *> cases[] = {
        {with(0x60001).substr(0, 39), "Bad format in skeletal animation file bad.gis!"},
        {"RGIM" + with(0x60001).substr(4), "Bad format"},
        {with(0x5060001), "file bad.gis version is not suitable for current branch!"},
        {with(0x1FFFF), "file bad.gis version too old!"},
        {with(0x60002), "file bad.gis version too new!"},
        {with(0x20000), "gis version too old!"},
        {with(0x60001).substr(0, with(0x60001).size() - 1), "Bad format"},
        {noStride, "Bad format"},
        {changed([](Clip &clip) {
             // Key times must not run backwards.
             clip.times = {0, 700, 500};
         }),
         "Bad format"},
        {changed([](Clip &clip) { clip.tracks[0].keys.positions[1].x = NAN; }), "Bad format"},
        {changed([](Clip &clip) { clip.tracks.resize(256); }), "Bad format"},
    };
    for (const auto &[bytes, line] : cases) {
        log.Clear();
        EXPECT_FALSE(GisFile().Read({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, "bad.gis"));
        EXPECT_TRUE(log.Has(line)) << line;
    }
    EXPECT_FALSE(SkelAnimsDataMgr::Instance().Load("none.gis"));
    EXPECT_TRUE(log.Has("Skeletal animation file none.gis is not found!"));
    // The animation itself is fine here, but a description that is no valid XML makes the whole
    // load fail.
    folder.Write("broken.ags", "<a");
    EXPECT_FALSE(LoadAnims({{kWalk}}, "broken"));
    EXPECT_TRUE(log.Has("ags file broken.ags open failed"));
}

TEST_F(AnimFiles, ConvertsTheMatricesOfTheOldestVersion) {
    // A file without clips is enough, as the matrices are stored apart from them.
    const std::string bytes = AnimFile{.version = 0x20001}.Bytes();
    GisFile file;
    ASSERT_TRUE(file.Read({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, "old.gis"));
    EXPECT_THAT(file.inverseBindMatrices.at(0).GetRow(0), IsNear({-1, 0, 0}));
}

TEST_F(AnimFiles, OldVersionsKeepEventsAndOnlyVersion4PivotTracks) {
    Clip clip = kWalk;
    // The number is the index of a key, so "hit" falls on key 1 at 500 ms. A prefix "morph:" in
    // either case makes a morph trigger instead of an event. Key 9 does not exist, so its cue is
    // dropped. The cue on the last key shows up as "end", which leaves two events.
    clip.cues = {{0, "MORPH: left"}, {1, "hit"}, {2, "stop"}, {9, "nowhere"}};
    clip.pivotTrack = LineTrack({}, {0, 0, 5});
    for (const uint32_t version : {0x40003, 0x2040004}) {
        const auto data = LoadAnims({{clip}, version});
        const AnimTriggerContainer &list = data->GetAnimEvents(0);
        ASSERT_EQ(list.events.size(), 2u);
        EXPECT_EQ(list.FindEvent("hit")->time, 500);
        EXPECT_EQ(list.events[1].name, "end");
        EXPECT_EQ(list.morphTriggers.at(0).name, "left");
        EXPECT_TRUE(data->GetAnim(0).HasPivotMotion());
    }
    const auto data = LoadAnims({{clip, clip}});
    EXPECT_FALSE(data->GetAnim(1).pivotTrack);
    EXPECT_EQ(data->GetAnimEvents(1).FindEvent("end")->time, 1000);
}

TEST_F(AnimFiles, ReadsSegmentsGroupsAndTransitions) {
    // Mixes valid entries with ones that name a missing clip, group or segment. "WALK" does not
    // match "walk", so the segment "lost" does not exist either. Each bad entry must be left out
    // alone, without losing its neighbours.
    folder.Write("hero.ags", R"(<Kivo><InitPlayAnim AnimName="run"/>
        <AnimationSegments><half Anim_name="walk" End_time="500"/><lost Anim_name="WALK"/></AnimationSegments>
        <AnimationGroups><G Name="both"><A Name="walk" SyncTo="1" SpeedRate="3"/><A Name="fly"/><A Name="run" Priority="2"/></G>
        </AnimationGroups>
        <AnimationSequences><S Name="show"><I Name="both" IsGroup="true" TransitTimeLength="9"/><I Name="x" IsGroup="true"/>
          <I Name="half" IsAnimSegment="true" TransitType="3" TransitTimeLength="9"/><I Name="lost" IsAnimSegment="true"/>
          <I Name="swim"/></S></AnimationSequences>
        <AnimationEventTracks Version="2"><EventTrack_run><Event Name="step" TimeRatio="0.25">
          <T Type="1" KeyIdx="1" Morph="left"/></Event></EventTrack_run></AnimationEventTracks>
        <TransitInfo><walk TransitTime="200" run="9,150" jump="7"/><run><walk/><jump transit_type="7"/></run></TransitInfo>
        </Kivo>)");
    const auto data = LoadAnims({Separate().clips}, "hero");
    const AgsFile &extras = data->GetAgsFile();
    EXPECT_EQ(extras.initAnim, 2);
    ASSERT_EQ(extras.groups.at(0).members.size(), 2u);
    // A member that is synchronized with another one ignores its own SpeedRate of 3.
    EXPECT_EQ(extras.groups[0].members[0].speedRate, 1);
    EXPECT_EQ(extras.groups[0].members[1].priority, 2);
    const std::vector<AnimSeqItem> &items = extras.seqs.at(0).items;
    ASSERT_EQ(items.size(), 2u);
    // The first item gives a length but no TransitType, so its 9 is not used. The second one has
    // both.
    EXPECT_EQ(items[0].transition.time, -1);
    EXPECT_EQ(items[1].transition.time, 9);
    for (const char *line : {"Invalid animation fly in animation group both!", "Invalid animation group x in",
                             "Invalid animation in animation sequence show!", "Invalid animation swim in"})
        EXPECT_TRUE(log.Has(line)) << line;
    // A ratio of 0.25 in a clip of 1000 ms.
    EXPECT_EQ(data->GetAnimEvents(2).events.at(0).time, 250);
    EXPECT_EQ(data->GetAnimEvents(2).morphTriggers.at(0).keyIndex, 1);
    EXPECT_EQ(data->GetAnim(1).transitTime, 200);
    const auto transit = [&](uint16_t from, uint16_t to) {
        return std::pair(int(extras.GetTransit(from, to)->type), int(extras.GetTransit(from, to)->time));
    };
    // From walk to run the attribute "9,150" gives type and time. The empty element from run to
    // walk gets type 3 and 300 ms, while a transit_type of 7 becomes 0.
    EXPECT_THAT((std::vector{transit(1, 2), transit(2, 1), transit(2, 3)}),
                testing::ElementsAre(std::pair(9, 150), std::pair(3, 300), std::pair(0, 300)));
    // The attribute jump="7" has no time, so it makes no transition.
    EXPECT_FALSE(extras.GetTransit(1, 3));
}

TEST_F(AnimFiles, LogsMistakesInDescriptions) {
    AnimFile right = Separate();
    const std::string first = right.clips[0].name, second = right.clips[1].name;
    // Uses the test helpers for each kind of description, so that the misspelled copies below
    // reach many names.
    right.AddEvents(first, {{"step", 20, "feet"}}, {{"left", 1}})
        .AddSegment("half", first, 0, 500)
        .AddGroup("both", {{{"Name", first}, {"Priority", 1}, {"Weight", 1.f}, {"Loop", true}, {"StartTime", 1.f}}})
        .AddSequence("show", {{{"Name", first}, {"SpeedRate", 1.f}, {"Duration", 1.f}, {"TransitType", 3}}})
        .AddTransit(first, second, 3, 300);
    const auto load = [&](const std::string &name, const BinaryXmlNode &extras) {
        folder.Write(name + ".ags", EncodeTextXml(extras));
        // Clears the log after writing, so that the checks see just the lines of this load.
        log.Clear();
        LoadAnims({right.clips}, name);
    };
    load("right", right.extras);
    // The correct file has to load without a warning, or the warnings below would prove nothing.
    EXPECT_FALSE(log.Has("right.ags: "));
    int number = 0;
    for (const auto &[root, warning] : GetMisspelledCopies(
             right.extras, {"EventTrack_" + first, "Event", "Morph", "half", "List", "Entry", first, second})) {
        // A new name for each copy keeps a file loaded earlier from being shared, and ties the
        // warning to its copy.
        const std::string name = "slip" + std::to_string(number++);
        load(name, root);
        EXPECT_TRUE(log.Has("Ags file " + name + ".ags: " + warning)) << warning;
    }
    // Guards against a loop that passes because it had few or no copies to check.
    EXPECT_GT(number, 40);
}

TEST_F(AnimFiles, AddingAnEventDoesNotChangeListsInUse) {
    const auto data = LoadAnims({{kWalk}});
    // Refers to the list from before the changes. It must stay readable and keep its two events,
    // as a player may be going through it.
    const AnimTriggerContainer &old = data->GetAnimEvents(0);
    data->AddAnimCue(0, 300, "drum");
    // The same name again moves the event from 300 to 400 ms instead of adding another, so the new
    // list has three.
    data->AddAnimCue(0, 400, "drum");
    EXPECT_EQ(old.events.size(), 2u);
    EXPECT_EQ(data->GetAnimEvents(0).events.size(), 3u);
    EXPECT_EQ(data->GetAnimEvents(0).events[1].time, 400);
}

TEST_F(AnimFiles, ANewEventTimeKeepsTheGroup) {
    const auto data = LoadAnims(AnimFile{{kWalk}}.AddEvents("walk", {{"step", 20, "feet"}, {"turn", 60}}));
    // "step" moves from 20 to 60, where "turn" already is, and has to be sorted in behind it.
    data->AddAnimCue(0, 60, "step");
    const std::vector<AnimEvent> &events = data->GetAnimEvents(0).events;
    ASSERT_EQ(events.size(), 2u);
    EXPECT_EQ(events[0].name, "turn");
    EXPECT_EQ(events[1].name, "step");
    EXPECT_EQ(events[1].groupName, "feet");
    EXPECT_EQ(events[1].time, 60);
}

TEST_F(AnimFiles, LoadsSeparateAnimationsOnFirstUse) {
    // Matches the beginning of "jump", so that clip is resident from the start along with idle.
    g_worldSettings.highPriorityAnimNames = {"ju"};
    for (const uint32_t version : {0x60000, 0x60001}) {
        Use(Separate(version));
        SkelAnimsData &data = player.GetRig().GetSet(0);
        // Shows one mark per clip in the order of Separate: "x--x" means that idle and jump have
        // their keys.
        const auto resident = [&] {
            std::string marks;
            for (uint16_t anim = 0; anim < 4; ++anim) marks += data.IsAnimResident(anim) ? 'x' : '-';
            return marks;
        };
        EXPECT_EQ(resident(), "x--x");

        const AnimPlayRequest both[] = {{.anim = 1}, {.anim = 2}};
        player.PlayRequests(both);
        player.Update(true, placement);
        // The keys of both layers are still on their way, so the pose has to stay due until they
        // arrive.
        EXPECT_TRUE(player.IsPoseDue());
        while (resident() != "xxxx") GisLoader::Instance().ApplyCompleted(), std::this_thread::yield();
        Frames(4);
        // The hip's middle key, at 500 ms.
        EXPECT_THAT(Local(kHip), IsNear({0, 0, 4}));
        Frames(250);
        EXPECT_EQ(resident(), "xxxx") << "layers are in use too";

        Play("idle");
        data.SetCacheMode(2, AnimCacheMode::UntilUsed);
        // After this many frames without use the keys of walk are dropped. Those of run stay
        // because of their cache mode.
        Frames(250);
        EXPECT_EQ(resident(), "x-xx");
        // An explicit release ignores priority and cache mode and spares just the clip that is
        // playing.
        data.ReleaseAnimKeys();
        EXPECT_EQ(resident(), "x---");
        // Sampling a clip without keys has to load them at once. At 750 ms the hip is halfway
        // between z 4 and z 10.
        EXPECT_THAT(player.SampleBoneAt(3, kHip, 750, false)->position, IsNear({0, 0, 7}));
    }
}

TEST_F(AnimFiles, ReleasedKeysAreLoadedAgain) {
    // Without asynchronous loading the keys must come back during the calls below, which do not
    // wait for the loader.
    g_worldSettings.asyncAnimationLoading = false;
    for (const uint32_t version : {0x40005, 0x50004}) {
        // Takes just the clips of Separate, so the keys are part of the main file here.
        Use({Separate().clips, version});
        player.GetRig().GetSet(0).ReleaseAnimKeys();
        Play("run");
        Frames(5);
        EXPECT_THAT(Local(kHip), IsNear({0, 0, 4}));
    }
}

TEST_F(AnimFiles, LogsAMissingAnimationOnce) {
    auto data = LoadAnims(Separate(), "hero");
    // Each separate clip is a file of its own in the folder "hero_gis".
    std::filesystem::remove(folder.Path() / "hero_gis/run.gis");
    data->EnsureAnimResident(2, true);
    while (!log.Has("load [hero.gis] failed")) std::this_thread::yield();
    log.Clear();
    // Asks for the broken clip again and then for a good one. Once the good one has arrived, a
    // second failure would be expected in the log.
    data->EnsureAnimResident(2, true);
    data->EnsureAnimResident(1, true);
    while (!data->IsAnimResident(1)) GisLoader::Instance().ApplyCompleted(), std::this_thread::yield();
    data->EnsureAnimResident(3, true);
    // Drops the data while a load may still be under way. Stop comes before the last check, so the
    // loader cannot add a line after it.
    data.reset();
    GisLoader::Instance().Stop();
    EXPECT_FALSE(log.Has("failed"));
}

TEST_F(AnimFiles, SharesFiles) {
    const auto data = LoadAnims({{kWalk}}, "a/hero");
    // Both kinds of slash must lead to the same shared object.
    EXPECT_EQ(SkelAnimsDataMgr::Instance().Load("a\\hero.gis"), data);
}

} // namespace
} // namespace kivo::tests
