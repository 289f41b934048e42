/*
 * Tests how chunks are loaded, kept and dropped as viewers move, and how a terrain comes and goes
 * with the scene files that name it. Moving a viewer queues loads, the loader thread reads the
 * files, and a later scene update takes the results in. The tests hold these stages apart:
 * BlockedLoader keeps requests queued, WaitForLoader finishes the reading without a scene update,
 * and Settle brings everything to rest. Most of them then compare the range of visible chunks, the
 * number of objects, the files opened or the warnings logged.
 */
#include "engine/loading/AsyncRecordTask.h"
#include "engine/terrain/ChunkStream.h"
#include "tests/support/world/TerrainStage.h"

#include <future>

namespace kivo::terrain {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using tests::TerrainFiles;

// Blocks the loader thread as long as the object exists.
class BlockedLoader {
public:
    // Returns only once the loader is inside Execute, so whatever is requested afterwards has to
    // stay in the queue.
    BlockedLoader() {
        task_->StartLoad();
        task_->begun.get_future().wait();
    }
    ~BlockedLoader() { task_->ended.set_value(); }

private:
    struct Task final : common::AsyncRecordTask {
        // Signals the constructor first, then waits for the destructor; in the other order both
        // threads would wait for each other.
        void Execute() override { begun.set_value(), ended.get_future().wait(); }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return "jam"; }
        std::promise<void> begun, ended;
    };
    common::Held<Task> task_{new Task};
};

// Chunks are 2 units wide.
class TerrainStreaming : public tests::TerrainStage {
protected:
    // Viewer 0 gets its range here but no position, so nothing is visible until GoTo is called.
    ITerrain &Open(int first, int last, float range) {
        land.AddChunks(first, last);
        WriteLand(land);
        ITerrain &terrain = OpenLand();
        files.SetTerrainRange(0, range);
        return terrain;
    }
    // Takes chunk units: column 1 is x = 2, the centre of that chunk, and its borders are at 0.5
    // and 1.5.
    void GoTo(float column, float row = 0) { files.SetViewerPosition(0, {2 * column, 0, 2 * row}); }
    // The task count leaves out the task that is running, so an empty queue is not enough and
    // WaitIdle has to follow. No scene update happens here, so loaded chunks are not yet part of
    // the scene.
    void WaitForLoader() {
        while (rig.loader.GetTaskCount() > 0) rig.loader.Resume(), std::this_thread::yield();
        rig.loader.WaitIdle(-1);
    }

    TerrainFiles land = {.dimension = 2};
};

TEST_F(TerrainStreaming, LoadsNearChunksFirstAndLimitsItsTimePerFrame) {
    struct : world::IScene::IListener {
        // Makes each added chunk use up the whole time allowed for a frame, so that a second one
        // has to wait for a later frame.
        void OnObjectAdded(world::ISpaceObject &) override { std::this_thread::sleep_for(ChunkStream::kMaxWork); }
    } slow;
    ITerrain &terrain = Open(-3, 3, 3);
    EXPECT_EQ(terrain.GetRange(), (ChunkRange{-3, 3, -3, 3}));
    EXPECT_FALSE(terrain.GetViewRange());
    WaitForLoader();
    {
        // With the loader stopped, the queue shows every request in the order it would be served.
        const BlockedLoader blocked;
        GoTo(1);
        std::string order;
        for (const auto &name : rig.loader.GetQueuedNames(20))
            order += std::string(name.c_str()).substr(4, strlen(name.c_str()) - 10) + ' ';
        EXPECT_EQ(order, "1_0 1_1 1_-1 2_1 2_-1 0_1 0_-1 2_0 0_0 ");
        scene->Update(0);
        EXPECT_EQ(files.GetLoadingProgress(), 0.5f);
    }
    WaitForLoader();
    scene->SetListener(&slow);
    const auto start = ChunkStream::Clock::now();
    for (int count = 1; count <= 9; ++count) {
        // Updates until the progress changes. The check after it fails if two chunks arrive in one
        // update, as the progress would then skip a ninth.
        for (const float before = terrain.GetLoadingProgress(); terrain.GetLoadingProgress() == before;)
            rig.renderer.UpdateFrameTime(), scene->Update(0);
        EXPECT_FLOAT_EQ(terrain.GetLoadingProgress(), float(count) / 9);
    }
    // Nine chunks have eight pauses between them. Each pause lasts kRest times the work before it,
    // so eight rounds of work and rest are the least time possible.
    EXPECT_GE(ChunkStream::Clock::now() - start, 8 * (1 + ChunkStream::kRest) * ChunkStream::kMaxWork);
    // The listener is a local of this test, while the scene lives on in the fixture.
    scene->SetListener(nullptr);
    // From x = 2 the chunks of columns 0 and 2 begin 1 unit away. Column 3 begins exactly 3 units
    // away, which is not within the range of 3.
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{0, 2, -1, 1}));
}

TEST_F(TerrainStreaming, CachesTheLastNineChunks) {
    ITerrain &terrain = Open(-6, 6, 1);
    // A range of 1 ends at the borders of the neighbours, so each stop needs a single chunk. The
    // walk visits eleven, more than the cache and the viewer can hold together.
    for (float column = -5; column <= 5; ++column) GoTo(column), Settle();
    const int opened = rig.opened;
    for (const int column : {-4, 3, 5}) {
        GoTo(float(column));
        // There is no Settle before this check: a cached chunk must be back at once, and the
        // unchanged count of opened files below confirms it.
        EXPECT_TRUE(FindChunk(column, 0) && terrain.GetObjectCount() == 1 && terrain.GetLoadingProgress() == 1);
    }
    EXPECT_EQ(rig.opened, opened);
    GoTo(-5);
    // The oldest chunk has been dropped, so it must be loaded again and nothing is ready yet.
    EXPECT_EQ(terrain.GetLoadingProgress(), 0);
}

TEST_F(TerrainStreaming, AViewerWithoutARangeKeepsItsOwnChunk) {
    ITerrain &terrain = Open(-1, 1, 3);
    GoTo(0), Settle();
    files.SetTerrainRange(0, 0);
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{0, 0, 0, 0}));
    GoTo(1); // from the cache
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{1, 1, 0, 0}));
}

TEST_F(TerrainStreaming, LoadsTheRightChunksForAViewerThatReturns) {
    ITerrain &terrain = Open(-6, 6, 1);
    {
        const BlockedLoader blocked;
        GoTo(0), GoTo(5), GoTo(-5), GoTo(1);
    }
    // The first chunk is no longer needed, but near enough to keep. The loader skips the next two.
    WaitForLoader();
    // The loader has finished its reading, so from here the count covers only loads that are
    // requested later.
    rig.opened = 0;
    Settle();
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{0, 1, 0, 0}));
    {
        const BlockedLoader blocked;
        GoTo(5), GoTo(-5);
    }
    WaitForLoader();
    // Column 5 was given up while still in the queue, so only the file of column -5 is opened.
    EXPECT_EQ(rig.opened, 1);
    // Chunk -5 has been read, but no scene update has taken it in. Leaving before Settle makes it
    // arrive when nobody needs it; it must not become visible, yet must be kept for the return.
    GoTo(5);
    Settle();
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{5, 5, 0, 0}));
    GoTo(-5); // this chunk was loaded while no viewer was near
    EXPECT_TRUE(FindChunk(-5, 0));
}

TEST_F(TerrainStreaming, LoadsChunksAroundEachViewer) {
    ITerrain &terrain = Open(-3, 3, 1);
    GoTo(-3);
    const int32_t second = files.AddViewer(); // which sees as far as the first
    // x = 6 is the centre of column 3, so each viewer holds one chunk at opposite ends of the
    // land.
    files.SetViewerPosition(second, {6, 0, 0});
    Settle();
    EXPECT_TRUE(FindChunk(-3, 0) && FindChunk(3, 0) && terrain.GetObjectCount() == 2);
    files.RemoveViewer(second);
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{-3, -3, 0, 0}));
    GoTo(-2), Settle();
    EXPECT_EQ(terrain.GetViewRange(), (ChunkRange{-2, -2, 0, 0}));

    EXPECT_EQ(terrain.GetViewerDistance(0), 8);
    terrain.SetViewerDistance(0, 1e30f);
    // Positions that are not numbers or are absurdly large are refused and start no load, which
    // keeps the progress at 1.
    for (const float x : {NAN, 1e30f}) terrain.SetViewerPosition(0, {x, 0});
    EXPECT_EQ(terrain.GetLoadingProgress(), 1);
    // Far outside the land but accepted: the distance of 1e30 reaches all 7 * 7 = 49 chunks.
    terrain.SetViewerPosition(0, {1e7f, 0});
    Settle();
    EXPECT_EQ(terrain.GetObjectCount(), 49);
    EXPECT_FALSE(terrain.RemoveViewer(-7));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Invalid viewer in terrain -7"));

    terrain.UnloadAll();
    EXPECT_EQ(terrain.GetObjectCount(), 0);
    // The viewers survive UnloadAll, so a refresh is enough to load the same chunks again.
    files.RefreshStreaming();
    Settle();
    EXPECT_EQ(terrain.GetObjectCount(), 49);
}

TEST_F(TerrainStreaming, SkipsBadChunksAndReplacesBadTextures) {
    ITerrain &terrain = Open(-1, 1, 3);
    // Cuts one of the nine files short; the other eight must still load.
    Write("land1_0.chunk", land.Chunk(1, 0).substr(0, 570));
    GoTo(0), Settle();
    // Moves within the same chunk. The expression below allows just one line, so this must not
    // report the bad file a second time.
    GoTo(0.3f), Settle();
    EXPECT_EQ(terrain.GetObjectCount(), 8);
    EXPECT_THAT(TakeWarnings(), testing::MatchesRegex("[^\n]*land1_0.chunk: the file is truncated\n"));

    // A chunk whose water texture is missing is not kept, which is why the next version of its
    // file is read at all. A missing layer texture only causes a warning, and the ninth chunk
    // appears.
    land.water = {.texture = "none.png"};
    Write("land1_0.chunk", land.Chunk(1, 0));
    GoTo(1), Settle();
    EXPECT_THAT(TakeWarnings(), HasSubstr("water texture"));
    land.water.reset();
    land.layers = {{"none.png"}};
    Write("land1_0.chunk", land.Chunk(1, 0));
    GoTo(0), Settle();
    EXPECT_EQ(terrain.GetObjectCount(), 9);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Unable to load texture none.png"));
}

TEST_F(TerrainStreaming, RefusedFilesLeaveAnEmptyTerrain) {
    land.waterEffect = "common/shader/model.fx"; // which has no technique for water
    ITerrain &terrain = Open(0, 0, 100);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Unable to load the terrain land.ter"));
    GoTo(0), Settle();
    EXPECT_FALSE(terrain.GetRange() || terrain.GetViewRange() || terrain.GetHeight({}, nullptr));
    // The files say 2, so 32 shows that nothing of the refused terrain was taken over.
    EXPECT_EQ(terrain.GetChunkDimension(), 32);
}

TEST_F(TerrainStreaming, LogsATruncatedFileOnce) {
    land.AddChunks(0, 0);
    WriteLand(land);
    Write("land.ter", land.Header().substr(0, 10100));
    const ITerrain &terrain = OpenLand();
    GoTo(0), Settle();
    // Matches exactly one line, so neither the move nor the updates may log the file again.
    EXPECT_THAT(TakeWarnings(), testing::MatchesRegex("[^\n]*land.ter: the file is truncated\n"));
    EXPECT_FALSE(terrain.GetRange() || terrain.GetViewRange());
}

// Two terrain files with flat ground. Each also exists as a chunked scene.
class Grounds : public TerrainStreaming {
protected:
    Grounds() {
        land.AddChunks(0, 0);
        for (const auto &[name, height] : {std::pair("low", 1.f), {"high", 5.f}}) {
            // Copies the height into the function, because land keeps it after this pass of the
            // loop has ended.
            land.height = [height = height](float, float) { return height; };
            for (const auto &[path, bytes] : land.Files(name)) Write(path, bytes);
            tests::SceneFile file = WithEnvironment();
            file.Add("Scene/Terrain", {{"File", name}});
            Write(name + std::string(".scn"), file.Bytes());
            tests::ChunkedWorld world = {.chunks = {{{0, 0}, {}}}};
            world.header.Add("Global/BakeInfoTex");
            world.header.Add("SceneHeader/Terrain", {{"File", name}});
            for (const auto &[path, bytes] : world.Files(std::string("chunked_") + name + ".scn")) Write(path, bytes);
        }
    }
    // Places the scene at the position and sends the viewer there, so that its ground is loaded on
    // return. The casts to void give both branches the same type.
    int32_t LoadAt(const char *path, bool isStreamed, const math3d::Vector3 &position) {
        int32_t id = -1;
        math3d::Matrix placement;
        placement.MakeTranslation(position.x, position.y, position.z);
        isStreamed ? void(files.AddSceneFile(path, &id, &placement)) : void(files.LoadFile(path, &id, &placement));
        files.SetTerrainRange(0, 10);
        files.SetViewerPosition(0, position), Settle();
        return id;
    }
    // Returns NaN if there is no ground.
    float GetHeight(const math3d::Vector2 &position) const {
        float found = NAN;
        if (const ITerrain *ground = scene->GetTerrain()) ground->GetHeight(position, &found);
        return found;
    }
};

TEST_F(Grounds, StaysUntilAStreamedWorldHasItsOwnTerrain) {
    const auto getHeight = [&] { return GetHeight({801, 0}); };
    const int32_t town = LoadAt("low.scn", false, {801, 2, 0});
    tests::SceneFile house = WithEnvironment();
    house.SetBounds({}, {3, 3, 3});
    Write("house.scn", house.Bytes());
    const int32_t id = LoadAt("house.scn", true, {801, 9, 0});
    // The streamed house has no terrain, so the ground of the town stays, with or without it.
    EXPECT_EQ(getHeight(), 3);
    EXPECT_TRUE(files.IsPositionLoaded({801, 0, 0}));
    files.Unload(id);
    EXPECT_EQ(getHeight(), 3);

    LoadAt("chunked_high.scn", true, {801, 2, 0});
    // The new terrain replaces the old one while the town is still loaded. Unloading the town
    // afterwards must not take the new one away.
    EXPECT_EQ(getHeight(), 7);
    files.Unload(town);
    EXPECT_EQ(getHeight(), 7);
}

TEST_F(Grounds, StaysBesideAWorldWithoutTerrain) {
    tests::ChunkedWorld bare = {.chunks = {{{0, 0}, {}}}}, broken = bare;
    // Names a terrain that has no file. It has to behave like the scene without one, apart from
    // the warning.
    broken.header.Add("SceneHeader/Terrain", {{"File", "none"}});
    for (const auto &[path, bytes] : bare.Files("bare.scn")) Write(path, bytes);
    for (const auto &[path, bytes] : broken.Files("broken.scn")) Write(path, bytes);
    for (const char *path : {"bare.scn", "broken.scn"}) {
        const int32_t town = LoadAt("low.scn", false, {801, 2, 0}), id = LoadAt(path, true, {1900, 9, 50});
        EXPECT_GE(id, 0);
        EXPECT_EQ(TakeWarnings().find("Unable to load the terrain none.ter: file not found") != std::string::npos,
                  path == std::string("broken.scn"));
        files.SetViewerPosition(0, {801, 2, 0}), Settle();
        EXPECT_EQ(GetHeight({801, 0}), 3) << path;
        EXPECT_TRUE(files.IsPositionLoaded({801, 2, 0})) << "the land has no ground to wait for";
        scene->TranslateAll({100, 7, -30});
        // The ground moves along: 801 + 100 = 901 across and 3 + 7 = 10 up.
        EXPECT_EQ(GetHeight({901, -30}), 10) << path;
        files.Unload(id);
        EXPECT_EQ(GetHeight({901, -30}), 10) << path;
        files.Unload(town);
        EXPECT_EQ(scene->GetTerrain(), nullptr);
    }
}

TEST_F(Grounds, IsRemovedWithItsLayer) {
    // Covers plain, streamed and chunked scenes, each near the origin and far from it.
    for (const auto &[path, isStreamed, height, x] : {std::tuple("low.scn", false, 1.f, 0.f),
                                                      {"high.scn", false, 5.f, 801.f},
                                                      {"low.scn", true, 1.f, 0.f},
                                                      {"high.scn", true, 5.f, 801.f},
                                                      {"chunked_low.scn", true, 1.f, 0.f},
                                                      {"chunked_high.scn", true, 5.f, 801.f}}) {
        const int32_t id = LoadAt(path, isStreamed, {x, 2, 0});
        float found = 0;
        EXPECT_TRUE(scene->GetTerrain() && scene->GetTerrain()->GetHeight({x, 0}, &found)) << path;
        EXPECT_EQ(found, height + 2) << path;
        scene->TranslateAll({100, 7, -30}); // unloading the layer also resets this offset
        files.Unload(id);
        EXPECT_EQ(scene->GetTerrain(), nullptr) << path;
        Settle();
    }
}

TEST_F(TerrainStreaming, ExtendsTheSizeOfTheSceneAndCanEndWhileLoading) {
    land.AddChunks(-1, 2);
    WriteLand(land);
    tests::ChunkedWorld town = {.chunkSize = 2, .chunks = {{{-4, 0}, {}}}};
    town.header.Add("SceneHeader/Terrain", {{"File", "land"}, {"DetourColor", 6}});
    town.header.Add("SceneHeader/Terrain/LODs/LOD", {{"Distance", 5.f}});
    for (const auto &[path, bytes] : town.Files("town.scn")) Write(path, bytes);
    ASSERT_TRUE(files.AddSceneFile("town.scn", nullptr, nullptr));
    math3d::Vector3 max, min;
    scene->GetSize(max, min);
    // The terrain spans -1 * 2 - 1 = -3 to 2 * 2 + 1 = 5 on both axes. The town's only chunk is
    // centred at x = -8 and moves the lower x to -9.
    EXPECT_THAT((std::array{min.x, max.x, min.z, max.z}), ElementsAre(-9, 5, -3, 5));
    EXPECT_EQ(scene->GetDetourColor(), 6);
    const ITerrain &terrain = *scene->GetTerrain();
    // The first distance comes from the town's header; an index without a level gives -1.
    EXPECT_THAT((std::array{terrain.GetLodDistance(0), terrain.GetLodDistance(2), terrain.GetLodDistance(10)}),
                ElementsAre(5, 24, -1));
    // Tasks left over from opening the scene would otherwise still count at the end.
    WaitForLoader(); // it compiles shaders, too
    const BlockedLoader blocked;
    GoTo(0);
    // Ends the scene while its chunks are still queued behind the blocked loader; their tasks must
    // leave the queue with it.
    std::exchange(scene, nullptr)->Release();
    EXPECT_EQ(rig.loader.GetTaskCount(), 0);
}

} // namespace
} // namespace kivo::terrain
