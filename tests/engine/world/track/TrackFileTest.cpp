/*
 * Checks tracks that play keys from files: loading, refusing bad input, sharing, editing, saving
 * and shutting down. Most expectations derive from one crane with three segments, each moving
 * relative to the one before it. The factory creates tracks on top of data held by the cache, so
 * tracks of the same file see each other's edits until the last of them is gone. Tests that need
 * independent data load the same content under different names.
 */
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackSampled.h"
#include "tests/engine/world/track/TrackFixture.h"

#include <thread>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

// A hand that slides along an arm. The arm rotates about Z, on a base that moves up.
const TrackFile kCrane = {
    .name = "crane",
    .times = {0, 1000, 2000},
    .segments = {{.positions = {{}, kZ, kZ * 2}},
                 {.rotations = {{}, {0, 0, kQuarterTurn}, {0, 0, 2 * kQuarterTurn}}, .eulerOrder = 1},
                 {.positions = {kX, kX * 2, kX * 3}, .scales = {{2, 2, 2}}}}};

class TrackFileTest : public TrackTest {
protected:
    static std::vector<float> KeyTimes(const ITrack &track) {
        std::vector<float> times;
        for (int key = 0; key < track.GetKeyCount(); ++key) times.push_back(track.GetKeyTime(key));
        return times;
    }
    std::string Statistics() {
        utils::XmlDoc doc;
        doc.CreateRoot("root");
        world.OutputDebugStatus(doc, 1);
        return doc->GetXmlText();
    }

    TrackDataMgr &cache = TrackDataMgr::Instance();
};

TEST_F(TrackFileTest, PlaysAllSegments) {
    Track track = Load(kCrane);
    EXPECT_EQ(factory.GetTrackCount(), 3);
    const float diagonal = 1.5f * std::sqrt(0.5f);
    // Halfway to the second key, the hand is 1.5 along an arm turned by 45 degrees, and the base
    // is at a height of 0.5.
    EXPECT_THAT(At(*track, 500).position, IsNear({diagonal, diagonal, 0.5f}));
    EXPECT_THAT(At(*track, 2000).position, IsNear({-3, 0, 2}));
    // 3000 ms wraps to 1000 ms. There the hand is at 2 and its scale of 2 adds another 2 for the
    // point, so the quarter turn gives y = 4.
    EXPECT_THAT(At(*track, 3000).TransformPoint(kX), IsNear({0, 4, 1}));
    math3d::Matrix key;
    track->GetKeyTransform(key, 1);
    EXPECT_THAT(key.GetRow(3), IsNear({0, 2, 1}));

    track->SetSpeed(5);
    track->SetReverse(true);
    track->SetLoop(false);
    // Five frames at speed 5 go back 2500 ms, more than the whole file, so the track stops at its
    // start.
    EXPECT_THAT(After(*track, 5).position, IsNear(kX));
    track->ScaleOffset(2);
    EXPECT_THAT(At(*track, 1000).position, IsNear({0, 4, 2}));
    track.reset();
    EXPECT_EQ(factory.GetTrackCount(), 0);
}

TEST_F(TrackFileTest, SupportsPingPong) {
    TrackFile file = kCrane;
    file.playMode = 1;
    const Track track = Load(file);
    EXPECT_EQ(track->GetDuration(), 4000);
    // The way back takes as long as the way there, so 3000 ms shows the same placement as 1000 ms.
    EXPECT_THAT(At(*track, 3000).position, IsNear({0, 2, 1}));
    EXPECT_THAT(At(*track, 4000).position, IsNear(kX));
    file.times = {0, 10, 20};
    EXPECT_THAT(At(*Load(file), 20).position, IsNear({-3, 0, 2}));
}

TEST_F(TrackFileTest, TheOldVersionAccumulatesAllAxesOrNone) {
    TrackFile file = kCrane;
    file.accumulate = 1;
    EXPECT_EQ(Load(file)->GetAccumulate(), 1);
    file.version = 0x10000;
    // A file of version 0x10000 stores just yes or no here, and a 1 becomes the flags for all
    // three axes. Version 0x10001 keeps the number as it is.
    EXPECT_EQ(Load(file)->GetAccumulate(), 0xB007);
    file.accumulate = 0;
    EXPECT_EQ(Load(file)->GetAccumulate(), 0);
}

TEST_F(TrackFileTest, RefusesInvalidFiles) {
    const auto changed = [](auto change) {
        TrackFile file = kCrane;
        change(file);
        return file.Bytes();
    };
    const char *bad = "Bad format in track file bad.trk!";
    const struct {
        std::string bytes;
        const char *error;
        bool isSilent = false; // the factory logs no error
    } cases[] = {
        {"XTRK" + kCrane.Bytes().substr(4), bad, true},
        {changed([](TrackFile &f) { f.version = 0xFFFF; }), "Track file bad.trk version too old!", true},
        {changed([](TrackFile &f) { f.version = 0x10002; }), "Track file bad.trk version too new!", true},
        {changed([](TrackFile &f) { f.type = 9; }), bad, true},
        {changed([](TrackFile &f) { f.type = 7; }), bad, true},
        {changed([](TrackFile &f) { f.segments = {}; }), bad},
        {changed([](TrackFile &f) { f.segments.resize(256); }), bad},
        {changed([](TrackFile &f) { f.segments = {{}}, f.times = {}; }), bad},
        {changed([](TrackFile &f) {
             f.times = {0, 9, 8};
         }),
         bad},
        {changed([](TrackFile &f) {
             f.times = {0, NAN, 8};
         }),
         bad},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        folder.Write("bad.trk", c.bytes);
        log.Clear();
        EXPECT_FALSE(factory.LoadTrack("bad.trk"));
        // The factory goes first, because the cache logs the error in the silent cases too and
        // would hide the difference.
        EXPECT_EQ(log.Lines().empty(), c.isSilent);
        EXPECT_FALSE(cache.Load("bad.trk"));
        EXPECT_TRUE(log.Has(c.error));
    }
    // Drops one byte at a time, down to an empty input. A shortened file must be refused as a
    // whole, wherever it ends.
    for (std::string cut = kCrane.Bytes(); !cut.empty();) {
        cut.pop_back();
        EXPECT_FALSE(TrackData().Parse({reinterpret_cast<const uint8_t *>(cut.data()), cut.size()}, "cut"));
    }
    EXPECT_FALSE(factory.LoadTrack("none.trk") || world.LoadTrack(nullptr));
    EXPECT_TRUE(log.Has("Track file none.trk is not found!"));

    // 255 segments are still allowed, while the 256 above are not. The name is the one that has
    // just failed, so a new attempt must read the file again.
    folder.Write("bad.trk", changed([](TrackFile &f) { f.segments.resize(255); }));
    EXPECT_TRUE(factory.LoadTrack("bad.trk")) << "no failure is remembered";
}

TEST_F(TrackFileTest, TracksOfOneFileShareTheirData) {
    folder.Write("a/crane.trk", kCrane.Bytes());
    // Both spellings of the path must lead to the same entry, which the reference count of 2 below
    // confirms.
    TrackPtr first = factory.LoadTrack("a/crane.trk"), second = factory.LoadTrack("a\\crane.trk");
    EXPECT_THAT(Statistics(),
                testing::ContainsRegex("<Render>.*<TrackDataMgr>.*<TrackData name=.a.crane.trk. mem_size=." +
                                       std::to_string(kCrane.Bytes().size()) + ". ref_count=.2. version=.65537."));
    // Places the second track between the last two keys before the first track removes the last
    // one from their common data.
    At(*second, 1900);
    first->RemoveKey(2);
    first.reset();
    EXPECT_EQ(second->GetKeyCount(), 2);
    EXPECT_THAT(At(*second, 1900).position, IsNear({0, 2, 1})) << "behind what is now the last key";
    second.reset();
    EXPECT_THAT(Statistics(), testing::Not(testing::HasSubstr("crane")));
    // The removed key is back, because the edit was in memory and went away with the last track.
    EXPECT_EQ(factory.LoadTrack("a/crane.trk")->GetKeyCount(), 3);

    const TrackDataPtr empty = cache.CreateEmpty(), next = cache.CreateEmpty();
    EXPECT_THAT(empty->GetName().c_str(), testing::MatchesRegex("<empty_track_[0-9]{6}>"));
    EXPECT_NE(empty, next);
}

TEST_F(TrackFileTest, ThreadsMayShareData) {
    folder.Write("crane.trk", kCrane.Bytes());
    const auto work = [&] {
        // Each round drops its track at once, so the shared data may be freed by one thread just
        // as the other asks for it.
        for (int i = 0; i < 500; ++i) EXPECT_EQ(factory.LoadTrack("crane.trk")->GetKeyTime(2), 2000);
    };
    std::jthread loader(work);
    work();
}

TEST_F(TrackFileTest, ANewKeyDoesNotChangeTheMovement) {
    const Track track = Load(kCrane), untouched = Load(kCrane);
    EXPECT_EQ(track->AddKey(1500), 2);
    EXPECT_EQ(track->AddKey(9000), 4);
    EXPECT_EQ(track->AddKey(250), 1);
    // Refused are times that already have a key, negative ones, and those that are not finite or
    // too large.
    for (float refused : {250.f, 0.f, -5.f, NAN, INFINITY, 3e38f}) EXPECT_EQ(track->AddKey(refused), std::nullopt);
    EXPECT_EQ(KeyTimes(*track), (std::vector<float>{0, 250, 1000, 1500, 2000, 9000}));
    EXPECT_EQ(track->GetDuration(), 9000);
    // The untouched track would loop after 2000 ms, so its time is capped there. The edited one
    // rests from 2000 to 9000 ms, as the key added at the end repeats the last placement.
    for (float time : {100.f, 700.f, 1200.f, 1800.f, 8000.f})
        EXPECT_THAT(At(*track, time).position, IsNear(At(*untouched, std::min(time, 2000.f)).position)) << time;
    // The index is that of the last key at or before the time. For 1499 that is key 2, at 1000 ms,
    // and times before the start or NaN give key 0.
    for (auto [time, key] : {std::pair{-1.f, 0}, {NAN, 0}, {250.f, 1}, {1499.f, 2}, {1e9f, 5}})
        EXPECT_EQ(track->GetKeyIndex(time), key) << time;
}

TEST_F(TrackFileTest, TheDurationFollowsTheLastKey) {
    TrackFile file = kCrane;
    file.playMode = 1;
    const Track track = Load(file);
    // Key 0 exists, but it can be neither removed nor moved. 65537 would become 1, a valid key, if
    // the index were cut to 16 bits.
    for (int missing : {-1, 0, 3, 65537}) {
        track->RemoveKey(missing);
        EXPECT_FALSE(track->SetKeyTime(missing, 500));
    }
    EXPECT_FALSE(track->SetKeyTime(1, 2000) || track->SetKeyTime(2, INFINITY));
    // A factor must be positive, and the scaled times must still fit a float: 2000 * 1e38 does
    // not.
    for (float factor : {0.f, -1.f, NAN, 1e38f}) track->ScaleKeyTimes(factor);
    EXPECT_EQ(KeyTimes(*track), kCrane.times);

    EXPECT_TRUE(track->SetKeyTime(2, 4000));
    track->ScaleKeyTimes(2);
    EXPECT_THAT(At(*track, 8000).position, IsNear({-3, 0, 2}));
    track->RemoveKey(2);
    // The last key is now at 2000 ms, so there and back take 4000 ms. The time, which was 8000, is
    // pulled back to that.
    EXPECT_EQ(std::pair(track->GetDuration(), track->GetTime()), std::pair(4000.f, 4000.f));
    EXPECT_THAT(At(*track, 2000).position, IsNear({0, 2, 1}));
}

TEST_F(TrackFileTest, AChangedKeyAffectsAccumulation) {
    TrackFile file = LineTrack({}, kX);
    file.accumulate = Accumulate::kAll;
    const Track track = Load(file);
    math3d::Matrix key;
    key.MakeTranslation(0, 10, 0);
    track->SetKeyTransform(1, key);
    // There is no key 2, so this must change nothing.
    track->SetKeyTransform(2, {});
    // One finished loop carries the new end value of 10, not the loaded one, and half of the next
    // loop adds 5.
    EXPECT_THAT(After(*track, 15).position, IsNear({0, 15, 0}));
}

TEST_F(TrackFileTest, SavesTheNewVersion) {
    TrackFile file = kCrane;
    file.version = 0x10000, file.name = std::string(32, 'n'), file.accumulate = 1;
    file.loop = false, file.playMode = 2, file.facesForward = true, file.keepsUp = false;
    const Track track = Load(file);
    common::g_interfaces.resFileSystem->SetResourceCache(true);
    folder.Write("out/copy.trk", LineTrack({}, kX).Bytes());
    // Keeps the old content in use under the same name. After saving, a new load must see the
    // saved file, while this track keeps its two keys.
    const TrackPtr overwritten = factory.LoadTrack("out/copy.trk");

    ASSERT_TRUE(track->Save("out\\copy.trk"));
    // Saving raises the version, cuts the name to 31 characters and writes the accumulation in its
    // new form.
    file.version = 0x10001, file.name.pop_back(), file.accumulate = 0xB007;
    EXPECT_EQ(folder.Read("out/copy.trk"), file.Bytes());
    EXPECT_EQ(factory.LoadTrack("out/copy.trk")->GetKeyCount(), 3);
    EXPECT_EQ(overwritten->GetKeyCount(), 2);
    EXPECT_FALSE(track->Save("out/copy.trk/below a file"));
}

TEST_F(TrackFileTest, ReadsTracksInsideOtherFiles) {
    common::ByteWriter writer;
    kCrane.WriteBody(writer);
    TrackFile().WriteBody(writer);
    common::ByteReader reader(writer.Bytes().data(), writer.Size());
    TrackData read, keyless;
    ASSERT_TRUE(read.ParseBody(reader));
    // Parsing must stop right behind the first body, because the next one follows without a gap.
    EXPECT_EQ(reader.Position(), read.BodySize());
    ASSERT_TRUE(keyless.ParseBody(reader));

    TrackData copy = read;
    read.RemoveKey(1);
    const auto track = factory.CreateSampledTrack();
    track->BindSegment(copy);
    EXPECT_THAT(After(*track, 10).position, IsNear({0, 2, 1}));
    track->BindSegment(keyless);
    EXPECT_EQ(At(*track, 10).position, Vector3{});
    // Binding the keyless data after the three segments of the crane leaves a single track in the
    // factory.
    EXPECT_EQ(factory.GetTrackCount(), 1);
}

TEST_F(TrackFileTest, ShutdownReportsLeaks) {
    ITrack *parent = Load(kCrane).release(), *child = Load(kCrane).release();
    child->AddRef();
    child->SetParent(parent, false);
    // The handle is temporary, so from here on the chain of parents alone keeps this third crane
    // alive.
    child->SetParent(Load(kCrane).get(), true);
    cache.Load("track1.trk").release();
    world.Shutdown();
    scene = nullptr;
    // Three cranes with three segments each make 9. Shutdown also destroys the child, in spite of
    // its extra reference.
    EXPECT_TRUE(log.Has("There're 9 tracks still in the factory!"));
    EXPECT_TRUE(log.Has("TrackData leak: track1.trk"));
    // Destroyed tracks give up their data. Just the reference taken directly from the cache is
    // left to report.
    EXPECT_FALSE(log.Has("track2"));
}

} // namespace
} // namespace kivo::world
