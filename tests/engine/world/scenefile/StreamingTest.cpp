/*
 * Exercises streaming of a world that is cut into chunks, with real files and a real loader, and
 * compares the names, positions, colors and warnings that result with expected text. A test
 * describes its files in memory, opens them, moves viewers and then lets frames pass until the
 * loading progress reaches 1. Reading happens in loader tasks, while objects appear during scene
 * updates, so a check made too early sees an unfinished scene. Further tests put a second scene
 * file beside the land in different orders, and replace terrain and navigation by fakes that
 * record their calls. The last ones check the chunk grid alone, from header text.
 */
#include "engine/render/effect/PendingShaders.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "engine/world/scenefile/StreamedContent.h"
#include "engine/world/trigger/SceneTrigger.h"
#include "tests/support/BlockedLoader.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;
using testing::HasSubstr;

// Go() only requests chunks and Settle() waits for them. Nodes() settles by itself, whereas checks
// such as CountModels() need a Settle() first if loading is still under way.
class Streaming : public SceneStage {
protected:
    // Creates a row of chunks along x. Each contains a model that is named after its column.
    Streaming() {
        // This makes 17 chunks, all at z = 0. The model sits at the chunk's origin, so model "3"
        // is expected at x = 1920.
        for (int x = -8; x <= 8; ++x) land.chunks[{x, 0}].AddModel("red.gim", {}, {{"Name", std::to_string(x)}});
    }
    // Writes the files again on each call, which also restores a file that a test has overwritten.
    // It doesn't wait, and no chunk is requested until a viewer has a position.
    int32_t Open(const math3d::Matrix *placement = nullptr) {
        for (const auto &[path, bytes] : land.Files("world.scn")) Write(path, bytes);
        int32_t id = -1;
        EXPECT_TRUE(files.AddSceneFile("world.scn", &id, placement));
        return id;
    }
    // Returns the number of frames until everything is loaded.
    int Settle() {
        int frames = 0;
        // Finished tasks are not enough: the update turns what was read into nodes and may lead to
        // new tasks. Therefore the loop asks for the progress again after each frame. It returns 0
        // if nothing was pending.
        for (; files.GetLoadingProgress() < 1; ++frames) {
            while (loader.GetTaskCount() > 0) loader.WaitIdle(10);
            loader.WaitIdle(-1);
            scene->Update(0);
            // Progress that stays below 1 would otherwise hang the whole test run.
            if (frames > 5000) throw std::runtime_error("It never ends");
        }
        return frames;
    }
    // Returns the names of the streamed nodes, sorted.
    std::string Nodes() {
        Settle();
        std::set<std::string> names;
        // The loop ends at the first index without a child, where GetChild() returns null.
        for (uint32_t i = 0; const ISpaceNode *node = scene->GetRootNode()->GetChild(i); ++i)
            names.insert(node->GetName().c_str());
        std::string text;
        // These two nodes exist besides the chunks and would clutter each expectation. The order
        // is that of text, not of numbers: "-1_0" comes before "-2_0", and coarse chunks, which
        // start with "l", follow the digits.
        for (const std::string &name : names) text += name == "DefaultScene" || name == "Preload" ? "" : name + ' ';
        return text;
    }
    // Takes the position in units of chunks. A chunk is centered on its multiple of 640, so 0.49
    // still lies in chunk 0 and 0.51 in chunk 1.
    void Go(float chunkX, int32_t viewer = 0) { files.SetViewerPosition(viewer, {chunkX * 640, 0, 0}); }

    ChunkedWorld land;
    game::IAsyncLoader &loader = *common::g_interfaces.asyncLoader;
};

TEST_F(Streaming, LogsMistakesOncePerFile) {
    // The misspelled path creates a new element, so the header keeps its valid parts and gains one
    // unknown name.
    land.header.At("SceneHeader/LODChnk").attributes["ChunkSize"] = 640;
    land.header.Add("Global/BakeInfoTex");
    land.header.Add("Global/Fgo", {{"Mode", 4}});
    land.preload.emplace().Add("Scene/Trakcs/File", {{"Path", "x"}});
    SceneFile &chunk = land.chunks[{0, 0}];
    chunk.Add("Scene/Lihgts/Light", {{"Name", "x"}});
    // These elements are valid, but belong to the whole scene. They have no effect in a chunk.
    chunk.Add("Scene/Global", {{"ContentPath", "world_content"}}, {{"AmbientLight", {{"Color", "255,1,1,1"}}}});
    chunk.Add("Scene/Terrain", {{"File", "x"}});
    // The row ends at column 8, so chunk_9_0 matches no chunk. Its attribute is not among the
    // expected warnings.
    Write("world_content/music.scn", "<Kivo><Audio Volume='1'><chunk_0_0 Volume='1'><AreaRevebs A='1'/></chunk_0_0>"
                                     "<chunk_9_0 Volume='1'/></Audio></Kivo>");
    Open();
    Go(0);
    Settle();
    const std::string warnings = TakeWarnings();
    for (const char *slip :
         {"world.scn: unknown element <LODChnk>", "world.scn: unknown element <Fgo>",
          "preload.scn: unknown element <Trakcs>", "0_0.scn: unknown element <Lihgts>",
          "music.scn: unknown attribute Audio.Volume", "music.scn: unknown attribute chunk_0_0.Volume",
          "music.scn: unknown element <AreaRevebs>"})
        EXPECT_THAT(warnings, HasSubstr(slip));
    // The exact count proves that the valid elements above stay silent and that no slip is
    // reported twice.
    EXPECT_EQ(std::ranges::count(warnings, '\n'), 7) << warnings;

    // Without a cache, going to column 5 discards chunk 0 and coming back reads its file again.
    // The second reading must not repeat the warnings.
    files.SetCacheSize(0);
    for (const float x : {5.f, 0.f}) Go(x), Settle();
    EXPECT_EQ(TakeWarnings(), "");
}

TEST_F(Streaming, LogsMissingTriggerTargetsAfterLoading) {
    const auto fade = [](const char *target) { return XmlAttributes{{"type", 8}, {"target", target}}; };
    // Target "1" is a model in chunk 1, so neither the header nor chunk 0 can resolve it alone. It
    // must not be reported once that chunk is there.
    land.header.AddTrigger({}, 2, {fade("1"), fade("nobody")});
    land.chunks[{0, 0}].AddTrigger({}, 2, {fade("0"), fade("1"), fade("noone")});
    land.preload.emplace(); // the header's triggers are added to it
    Open();
    Go(0);
    scene->UpdateTriggerPosition({});
    EXPECT_EQ(TakeWarnings(), "") << "chunk 1 is still to come";
    Settle();
    // Two updates show that a missing target is logged once, not each time the trigger is
    // evaluated.
    for (int i = 0; i < 2; ++i) scene->UpdateTriggerPosition({});
    const std::string warnings = TakeWarnings();
    EXPECT_THAT(warnings, HasSubstr("world.scn: Event.target \"nobody\" not found"));
    EXPECT_THAT(warnings, HasSubstr("0_0.scn: Event.target \"noone\" not found"));
    EXPECT_EQ(std::ranges::count(warnings, '\n'), 2) << warnings;
}

TEST_F(Streaming, LoadsChunksAroundSeveralViewers) {
    // No world is open yet, so there is nothing to add a viewer to.
    EXPECT_EQ(files.AddViewer(), -1);
    land.preload.emplace().AddModel("green.gim", Cell(0));
    land.header.Add("Global/BakeInfoTex");
    land.header.AddTrigger({}, 1, {});
    Open();
    // A range reaches whole chunks, counted from the one that holds the viewer. With 700, the
    // neighbors at a distance of 640 are included and those at 1280 are not.
    files.SetViewRange(0, 700, 0);
    // Viewer 0 has no position so far. The preloaded model and the header's trigger are there
    // regardless.
    EXPECT_EQ(Nodes(), "");
    EXPECT_EQ(Row(), "g.......");
    EXPECT_EQ(scene->GetTriggerCount(), 1);

    Go(0);
    EXPECT_EQ(Nodes(), "-1_0 0_0 1_0 ");
    EXPECT_EQ(Find("1")->GetSpaceNode()->GetWorldPosition(), Vector3(640, 0, 0));
    Go(0.49f);
    // The viewer is still in chunk 0, so the small move requests nothing and the progress stays at
    // 1.
    EXPECT_EQ(files.GetLoadingProgress(), 1);
    const int32_t second = files.AddViewer();
    Go(8, second);
    Go(0.51f);
    // The second viewer stands at the end of the row and gets columns 7 and 8, as there is no
    // column 9. The first one has crossed into chunk 1 and swaps column -1 for column 2.
    EXPECT_EQ(Nodes(), "0_0 1_0 2_0 7_0 8_0 ");
    EXPECT_TRUE(files.RemoveViewer(second));
    EXPECT_EQ(Nodes(), "0_0 1_0 2_0 ");
    files.SetViewRange(0, 1, 0);
    EXPECT_EQ(Nodes(), "1_0 ");

    // Positions that are huge or not finite must empty the scene instead of overflowing when they
    // are converted to a chunk index.
    for (const float far : {1e30f, NAN, -INFINITY}) {
        Go(far);
        EXPECT_EQ(Nodes(), "") << far;
    }
    Go(0);
    files.SetViewRange(0, INFINITY, 0);
    Settle();
    // All 17 columns and the preloaded model.
    EXPECT_EQ(CountModels(), 18);
    // The first call returns false, so the second one runs too and both warnings are produced.
    // Viewer 0 is permanent, and the other has already been removed.
    EXPECT_FALSE(files.RemoveViewer(0) || files.RemoveViewer(second));
    EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr("unable to remove viewer 0"), HasSubstr("viewer not found")));
}

TEST_F(Streaming, KeepsViewersThatWereSetBeforeLoading) {
    land.coarseChunks[{1, 0}] = land.coarseChunks[{2, 0}] = {};
    Go(0);
    // 1400 covers two chunks on each side, since 1280 is within it and 1920 is not. The next range
    // applies to the coarse level, where it admits chunk 1 but not chunk 2.
    files.SetViewRange(0, 1400, 0);
    files.SetViewRange(0, 3000, 1);
    files.SetTerrainRange(0, 80);
    Open();
    EXPECT_EQ(Nodes(), "-1_0 -2_0 0_0 1_0 2_0 l1_1_0 ");
    // The terrain range that was set before loading also holds for a viewer that is added
    // afterwards.
    EXPECT_EQ(files.GetTerrainRange(files.AddViewer()), 80);
}

TEST_F(Streaming, MovingTheWorldMovesCachedAndLoadingChunks) {
    Save("bush", ModelFile::Of(Shape::Square(), Paint(kGreen)));
    for (const int x : {0, 1, 2}) {
        SceneFile &chunk = land.chunks[{x, 0}];
        // Converts a cell of the picture to coordinates relative to the chunk. All three chunks
        // thus draw into the same view, and the column of the plant tells which one is visible.
        const auto place = [&](int column) { return Cell(column) - Vector3{640.f * float(x), 0, 0}; };
        chunk.AdmitPlants("bush.gim", 1);
        chunk.AddPlant("bush.gim", place(x));
        for (const int column : {4, 5}) chunk.AddModel("blue.gim", place(column)); // two instances of one model
        chunk.AddTrigger({}, 2, {});
    }
    scene->EnableVegetation(true);
    Open();
    files.SetViewRange(0, 1, 0);
    // Ends in chunk 0 with chunk 1 in the cache. The later move to chunk 2 puts chunk 0 there
    // instead, which is why 0 comes back as "cached" and 1 as "new" below.
    for (const float chunk : {1, 0}) Go(chunk), Settle();
    EXPECT_EQ(Row(), "g...bb..");

    const Vector3 displacement = {1000.5f, 3, -70};
    // Unlike Go(), this adds the displacement, because after the move the chunks lie around the
    // new origin.
    const auto go = [&](int chunk) { files.SetViewerPosition(0, displacement + Vector3{640.f * float(chunk), 0, 0}); };
    {
        // Keeps chunk 2 in loading while the world moves, so its objects must pick up the
        // displacement when they are created later.
        const BlockedLoader blockedLoader;
        Go(2);
        scene->TranslateAll(displacement); // also moves the camera
    }
    Settle();
    EXPECT_EQ(Row(), "..g.bb..") << "on its way";
    EXPECT_TRUE(static_cast<SceneTrigger *>(scene->GetTrigger(0))->Contains(displacement + Vector3{1280, 0, 0}));
    go(0);
    EXPECT_EQ(Row(), "g...bb..") << "cached";
    go(1), Settle();
    EXPECT_EQ(Row(), ".g..bb..") << "new";
    EXPECT_EQ(Find("1")->GetSpaceNode()->GetWorldPosition(), displacement + Vector3(640, 0, 0));
    int32_t x = 0, z = 0;
    // Relative to the moved origin, 1000 / 640 is about 1.56. Chunk 2 begins at 960, so the point
    // belongs to it although it is past chunk 1 by little more than half a chunk.
    EXPECT_TRUE(files.GetChunkAt(displacement + Vector3{1000, 0, 0}, x, z) && x == 2 && z == 0);
}

TEST_F(Streaming, PlantsBelongToTheirChunk) {
    Save("bush", ModelFile::Of(Shape::Square(), Paint(kGreen)));
    land.chunks[{1, 0}].AdmitPlants("bush.gim", 1);
    land.chunks[{1, 0}].AddPlant("bush.gim", Cell(2) - Vector3{640, 0, 0});
    scene->EnableVegetation(true);
    Open();
    files.SetViewRange(0, 1, 0);
    // The second visit uses the cache.
    for (const float chunk : {1, 2, 1, 3, 4, 1}) {
        Go(chunk);
        Settle();
        // Before the third visit, chunks 3 and 4 have pushed chunk 1 out of the cache, so its
        // plants are read again from the file.
        EXPECT_EQ(Row(), chunk == 1 ? "..g....." : "........");
    }
}

TEST_F(Streaming, CachedChunksKeepTheirGroups) {
    SceneFile &home = land.chunks[{0, 0}];
    home.AddModel("green.gim", {}, {{"Name", "doomed"}});
    // The numbers are indices of the chunk's models: 0 is the one from the constructor, 1 is
    // "doomed".
    home.AddGroup("village", {0, 1});
    home.AddTrigger({}, 1, {});
    home.Add("Scene/Audio/Speakers/Speaker", {{"Path", "mill.wav"}});
    Open();
    files.SetViewRange(0, 1, 0);
    Go(0);
    Settle();
    // The addresses are kept to show later that the cache returns the same object and not a new
    // copy.
    Model *kept = Find("0"), *doomed = Find("doomed");
    const IObjectGroup &village = *scene->GetObjectGroup("village", false);
    const auto state = [&] {
        return std::tuple(village.GetCount(), scene->GetTriggerCount(), audio.sounds[0].isPlaying);
    };

    Go(1);
    Settle();
    EXPECT_EQ(state(), std::tuple(0, 0, false));
    // The model dies while its chunk is cached. The group must forget it, so that it returns with
    // one member and without a dangling pointer.
    SafeReleaseWithChildren(*doomed);
    world.ClearGarbage();
    Go(0);
    // There is no Settle() before this check, since a cached chunk is back as soon as the viewer
    // moves.
    EXPECT_EQ(Find("0"), kept);
    EXPECT_EQ(state(), std::tuple(1, 1, true));

    // The cache can store one chunk.
    Go(2), Settle(), Go(3), Settle();
    EXPECT_TRUE(audio.sounds[0].isReleased);
    files.SetCacheSize(0);
    // With an empty cache the sound is released by the move itself, without another frame. It is
    // the second sound, because the chunk had to be loaded anew.
    Go(0), Settle(), Go(1);
    EXPECT_TRUE(audio.sounds[1].isReleased);
}

TEST_F(Streaming, CancelsChunksThatAreOutOfRange) {
    land.coarseChunks[{2, 0}] = {};
    Open();
    files.SetViewRange(0, 1, 0);
    {
        const BlockedLoader blockedLoader;
        // The viewer changes its mind before anything is read. Only chunk 0 and the coarse chunk
        // are still wanted at the end.
        Go(0), Go(1), Go(0);
        EXPECT_EQ(loader.GetTaskCount(), 4u);
        scene->Update(0);
        EXPECT_EQ(files.GetLoadingProgress(), 0);
    }
    while (loader.GetTaskCount() > 0) loader.WaitIdle(10);
    loader.WaitIdle(-1);
    // Everything is read but no frame has passed since. The rest of the progress is reserved for
    // creating the objects in updates.
    EXPECT_FLOAT_EQ(files.GetLoadingProgress(), 0.9f);
    EXPECT_EQ(Nodes(), "0_0 l1_2_0 ");
    // Chunk 0 was requested twice but must be built once, and chunk 1 must leave nothing behind.
    EXPECT_EQ(CountModels(), 1);

    const BlockedLoader blockedLoader;
    Go(5);
    // Releasing the scene has to withdraw its pending tasks, which would otherwise finish for an
    // owner that is gone. The exchange clears the fixture's pointer so that it does not keep a
    // released scene.
    std::exchange(scene, nullptr)->Release();
    EXPECT_EQ(loader.GetTaskCount(), 0u);
}

TEST_F(Streaming, ChunksReplaceLowDetailParts) {
    ModelFile coarse;
    // The part names match the chunks they stand for. When chunk "0_0" is loaded, the part "0_0"
    // disappears and only the blue square in cell 1 is left.
    for (const int x : {0, 1}) coarse.Add(Shape::Square().Moved(Cell(x)), Paint(kBlue), std::to_string(x) + "_0");
    land.coarseChunks[{0, 0}].AddModel(Save("coarse", coarse), {});
    Open();
    files.SetViewRange(0, 1, 0);
    Go(0), Settle();
    EXPECT_EQ(Row(), ".b......");
    Go(1), Settle();
    EXPECT_EQ(Row(), "b.......");
    Go(20);
    EXPECT_EQ(Nodes(), "");
}

TEST_F(Streaming, BuildsChunksOverSeveralFrames) {
    for (int i = 0; i < 50; ++i)
        land.chunks[{0, 0}].AddModel("red.gim", {}, {{"Flag", SceneFile::kModel | SceneFile::kUnique}});
    Open();
    files.SetViewRange(0, 1, 0);
    Go(0);
    clock.lookTime = 0.1;
    while (CountModels() == 0 && files.GetLoadingProgress() < 0.9f) loader.WaitIdle(10);
    scene->Update(0);
    EXPECT_EQ(CountModels(), 0);
    EXPECT_GT(Settle(), 4);
    // The 50 models added here and the one that each chunk has from the constructor.
    EXPECT_EQ(CountModels(), 51);
}

TEST_F(Streaming, UnloadingRemovesEverything) {
    land.preload.emplace().AddModel("green.gim", Cell(0));
    land.header.Add("Global/BakeInfoTex");
    land.header.AddTrigger({}, 1, {});
    land.coarseChunks[{0, 0}] = {};
    // The second round shows that nothing left over from the first hinders loading the same world
    // again.
    for (int time = 0; time < 2; ++time) {
        const int32_t id = Open();
        Go(0);
        EXPECT_EQ(Nodes(), "-1_0 0_0 1_0 l1_0_0 ");
        EXPECT_EQ(std::pair(CountModels(), scene->GetTriggerCount()), std::pair(4, 1));
        files.Unload(id);
        Go(1), Go(0);
        EXPECT_EQ(Nodes(), "");
        EXPECT_EQ(std::pair(CountModels(), scene->GetTriggerCount()), std::pair(0, 0));
        // Without a streamed world there is nothing to wait for, so any caller that asks may go
        // on.
        EXPECT_TRUE(files.IsPositionLoaded({}));
    }
}

TEST_F(Streaming, AChunkedWorldCanBeMoved) {
    land.preload.emplace().AddModel("green.gim", {}, {{"Name", "preload"}});
    land.header.Add("Global/BakeInfoTex");
    land.header.Add("Global/AmbientLight");
    land.header.Add("Global/Fog", {{"Mode", 5}, {"Custom0", 2.f}, {"Custom1", 9.f}});
    land.header.Add("Global/PresetCameras/Camera", {{"Name", "start"}, {"Transform", SceneFile::Placed({7, 0, 0})}});
    land.header.AddTrigger({}, 1, {});
    files.SetViewRange(0, 1, 0);
    math3d::Matrix placement, start;
    // The world is opened again without unloading it. The new placement replaces the old one, as a
    // single "1_0" remains.
    for (const float x : {800.f, 0.f, -50.f}) {
        placement.MakeTranslation(x, 3, 0);
        Open(&placement);
        files.SetViewerPosition(0, {x + 640, 0, 0});
        EXPECT_EQ(Nodes(), "1_0 ") << x;
        EXPECT_EQ(Find("1")->GetSpaceNode()->GetWorldPosition(), Vector3(x + 640, 3, 0));
        EXPECT_EQ(Find("preload")->GetSpaceNode()->GetWorldPosition(), Vector3(x, 3, 0));
        EXPECT_TRUE(static_cast<SceneTrigger *>(scene->GetTrigger(0))->Contains({x, 3, 0}));
        EXPECT_TRUE(files.GetPresetCamera("start", start) && start.GetRow(3) == Vector3(x + 7, 3, 0)) << x;
        // These two fog values are heights and move with the world: 2 + 3 = 5 and 9 + 3 = 12.
        EXPECT_EQ(std::pair(scene->GetFog().custom0.current, scene->GetFog().custom1), std::pair(5.f, 12.f)) << x;
    }
    for (const float x : {NAN, 1e30f}) {
        placement.MakeTranslation(x, 3, 0);
        EXPECT_FALSE(files.AddSceneFile("world.scn", nullptr, &placement));
        EXPECT_THAT(TakeWarnings(), HasSubstr("The terrain is too far away: world.scn"));
    }

    const math3d::Matrix turned = {{{0, 0, -1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}};
    EXPECT_FALSE(files.AddSceneFile("world.scn", nullptr, &turned));
    EXPECT_THAT(TakeWarnings(), HasSubstr("A terrain cannot be rotated or scaled: world.scn"));
    // A refused placement leaves the world from the last successful call untouched.
    EXPECT_EQ(Nodes(), "1_0 ");
}

TEST_F(Streaming, RetriesABrokenChunk) {
    Open();
    // A chunk is read when a viewer comes near, so the file can still be replaced after opening
    // the world.
    Write("world_content/1_0.scn", "<Kivo");
    Go(0);
    EXPECT_EQ(Nodes(), "-1_0 0_0 ");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Failed to load scene file: world_content/1_0.scn"));
    Open();
    EXPECT_EQ(Nodes(), "-1_0 0_0 1_0 ");

    EXPECT_EQ(files.GetChunkNode(5, 0, true), nullptr);
    // Chunk 0_1 is not part of the world, so an empty node is made for it at once. Chunk 5_0 does
    // exist but is out of range, and its node is not made ahead of the content.
    EXPECT_EQ(files.GetChunkNode(0, 1, true)->GetWorldPosition(), Vector3(0, 0, 640));
    EXPECT_TRUE(files.IsChunkLoaded(0, 1));
}

TEST_F(Streaming, FilesWithBoundsLoadNearAViewer) {
    SceneFile house;
    house.SetBounds({0, 0, 2000}, {10, 10, 10});
    house.AddModel("red.gim", {0, 0, 2000}, {{"Name", "house"}});
    Write("house.scn", house.Bytes());
    Write("sky.scn", WithEnvironment().Bytes());
    // Rotated, so that it is long along x.
    const math3d::Matrix turned = {{{0, 0, -1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}};
    int32_t sky = -1, id = -1;
    ASSERT_TRUE(files.AddSceneFile("sky.scn", &sky, nullptr));
    ASSERT_TRUE(files.AddSceneFile("house.scn", &id, &turned));
    // The ids are consecutive, and the name of the streamed node below contains the id.
    EXPECT_EQ(std::pair(sky, id), std::pair(0, 1));
    files.SetViewerPosition(0, {1000, 0, 0});
    EXPECT_EQ(Nodes(), "");
    files.SetViewerPosition(0, {1300, 0, 0});
    // A second small move while the file may still be loading must neither cancel it nor start it
    // twice.
    files.SetViewerPosition(0, {1301, 0, 0});
    EXPECT_EQ(Nodes(), "scene_file_1 ");
    // The rotation maps z to x, so (0, 0, 2000) becomes (2000, 0, 0). The bounds must turn
    // likewise, or the viewer on the x axis would not come near them.
    EXPECT_EQ(Find("house")->GetSpaceNode()->GetWorldPosition(), Vector3(2000, 0, 0));
    Write("world.scn", land.Files("world.scn").at("world.scn"));
    EXPECT_FALSE(files.AddSceneFile("world.scn", nullptr, nullptr));
    EXPECT_THAT(TakeWarnings(), HasSubstr("can not add two \"big scene file\""));
    files.Unload(id);
    files.SetViewerPosition(0, {1400, 0, 0});
    EXPECT_EQ(Nodes(), "");

    house.SetBounds({}, {});
    Write("flat.scn", house.Bytes());
    for (const auto &[path, message] : {std::pair("flat.scn", "Invalid scene bounding: flat.scn!"),
                                        {"red.gim", "Invalid scene file: red.gim"},
                                        {"none.scn", "Unable to open file none.scn"}}) {
        EXPECT_FALSE(files.AddSceneFile(path, &id, nullptr));
        EXPECT_THAT(TakeWarnings(), HasSubstr(message));
    }
}

// Chunked terrain at a position or at the origin, and another scene file. The game loads that file before the terrain,
// in the same frame, when its chunks are loaded, or when they have been released again.
enum class Moment { Before, AtOnce, Later, WhenAllIsFar };
// The parameters are whether the land is moved away from the origin, and when the second file is
// opened.
class TerrainAndSecondFile : public Streaming, public testing::WithParamInterface<std::tuple<bool, Moment>> {
protected:
    struct SecondFile {
        bool isStreamed, hasBounds, hasGlobal, hasEnvironment;
    };

    TerrainAndSecondFile() {
        if (std::get<0>(GetParam())) place = {800, 3, -50};
        land.preload.emplace().AddModel("green.gim", {}, {{"Name", "preload"}});
        land.header = Describe(7, "255,0,255,0");
        files.SetViewRange(0, 700, 0);
    }
    // Returns a file with all settings that a file can make for its scene.
    static SceneFile Describe(float value, const char *color, const std::string &holder = "") {
        SceneFile file = {{"Kivo"}};
        file.Add(holder + "Global/BakeInfoTex");
        file.Add(holder + "Global/AmbientLight", {{"Color", color}});
        file.Add(holder + "Global/Fog", {{"Mode", 5}, {"Custom0", value}, {"Custom1", 9.f}});
        file.AddLight(holder + "Global", {{"Name", "light" + std::to_string(int(value))}}, {1, 1, 1, 1});
        file.Add(holder + "PresetCameras/Camera", {{"Name", "start"}, {"Transform", SceneFile::Placed({value, 0, 0})}});
        file.Add(holder + "LODConfig/Level", {{"InvisibleDistance", value}}).value = "small";
        return file;
    }
    int32_t OpenTerrain() {
        math3d::Matrix placement;
        placement.MakeTranslation(place.x, place.y, place.z);
        return Open(&placement);
    }
    // Loads a yard in the center chunk. If it is streamed and has no bounds, only its settings are used.
    int32_t OpenSecondFile(const SecondFile &kind) {
        SceneFile file = kind.hasEnvironment ? Describe(2, "255,255,0,0", "Scene/") : SceneFile();
        if (kind.hasGlobal) file.At("Scene/Global").attributes["ContentPath"] = "house";
        if (kind.hasGlobal) file.At("Scene/Global/BakeInfoTex");
        if (kind.hasBounds) file.SetBounds({}, {20, 20, 20});
        file.AddModel("blue.gim", {}, {{"Name", "house"}});
        Write("house.scn", file.Bytes());
        math3d::Matrix placement;
        placement.MakeTranslation(place.x + 100, place.y, place.z);
        int32_t id = -1;
        EXPECT_TRUE(kind.isStreamed ? files.AddSceneFile("house.scn", &id, &placement)
                                    : files.LoadFile("house.scn", &id, &placement) != nullptr);
        return id;
    }
    void GoTo(float chunkX) { files.SetViewerPosition(0, place + Vector3{chunkX * 640, 0, 0}), Settle(); }

    // Moves a viewer through the world. Describes which objects are at the right position, and the settings of the
    // scene.
    std::string Visit() {
        std::string tale;
        const auto find = [&](const char *name, const Vector3 &where) {
            const Model *model = Find(name);
            // An object in the wrong place is left out like a missing one, so the tale covers
            // existence and position together.
            if (model && model->GetSpaceNode()->GetWorldPosition() == place + where) tale += std::string(name) + ' ';
        };
        // The last stop returns to the first, which also tests that what was released comes back.
        for (const float chunk : {0.f, 5.f, 0.f}) {
            GoTo(chunk);
            for (int x = -8; x <= 8; ++x) find(std::to_string(x).c_str(), {640 * float(x), 0, 0});
            find("preload", {}), find("house", {100, 0, 0});
            tale += "| ";
        }
        return tale;
    }
    std::string GetSettings() {
        char text[200];
        math3d::Matrix start;
        files.GetPresetCamera("start", start);
        LodDistances small = {};
        scene->GetLODGroup().GetLevelByName("small", small);
        // Subtracting the placement makes the text the same for both values of the first
        // parameter.
        std::snprintf(text, sizeof text, "%s %08X fog %g lights %d start %g small %g chunks %g", //
                      files.GetContentPath().c_str(), scene->GetAmbientColor().value,
                      scene->GetFog().custom0.current - place.y, scene->GetObjectMgr(TypeId::kLight)->GetObjectCount(),
                      start.GetRow(3).x - place.x, small.invisible, files.GetOrigin().x - place.x);
        return text;
    }

    Vector3 place;
};
INSTANTIATE_TEST_SUITE_P(, TerrainAndSecondFile,
                         testing::Combine(testing::Bool(), testing::Values(Moment::Before, Moment::AtOnce,
                                                                           Moment::Later, Moment::WhenAllIsFar)));

TEST_P(TerrainAndSecondFile, EachKeepsItsOwnObjects) {
    const std::string alone = "-1 0 1 preload | 4 5 6 preload | -1 0 1 preload | ";
    const std::string settings = "world_content FF00FF00 fog 7 lights 1 start 7 small 7 chunks 0";
    const Moment moment = std::get<1>(GetParam());
    for (int bits = 0; bits < 16; ++bits) {
        const SecondFile kind = {bool(bits & 1), bool(bits & 2), bool(bits & 4), bool(bits & 8)};
        SCOPED_TRACE(testing::Message() << "streamed " << kind.isStreamed << " bounds " << kind.hasBounds << " global "
                                        << kind.hasGlobal << " environment " << kind.hasEnvironment);
        // A streamed file is shown near its bounds, so it has no visible objects without them. A
        // file that is loaded directly stays at any distance.
        const bool showsHouse = !kind.isStreamed || kind.hasBounds, comesFar = !kind.isStreamed;
        const std::string both = !showsHouse ? alone
                                 : comesFar  ? "-1 0 1 preload house | 4 5 6 preload house | -1 0 1 preload house | "
                                             : "-1 0 1 preload house | 4 5 6 preload | -1 0 1 preload house | ";
        for (const bool landGoesFirst : {false, true}) {
            int32_t house = -1, id = -1;
            if (moment == Moment::Before) {
                house = OpenSecondFile(kind);
                // A streamed file with bounds excludes chunked land, so this combination ends
                // after the refusal.
                if (kind.isStreamed && kind.hasBounds) {
                    EXPECT_FALSE(files.AddSceneFile("world.scn", nullptr, nullptr));
                    EXPECT_THAT(TakeWarnings(), HasSubstr("can not add two \"big scene file\""));
                    files.Unload(house);
                    continue;
                }
            }
            id = OpenTerrain();
            if (moment == Moment::Later) GoTo(0);
            if (moment == Moment::WhenAllIsFar) GoTo(0), GoTo(50);
            if (moment != Moment::Before) house = OpenSecondFile(kind);
            // Once the land is open, a streamed file without bounds is ignored with a warning.
            // Before it, the same file is accepted for its settings.
            const bool isLost = moment != Moment::Before && !showsHouse;
            // In the other cases the empty text matches anything. Taking the warnings still clears
            // them for the next round.
            EXPECT_THAT(TakeWarnings(),
                        HasSubstr(isLost ? "Invalid scene which has no bounding attribute: house.scn!" : ""));

            EXPECT_EQ(Visit(), both);
            EXPECT_EQ(GetSettings(), settings);
            files.Unload(landGoesFirst ? id : house);
            EXPECT_EQ(Visit(), !landGoesFirst ? alone
                               : !showsHouse  ? "| | | "
                               : comesFar     ? "house | house | house | "
                                              : "house | | house | ");
            // The settings of the land win in each order, and they outlast the unloading of either
            // file.
            EXPECT_EQ(GetSettings(), settings);
            files.Unload(landGoesFirst ? house : id);
            EXPECT_EQ(CountModels(), 0);
        }
    }
}

template <class Interface>
struct FakeContent : Interface {
    uint32_t AddViewer() override { return ++lastViewer; }
    void RemoveViewer(uint32_t viewer) override { places.erase(viewer); }
    void MoveViewer(uint32_t viewer, const Vector3 &position, float) override { places[viewer] = position.x; }

    uint32_t lastViewer = 0;
    std::map<uint32_t, float> places;
};

TEST_F(Streaming, TerrainAndNavigationFollowTheViewers) {
    struct Terrain final : FakeContent<IStreamedTerrain> {
        float GetProgress() const override { return progress; }
        bool HasChunk(int32_t, int32_t) const override { return false; }
        std::optional<AABB> GetChunkBox(int32_t, int32_t) const override { return {}; }
        void Refresh() override {}
        void SetOrigin(const Vector3 &) override {}
        float progress = 1;
    } terrain;
    struct Navigation final : FakeContent<IStreamedNavigation> {
        struct Segment : ISegment {
            Segment(int &count) : merged(count) {}
            void Build() override { isBuilt = true; }
            // Counts a segment only if Build() ran before, so a merge in the wrong order is
            // missing from the total.
            void Merge() override { merged += isBuilt; }
            int &merged;
            bool isBuilt = false;
        };
        void Update() override {}
        void Clear() override {}
        std::vector<float> GetTileSizes() const override { return {100, 300}; }
        float GetTileBorder() const override { return 30; }
        std::unique_ptr<ISegment> CreateSegment(const AABB &within, const AABB &, int32_t) override {
            bounds = within;
            return std::make_unique<Segment>(merged);
        }
        AABB bounds;
        int merged = 0;
    } navigation;

    Open();
    files.SetViewRange(0, 1, 0);
    Go(0), Go(4, files.AddViewer()), Settle();
    EXPECT_TRUE(files.IsPositionLoaded({6400, 0, 0}));
    files.SetStreamedTerrain(&terrain);
    files.SetStreamedNavigation(&navigation);
    // Viewers that already exist are announced when the content is attached, with their current
    // positions: 4 * 640 = 2560.
    EXPECT_EQ(navigation.places, (std::map<uint32_t, float>{{1, 0}, {2, 2560}}));
    EXPECT_EQ(terrain.places, navigation.places);

    scene->SetDetourAutoBuild(true);
    Go(1), Settle();
    EXPECT_EQ(navigation.merged, 2) << "what has gone, and what has come";
    // Chunk 1 spans 320 to 960. With the border of 30 it touches the tiles of size 300 from 0 to
    // 1200, and the border is added once more around those.
    EXPECT_EQ(std::pair(navigation.bounds.min.x, navigation.bounds.max.x), std::pair(-30.f, 1230.f));
    EXPECT_FALSE(files.IsPositionLoaded({1280, 0, 0}));
    EXPECT_TRUE(files.IsPositionLoaded({}));
    EXPECT_NE(Find("0"), nullptr);
    // Both fakes are local and end before the fixture, so they must be detached here and below.
    files.SetStreamedNavigation(nullptr);
    terrain.progress = 0.5f;
    // The chunks are complete and the terrain is half done, which gives the mean of 1 and 0.5.
    EXPECT_EQ(files.GetLoadingProgress(), 0.75f);
    files.SetStreamedTerrain(nullptr);
}

TEST_F(Streaming, TheLoadingProgressIncludesShaders) {
    for (const bool hasFile : {false, true}) {
        if (hasFile) Open(), Settle();
        {
            // The progress is held just below 1 for as long as this object lives, even if no file
            // is open.
            const render::PendingShaders pending;
            EXPECT_FLOAT_EQ(files.GetLoadingProgress(), 0.99f) << hasFile;
        }
        EXPECT_EQ(files.GetLoadingProgress(), 1) << hasFile;
    }
}

ChunkGrid ReadGrid(const std::string &text) {
    utils::XmlDoc header;
    EXPECT_TRUE(header.LoadFromMemory(text));
    ChunkGrid grid;
    grid.Read(header);
    return grid;
}

TEST(ChunkGrid, ReadsHeadersOfAnySize) {
    const ChunkGrid grid =
        ReadGrid(R"(<H ChunkRecord="80000001a" ChunkSize="0.5"><LODChunk ChunkRecord="1,-2,3"/></H>)");
    std::string found;
    for (const ChunkId &chunk : grid.ListAround({-160, -160}, 1e30f)) found += chunk.GetName() + ' ';
    EXPECT_EQ(found, "-160_-160 -129_-160 -99_-160 -97_-160 ");
    // The coarse record lists pairs of coordinates instead. The 3 has no partner and is dropped.
    EXPECT_EQ(grid.ListAround({0, 0, 1}, 1e30f), (std::vector<ChunkId>{{1, -2, 1}}));
    EXPECT_EQ(std::pair(grid.GetSize(0), grid.GetSize(1)), std::pair(640.f, 1920.f));
}

TEST(ChunkGrid, ListsChunksInRings) {
    const ChunkGrid grid = ReadGrid("<H ChunkRecord=\"" + std::string(30000, 'F') + "\"/>");
    std::string order;
    for (const ChunkId &chunk : grid.ListAround({}, 800)) order += chunk.GetName() + ' ';
    // The nearest ring comes first, so the viewer's own chunk loads before its surroundings. Rings
    // are square: 1_1 is included although its center is about 905 away.
    EXPECT_EQ(order, "0_0 0_1 0_-1 1_1 1_-1 -1_1 -1_-1 1_0 -1_0 ");
    for (int rings = 1; rings < 12; ++rings) {
        // The inner edge of the outermost ring. For two rings the range is 1280, nine chunks are
        // listed and column 1 begins at 320. The kept region must reach beyond that, or chunks
        // would be dropped right after loading.
        const float range = float(rings) * 640, lastEdge = (float(rings) - 1.5f) * 640;
        EXPECT_EQ(grid.ListAround({}, range).size(), size_t((2 * rings - 1) * (2 * rings - 1)));
        EXPECT_GT(grid.GetKeptRegion({}, range).max.x, lastEdge) << rings;
    }
}

} // namespace
} // namespace kivo::tests
