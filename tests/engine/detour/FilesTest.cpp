/*
 * Writes navigation files into a temporary folder, loads them and checks the resulting tiles,
 * paths and warnings. A file set is a .nav header plus a folder of the same name with one .tile
 * file per tile. The tests damage, combine, save and stream such sets, mostly through the mesh
 * "main"; a second mesh, "fresh", is rebuilt for each load that must start empty. Warnings collect
 * until TakeWarnings is called, so a test takes them after the step that should cause them.
 */
#include "engine/common/WholeFile.h"
#include "tests/support/Misspellings.h"
#include "tests/support/world/NavStage.h"

namespace kivo::detour {
namespace {

using testing::HasSubstr;
using tests::NavFiles;

// The helpers return values that keep a refused load apart from a load that succeeds but adds no
// tiles.
class NavMeshFiles : public tests::NavStage {
protected:
    std::string Absolute(const std::string &name) const { return (rig.folder.Path() / name).string(); }
    // Loads the file into a new mesh.
    const DetourMesh *LoadFresh(const char *path) {
        // Removing the mesh first drops the tiles of the previous call. On the first call there is
        // nothing to remove, and the result is ignored.
        navigation.RemoveMesh("fresh");
        navigation.AddMesh("fresh");
        return navigation.Load("fresh", path, {}) ? navigation.FindMesh("fresh") : nullptr;
    }
    // Returns 99 if the load fails, so that an expected count of 0 proves the load succeeded
    // without adding a tile.
    size_t CountFresh(const char *path) {
        return LoadFresh(path) ? navigation.FindMesh("fresh")->GetTiles()->GetTiles().size() : 99;
    }
    // Each round updates the scene, resumes the loader and yields to other threads, until the
    // stream of "main" has no load left. It would not end if a load never finished.
    void FinishLoads() {
        while (mesh.GetStream()->IsLoading()) scene->Update(0), rig.loader.Resume(), std::this_thread::yield();
    }

    // Eight squares of 2 units make two tiles of 8 units: tile 0,0 covers x 0 to 8 and tile 1,0
    // covers x 8 to 16.
    NavFiles town = {.rows = {"........"}};
};

TEST_F(NavMeshFiles, LoadsVersionsFromThreeOn) {
    for (town.version = 3; town.version <= 6; ++town.version) {
        WriteNav(town);
        // The capital letter differs from the name used elsewhere in this test, so the lookup must
        // not depend on case.
        ASSERT_TRUE(LoadFresh("Town.nav")) << town.version;
        EXPECT_EQ(navigation.FindPath("fresh", {1, 0, 1}, {15, 0, 1}, 0).back().x, 15);
    }
    town.version = 4;
    WriteNav(town);
    // The folder now holds three tile files while the header counts two. The load still succeeds,
    // but with no tiles, and the warning gives both counts.
    Write("town/more.tile", "");
    EXPECT_EQ(CountFresh("town.nav"), 0);
    EXPECT_THAT(TakeWarnings(), HasSubstr("tile file not math with head file, 2, 3"));
}

TEST_F(NavMeshFiles, RefusesInvalidHeaders) {
    // Takes the settings by value, reduces them to one square and returns just the header, so the
    // tile file it refers to does not exist.
    const auto header = [](NavFiles nav) { return nav.rows = {"."}, nav.Files("a")["a.nav"]; };
    const std::string good = header({});
    // The cases run from a wrong start of the file to bad settings. The four bytes placed at
    // offset 60 need an explicit length, because a plain literal would end at its first zero. The
    // last header is valid and fails only because its tile file is absent.
    const std::pair<std::string, const char *> cases[] = {
        {"MSET" + good.substr(4), "Loading not detour file : a.nav"},
        {header({.version = 2}), "Loading detour file  a.nav of version 2, while cur version is: 6"},
        {good.substr(0, good.size() - 1), "Loading detour file error"},
        {good.substr(0, 60) + std::string("\4\1\0\0", 4) + std::string(250, 'x') + good.substr(64),
         "Loading detour file error"},
        {header({.maxTiles = 0}), "Loading detour file error"},
        {header({.maxTiles = 1 << 30, .maxPolys = 1 << 30}), "Loading detour file error"},
        {header({.recast = {{"CellSize", "0"}}}), "load config error a.nav"},
        {header({.recast = {{"TileSize", "-1"}}}), "load config error a.nav"},
        {good, "can not read file a\\0_0_0.tile"},
    };
    for (const auto &[bytes, complaint] : cases) {
        Write("a.nav", bytes);
        // Loads into "main" each time, so no refused file may leave tile storage behind for the
        // next case.
        EXPECT_FALSE(navigation.Load("main", "a.nav", {}) || mesh.GetTiles());
        EXPECT_THAT(TakeWarnings(), HasSubstr(complaint));
    }
}

TEST_F(NavMeshFiles, LogsAndSkipsInvalidTiles) {
    WriteNav(town);
    const std::string good = town.Tile(1, 0);
    // Mirrors the memory layout of this one tile: four square polygons with two detail triangles
    // and two tree nodes each, and no detail vertices. The size check below guards the cast; other
    // rows in the town would need other array lengths.
    struct Tile {
        dtMeshHeader header;
        float vertices[25][3];
        dtPoly polys[4];
        dtLink links[28];
        dtPolyDetail details[4];
        uint8_t triangles[8][4];
        dtBVNode nodes[8];
    } sound;
    ASSERT_EQ(good.size(), sizeof sound);
    std::memcpy(&sound, good.data(), sizeof sound);
    // Many values are the first one out of range. With 25 vertices the last index is 24, so 25 is
    // refused. Neighbors are stored one higher than their index, so with four polygons 4 is still
    // valid and 5 is not. A tree node holds a plain index, so there 4 is already too large.
    // INT_MIN is special because its negation does not fit in an int.
    void (*const damages[])(Tile &) = {
        [](Tile &t) { t.header.magic = 0; },
        [](Tile &t) { t.header.version = 6; },
        [](Tile &t) { t.header.bvNodeCount = 9; },
        [](Tile &t) { t.header.vertCount = -1; },
        [](Tile &t) { t.header.offMeshBase = 3; },
        [](Tile &t) { t.vertices[1][1] = NAN; },
        [](Tile &t) { t.polys[1].vertCount = 7; },
        [](Tile &t) { t.polys[3].verts[2] = 25; },
        [](Tile &t) { t.polys[1].neis[0] = 5; },
        [](Tile &t) { t.details[3].triCount = 3; },
        [](Tile &t) { t.details[3].vertCount = 1; },
        [](Tile &t) { t.triangles[7][1] = 4; },
        [](Tile &t) { t.triangles[0][3] = t.triangles[1][3] = 0; },
        [](Tile &t) { t.nodes[2].i = 4; },
        [](Tile &t) { t.nodes[0].i = INT_MIN; },
    };
    // Each damage is applied to a new copy of the sound tile. The count of 1 shows that tile 0,0
    // still loads beside the bad one, and the pointer difference prints the index of the failing
    // case.
    for (const auto &damage : damages) {
        Tile tile = sound;
        damage(tile);
        Write("town/1_0_0.tile", NavFiles::TileFile({reinterpret_cast<const char *>(&tile), sizeof tile}));
        EXPECT_EQ(CountFresh("town.nav"), 1) << &damage - damages;
        EXPECT_THAT(TakeWarnings(), HasSubstr("town\\1_0_0.tile"));
    }
    // Cuts the file after 99 bytes, which also costs only this tile.
    Write("town/1_0_0.tile", NavFiles::TileFile(good).substr(0, 99));
    EXPECT_EQ(CountFresh("town.nav"), 1);
    EXPECT_THAT(TakeWarnings(), HasSubstr("tile file error, ref:-1"));
    // Each tile has four polygons, so a limit of two keeps out both, although their data is valid.
    town.maxPolys = 2;
    WriteNav(town);
    EXPECT_EQ(CountFresh("town.nav"), 0);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Unable to add tile: (1, 0)"));
}

TEST_F(NavMeshFiles, CombinesFilesWithTheSameSettings) {
    // The offset of 4 is half a tile and moves nothing; its height of 3 is not applied either.
    ASSERT_TRUE(LoadNav(town, {4, 3, 0}));
    EXPECT_EQ(mesh.GetHeight(1, 1), 0);
    // A cell size this close to 0.25 still matches, and a different region size does not prevent
    // combining.
    town.recast = {{"CellSize", "0.24995"}, {"RegionMinSize", "9"}};
    // The width of two tiles, with a rounding error.
    ASSERT_TRUE(LoadNav(town, {std::nextafter(16.f, 0.f), 0.25f, 0}));
    // Crosses x 16, where the two files meet, so their tiles must have been linked.
    EXPECT_EQ(navigation.FindPath("main", {1, 0, 1}, {31, 0, 1}, 0).back(), (Vector3{31, 0, 1}));
    EXPECT_EQ(mesh.GetHeight(31, 1), 0.25f);
    // A file replaces an existing tile only at its own origin.
    ASSERT_TRUE(LoadNav(town, {8, 5, 0}));
    // The file now starts at tile 1,0, which gets height 5. Its second tile would fall on 2,0,
    // which keeps 0.25.
    EXPECT_EQ(std::pair(*mesh.GetHeight(9, 1), *mesh.GetHeight(17, 1)), std::pair(5.f, 0.25f));

    town.recast = {{"CellSize", "0.251"}};
    // All three loads must fail for different reasons: a cell size too far off, a version too old
    // for adding to a filled mesh, and an offset that is not a number.
    EXPECT_FALSE(LoadNav(town, {0, 0, 8}) || LoadNav({.rows = {"."}, .version = 4}, {0, 0, 8}) ||
                 LoadNav({.rows = {"."}}, {NAN, 0, 0}));
    EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr("recast config different: cell size 0.251000, 0.250000"),
                                               HasSubstr("version too old, do not support add in")));
    EXPECT_EQ(ListTiles(), "0,0 1,0 2,0 3,0");
    navigation.RemoveTilesOutside({{12, 0, 1}, {9, 0, 0}});
    EXPECT_EQ(ListTiles(), "1,0 2,0");
}

TEST_F(NavMeshFiles, LoadsWhatItSavesAndKeepsOldFilesOnFailure) {
    ASSERT_TRUE(LoadNav(town, {-8, 0, 0}));
    // The flag includes the highest of its 16 bits, and the cost has a fraction, so a narrower or
    // rounded format would show.
    mesh.SetDetourConfig({.PickExtension = {1, 2, 3}, .AreaCost = {1, 2.5f}, .Flag = 0x8003});
    ASSERT_TRUE(mesh.Save(Absolute("saved.nav")));
    const DetourMesh *saved = LoadFresh("saved.nav");
    ASSERT_TRUE(saved);
    // Comparing the written settings covers many fields at once, but a field missing from the
    // writer would be missing on both sides. The next check therefore reads two values directly.
    EXPECT_EQ(WriteNavConfig({saved->GetBuildConfig(), saved->GetDetourConfig()}),
              WriteNavConfig({mesh.GetBuildConfig(), mesh.GetDetourConfig()}));
    EXPECT_EQ(std::pair(saved->GetDetourConfig().Flag, saved->GetDetourConfig().AreaCost[1]),
              std::pair(uint16_t(0x8003), 2.5f));

    // Only the tile that has changed is written again.
    const auto old = std::filesystem::file_time_type();
    for (const char *name : {"saved/-1_0_0.tile", "saved/0_0_0.tile"})
        std::filesystem::last_write_time(Absolute(name), old);
    // The point lies in tile 0,0, so tile -1,0 stays unchanged.
    const dtPolyRef poly = mesh.QueryPolys({3, 0, 1}, {3, 0, 1}, 1, 1).at(0);
    mesh.SetPolyArea(poly, 1);
    ASSERT_TRUE(mesh.Save(Absolute("saved.nav")));
    EXPECT_EQ(std::filesystem::last_write_time(Absolute("saved/-1_0_0.tile")), old);
    // The same reference must name the same polygon after reloading.
    EXPECT_EQ(LoadFresh(Absolute("saved.nav").c_str())->GetPolyArea(poly), 1);

    EXPECT_FALSE(LoadNav(town, {8, 0, 0})); // refused, because the area costs differ now
    Write("blocked.nav", "old");
    // Creates a folder with the name of the tile file, so that file cannot be created. The old
    // header must survive, since a new one would refer to tiles that were not saved.
    Write("blocked/0_0_0.tile/in the way", "");
    EXPECT_FALSE(mesh.Save(Absolute("blocked.nav")) || mesh.Save(Absolute("no/folder.nav")));
    std::string header;
    EXPECT_TRUE(common::ReadWholeFile(Absolute("blocked.nav"), header) && header == "old");
    EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr("detour config deffrent:area cost 1"),
                                               HasSubstr("can not create file"), HasSubstr("create dir errer")));
}

TEST_F(NavMeshFiles, NewSettingsResetTheMeshUnlessInvalid) {
    ASSERT_TRUE(LoadNav(town));
    // Neither a zero cell height nor an absent settings file may touch the two loaded tiles.
    EXPECT_FALSE(Configure({.recast = {{"CellHeight", "0"}}}) || navigation.LoadMeshConfig("main", "none.xml"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("detour config file none.xml open failed!"));
    EXPECT_EQ(ListTiles(), "0,0 1,0");
    // Tiles and polygons share 22 bits of a reference, so their product stays 4194304. Asking for
    // 1000 rounds up to 1024, which leaves 4096 polygons; 20000 is capped at 16384, which leaves
    // 256.
    for (const auto [asked, tiles, polys] : {std::array{1, 1, 4194304}, {1000, 1024, 4096}, {20000, 16384, 256}}) {
        ASSERT_TRUE(Configure({.maxTiles = asked}));
        const dtNavMeshParams &params = *mesh.GetTiles()->GetMesh().getParams();
        EXPECT_EQ(std::tuple(params.maxTiles, params.maxPolys, ListTiles()), std::tuple(tiles, polys, ""));
    }
    ASSERT_TRUE(mesh.SaveConfig(Absolute("own.xml")) && navigation.AddMesh("other") &&
                navigation.LoadMeshConfig("other", "own.xml"));
    EXPECT_TRUE(RecastConfigsMatch(navigation.FindMesh("other")->GetBuildConfig(), mesh.GetBuildConfig()));
}

TEST_F(NavMeshFiles, LogsEachMisspelledSetting) {
    using Node = BinaryXmlNode;
    Node recast = {"Recast"}, costs = {"AreaCost"};
    for (const char *name : {"CellSize", "CellHeight", "AgentHeight", "AgentRadius", "AgentMaxClimb", "AgentMaxSlope",
                             "RegionMinSize", "RegionMergeSize", "EdgeMaxLen", "EdgeMaxError", "VertsPerPoly",
                             "DetailSampleDist", "DetailSampleMaxError", "TileSize", "MaxTile"})
        recast.attributes[name] = 4;
    for (int i = 0; i < 16; ++i) costs.attributes["area" + std::to_string(i)] = 1;
    const Node detour = {"Detour", {{"PickExtension", "1,1,1"}, {"Flag", 1}}, {}, {costs}};
    const Node root = {"Kivo", {}, {}, {{"Config", {}, {}, {recast, detour}}}};
    int count = 0;
    // Each copy gets its own file name, so a warning can be matched to the file that caused it.
    const auto complain = [&](const Node &node) {
        const std::string path = "ways" + std::to_string(count++) + ".xml";
        Write(path, tests::EncodeTextXml(node));
        navigation.LoadMeshConfig("main", path.c_str());
        const std::string warnings = TakeWarnings();
        EXPECT_TRUE(warnings.empty() || warnings.find(path) != std::string::npos) << warnings;
        return warnings;
    };
    // The correct settings must be silent first, or the warnings below would prove nothing about
    // the misspelling.
    EXPECT_EQ(complain(root), "");
    for (const auto &[node, warning] : tests::GetMisspelledCopies(root, {}))
        EXPECT_THAT(complain(node), HasSubstr(warning));
}

TEST_F(NavMeshFiles, StreamsTilesAroundAllViewers) {
    // With one square per tile, the ten tiles are 2 units wide.
    WriteNav({.rows = {".........."}, .squares = 1});
    // A range of 2 around x 1 reaches x 3 and so needs tiles 0 and 1. The second viewer has range
    // 0 and needs only tile 9 below it.
    files.SetViewRange(0, 2, 0);
    files.SetViewerPosition(0, {1, 0, 1});
    const int32_t second = files.AddViewer();
    files.SetViewRange(second, 0, 0);
    files.SetViewerPosition(second, {19, 0, 1});
    ASSERT_TRUE(navigation.LoadAsync("main", "town.nav"));
    EXPECT_EQ(ListTiles(), "");
    FinishLoads();
    EXPECT_EQ(ListTiles(), "0,0 1,0 9,0");

    // Tile 0 goes at once, while the newly needed tiles 2 and 3 have not arrived yet.
    files.SetViewerPosition(0, {5, 0, 1});
    EXPECT_EQ(ListTiles(), "1,0 9,0");
    files.RemoveViewer(second);
    EXPECT_EQ(ListTiles(), "1,0");
    // The viewer moves on before tiles 2 and 3 are loaded, so they must not turn up later.
    files.SetViewerPosition(0, {11, 0, 1});
    FinishLoads();
    EXPECT_EQ(ListTiles(), "4,0 5,0 6,0");
    EXPECT_EQ(navigation.FindPath("main", {9, 0, 1}, {13, 0, 1}, 0).back().x, 13);

    // Tile 7 has not been in range so far, so its emptied file is read for the first time here.
    // The huge range must end at the ten tiles of the file, of which nine are valid.
    Write("town/7_0_0.tile", "");
    files.SetViewRange(0, 1e30f, 0);
    FinishLoads();
    EXPECT_EQ(mesh.GetTiles()->GetTiles().size(), 9);
    EXPECT_FALSE(navigation.LoadAsync("main", "town.nav"));
    EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr("tile file error"),
                                               HasSubstr("detour mesh main has navigation mesh already!")));

    // Removes a mesh while its tiles are being loaded.
    WriteNav({.rows = {".........."}, .squares = 1}, "other");
    ASSERT_TRUE(navigation.AddMesh("other") && navigation.LoadAsync("other", "other.nav") &&
                navigation.RemoveMesh("other"));
    // No task may remain that would deliver a tile to the removed mesh.
    EXPECT_EQ(rig.loader.GetTaskCount(), 0);
}

} // namespace
} // namespace kivo::detour
