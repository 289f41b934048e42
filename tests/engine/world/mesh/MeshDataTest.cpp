/*
 * Loads models from files and checks the resulting mesh data, the logged warnings and the lifetime
 * of shared data. A test describes a model in memory, writes its files to the rig's folder with
 * Save, overwrites or removes one of them where it needs a fault, and then loads the model by
 * name. Loaded data are shared by path and outlive their last reference until the garbage is
 * cleared, so tests that need a fresh load use a new name, switch the cache off or clear the
 * garbage first.
 */
#include "engine/common/Hash.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "tests/engine/world/mesh/SampleMeshes.h"
#include "tests/support/AnimFile.h"
#include "tests/support/Misspellings.h"
#include "tests/support/world/ModelStage.h"

#include <future>

namespace kivo::world {
namespace {

using math3d::Vector3;
using testing::HasSubstr;
using tests::ModelFile;
using tests::Shape;

class MeshDataTest : public tests::ModelStage {
protected:
    // The square has 4 vertices and 2 triangles, the box 24 vertices and 12 triangles. Tests rely
    // on the totals of 28 and 14, and on the order of the sub-meshes and materials.
    static ModelFile Pair() {
        return ModelFile::Of(Shape::Square().Moved({-2, 0, 0}), {.name = "first"}, "left")
            .Add(Shape::Box({1, 2, 3}), {.name = "second"}, "right");
    }
    // Replaces all sections of the pair by one socket that is bound to the file at `path`, which
    // makes loading this model load that file too.
    static ModelFile Carrying(const char *path) {
        ModelFile file = Pair();
        file.sections = {
            {"Sockets", {}, {}, {{"S", {{"Name", "hand"}}, {}, {{"BoundObject", {{"ObjectFile", path}}}}}}}};
        return file;
    }
    // Reads sub-meshes 0 and 1 without a check, so the data must have at least two of them.
    static std::string MaterialNames(const MeshData &data) {
        return data.GetSubMeshMaterial(0)->GetDisplayName() +
               (' ' + std::string(data.GetSubMeshMaterial(1)->GetDisplayName()));
    }

    // The manager is a single instance that outlives a test, so a test that changes its settings
    // has to restore them.
    MeshDataMgr &manager = MeshDataMgr::Instance();
};

// Both encodings must give the same data. The values are picked for their edge cases: an empty
// BoundingInfo, a mask wider than eight bits, a repeated property and a cut bone without an index.
TEST_F(MeshDataTest, ReadsTextAndBinaryDescriptions) {
    for (const bool isBinary : {false, true}) {
        ModelFile file = Pair();
        file.isBinary = isBinary;
        file.attributes = {{"BoundingInfo", ""}, {"CompatibleMask", 0x1FFu}};
        file.mesh.subMeshes[0].attributes = {{"BoundingInfo", "(1,2,3),(4,5,6),7"}};
        // A half size of zero does not count as bounds. The expected (1, 2, 3) is the size of the
        // box shape itself.
        file.mesh.subMeshes[1].attributes = {{"BoundingHalf", std::vector<float>{0, 0, 0}}};
        file.sections = {{"LogicProperties",
                          {},
                          {},
                          {{"Kind", {{"type", 1}, {"value", 5}}}, {"Kind", {{"type", 2}, {"value", "door"}}}}},
                         {"CutBones", {}, {}, {{"A", {{"BoneIdx", 3}}}, {"B"}}}};
        const MeshDataPtr data = LoadMesh(Save(isBinary ? "binary" : "text", file));
        EXPECT_EQ(data->GetSubMeshes()[0].bounds.radius, 7);
        EXPECT_EQ(data->GetSubMeshes()[1].bounds.half, (Vector3{1, 2, 3}));
        EXPECT_EQ(data->GetMeshBounds().half, (Vector3{4, 5, 6})); // around both sub-meshes
        // Of two entries with the same name the later one wins, so the number 5 gives way to
        // "door". The lookup below is case-sensitive.
        EXPECT_EQ(*data->GetLogicProperty("Kind"), LogicProperty("door"));
        EXPECT_FALSE(data->GetLogicProperty("kind"));
        EXPECT_THAT(data->GetCutBones(), testing::ElementsAre(3));
        // The mask 0x1FF needs nine bits, and only 0xFF of it remains.
        EXPECT_EQ(data->GetGimFile().compatibleMask, 0xFF);
        EXPECT_EQ(MaterialNames(*data), "first second");
    }
}

// Loads a correct description, which must log nothing about its file, and then copies with one
// mistake each, which must log exactly the warning that belongs to the mistake.
TEST_F(MeshDataTest, LogsMistakesInDescriptions) {
    ModelFile right = Pair();
    right.attributes = {{"CompatibleMask", 1u}, {"HwInstancingEnable", true}};
    right.sections = {{"LogicProperties", {}, {}, {{"Kind", {{"type", 1}, {"value", 5}}}}},
                      {"CutBones", {}, {}, {{"A", {{"BoneIdx", 3}}}}},
                      {"Sockets", {{"Version", 4}}, {}, {{"S", {{"Name", "hand"}, {"BindType", 7u}, {"Flag", 1}}}}}};
    // Save writes the whole set of files, then the description alone is overwritten, so the mesh
    // and the materials stay correct. Clearing the log before loading ties the warnings to this
    // load.
    const auto load = [&](const std::string &name, const BinaryXmlNode &root) {
        Save(name, right);
        rig.folder.Write(name + ".gim", tests::EncodeTextXml(root));
        rig.log.Clear();
        LoadMesh(name + ".gim");
    };
    load("right", right.ToNode());
    EXPECT_FALSE(rig.log.Has("right.gim: "));
    int number = 0;
    for (const auto &[root, warning] : tests::GetMisspelledCopies(right.ToNode(), {"Sub0", "Sub1", "Kind", "A", "S"})) {
        // A new name for each copy keeps the loader from returning the shared data of an earlier
        // copy, which would log nothing.
        const std::string name = "slip" + std::to_string(number++), line = "Gim file " + name + ".gim: " + warning;
        load(name, root);
        EXPECT_TRUE(rig.log.Has(line)) << line;
    }
    // Without this check the test would also pass if no misspelled copies were made.
    EXPECT_GT(number, 20);
    rig.log.Clear();
}

// Does the same for the sections that need a skeleton. The bone indices of 1 in the description
// refer to the second bone of RichMesh, and the one GisFiles entry goes with its animation bounds
// for one file.
TEST_F(MeshDataTest, LogsMistakesInCharacterDescriptions) {
    tests::AnimFile{{{"walk"}}}.Save(rig.folder.Path() / "walk");
    ModelFile right = Pair();
    right.mesh = tests::RichMesh(true);
    right.attributes = {{"BoundingBone", 1u}};
    right.sections = {
        {"GisFiles", {}, {}, {{"File", {{"value", "walk.gis"}}}}},
        {"JiggleBones",
         {},
         {},
         {{"Bone",
           {{"name", "tail"}, {"constraint", std::vector{1.f, 1.f, 1.f}}, {"info", std::vector{1.f, 1.f, 1.f}}}}}},
        {"Triggers",
         {},
         {},
         {{"walk",
           {},
           {},
           {{"step",
             {},
             {},
             {{"T",
               {{"Type", 1u},
                {"SocketName", ""},
                {"Spark", "Start"},
                {"ObjectFileID", 0u},
                {"BoneIndex", 1u},
                {"AnimChangedRespond", true}}}}}}}}}};
    int number = 0;
    // Returns the start of the warnings for the file it has just loaded, so callers can append the
    // expected text. It also counts the loads, beginning with the correct description as hero0.
    const auto load = [&](const BinaryXmlNode &root) {
        const std::string name = "hero" + std::to_string(number++);
        Save(name, right);
        rig.folder.Write(name + ".gim", tests::EncodeTextXml(root));
        rig.log.Clear();
        LoadMesh(name + ".gim");
        return "Gim file " + name + ".gim: ";
    };
    EXPECT_FALSE(rig.log.Has(load(right.ToNode())));
    for (const auto &[root, warning] :
         tests::GetMisspelledCopies(right.ToNode(), {"Sub0", "Sub1", "File", "Bone", "walk", "step", "T"})) {
        const std::string line = load(root) + warning;
        EXPECT_TRUE(rig.log.Has(line)) << line;
    }
    // The correct description is counted too, so more than 30 loads mean at least 30 mistakes.
    EXPECT_GT(number, 30);
    rig.log.Clear();
}

// The geometry comes from the file in the Mesh attribute, but the materials come from the file
// beside the description, here skin.mtg and not art/owner.mtg.
TEST_F(MeshDataTest, UsesTheMeshOfAnotherModel) {
    Save("art/owner", Pair());
    rig.folder.Write("skin.gim", "<Kivo Mesh='art/owner.mesh'/>");
    rig.folder.Write("skin.mtg", tests::MaterialGroupFile{.materials = {{{.name = "a"}}, {{.name = "b"}}}}.Text());
    const MeshDataPtr data = LoadMesh("skin.gim");
    EXPECT_EQ(data->GetSubMeshes()[1].name, "right");
    EXPECT_EQ(data->GetVertexData().vertexCount, 28u);
    EXPECT_EQ(MaterialNames(*data), "a b");
}

TEST_F(MeshDataTest, SubMeshesFindTheirMaterials) {
    ModelFile file = Pair();
    file.materials.version = 258;
    // Sub-mesh 0 uses slot 0, which holds material 1, and sub-mesh 1 uses slot 1, which holds
    // material 0. The names therefore come out swapped. The four sevens are the further material
    // ids of slot 0.
    file.materials.slots = {{{1}, {7, 7, 7, 7}}, {{0}}};
    for (uint32_t i : {0, 1}) file.mesh.subMeshes[i].attributes = {{"MtlSlotIdx", i}};
    const MeshDataPtr slots = LoadMesh(Save("slots", file));
    EXPECT_EQ(MaterialNames(*slots), "second first");
    EXPECT_EQ(slots->GetSubMeshes()[0].materialId[3], 7u);

    file = Pair();
    // The pair has only the materials 0 and 1, so id 2 is reported and the first material takes
    // its place.
    file.mesh.subMeshes[1].material = 2;
    const MeshDataPtr wrong = LoadMesh(Save("wrong", file));
    EXPECT_EQ(MaterialNames(*wrong), "first first");
    EXPECT_THAT(TakeWarnings(), HasSubstr("SubMesh 1 ref to a wrong Material id 2"));
    // Slot 1 leads to the second material here, and the material for sub-mesh 0 is borrowed from
    // the other mesh data, where sub-mesh 0 has "second".
    wrong->SetSubMeshMtlSlot(1, 1);
    wrong->SetSubMeshMaterial(0, slots->GetSubMeshMaterial(0));
    EXPECT_EQ(MaterialNames(*wrong), "second second");

    Save("bare", file);
    // Without a material file each sub-mesh gets a material with its own name and its own index as
    // the id. The wrong id 2 in the mesh file therefore no longer matters, and the model can still
    // be drawn.
    std::filesystem::remove(rig.folder.Path() / "bare.mtg");
    const MeshDataPtr bare = LoadMesh("bare.gim");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Failed to load bare.mtg"));
    EXPECT_EQ(MaterialNames(*bare), "left right");
    EXPECT_EQ(bare->GetSubMeshes()[1].materialId[0], 1u);
    Add("bare.gim", Cell(2));
    EXPECT_EQ(Row()[1], 'w');
}

// Each case overwrites one file of a correct model. The two versions lie directly above and below
// the accepted range, and cutting off the last byte damages the block table at the end. A
// description that cannot be parsed is reported like a missing one.
TEST_F(MeshDataTest, ReportsTheReasonForBrokenFiles) {
    const std::string mesh = Pair().mesh.Bytes();
    const auto withVersion = [](uint32_t version) {
        return tests::MeshFile{Pair().mesh.subMeshes, {}, {}, version}.Bytes();
    };
    const std::tuple<const char *, std::string, const char *> cases[] = {
        {".mesh", withVersion(0x50003), "gim file version is too new"},
        {".mesh", withVersion(0x30018), "gim file version too old 30018!"},
        {".mesh", mesh.substr(0, mesh.size() - 1), "is damaged: block table"},
        {".gim", "<Kivo><SubMesh/></Kivo>", "Can not read gim file"},
        {".gim", "<Kivo", ".gim is not found!"},
    };
    for (int count = 0; const auto &[extension, bytes, reason] : cases) {
        const std::string stem = "broken" + std::to_string(count++), path = Save(stem, Pair());
        rig.folder.Write(stem + extension, bytes);
        EXPECT_FALSE(world.CreateModel(path.c_str())) << reason;
        EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr(reason), HasSubstr("is not loaded(3, -1).")));
    }
}

// A missing description is replaced by a default model in a striking color. The second half
// removes that way out: the replacement is missing as well, so loading must give null instead of
// trying again and again.
TEST_F(MeshDataTest, ReplacesMissingFiles) {
    Model &model = Add("gone.gim", {0, -0.5f, 2});
    EXPECT_THAT(TakeWarnings(), HasSubstr("Gim file gone.gim is not found!"));
    EXPECT_EQ(model.GetResName().View(), "common\\invalidres\\model.gim");
    EXPECT_GT(Show().Count(0xFF00FF), 100u);

    const std::string original = manager.GetReplacement();
    world.SetResourceReplacement(TypeId::kModel, "also_gone.gim");
    Save("headless", Pair());
    std::filesystem::remove(rig.folder.Path() / "headless.mesh");
    EXPECT_FALSE(LoadMesh("headless.gim"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("mesh file headless.mesh is not found!"));
    // The setting belongs to the single manager and would otherwise affect later tests.
    manager.SetReplacement(original);
}

// Both kinds of slashes lead to the same entry. Loading with the cache off makes a second object
// for the same path, and this newer one takes over the entry.
TEST_F(MeshDataTest, SharesDataOfAFile) {
    Save("art/pair", Pair());
    MeshDataPtr first = LoadMesh("art/pair.gim");
    EXPECT_EQ(LoadMesh("art\\pair.gim"), first);

    rig.loader.SetResObjectCache(false);
    const MeshDataPtr second = LoadMesh("art/pair.gim");
    rig.loader.SetResObjectCache(true);
    EXPECT_NE(second, first);
    first.reset();
    EXPECT_EQ(LoadMesh("art/pair.gim"), second); // deleting the first one must not remove the second one from the table
    // The first object has no owner any more, but it stays alive until the garbage is cleared.
    EXPECT_EQ(MeshData::GetLiveCount(), 2);
    world.ClearGarbage();
    EXPECT_EQ(MeshData::GetLiveCount(), 1);

    utils::XmlDoc report;
    report.CreateRoot("Kivo");
    manager.DumpStats(report);
    // Only `second` still holds a reference. The 14 triangles are 2 of the square and 12 of the
    // box.
    EXPECT_STREQ(report->GetAttributeStr("MeshDataMgr/MeshData", "ref_count"), "1");
    EXPECT_STREQ(report->GetAttributeStr("MeshDataMgr/MeshData/VertexInfo", "tri_count"), "14");
}

// A bound file is the same shared object that a direct load returns. Hen needs egg and egg needs
// hen, so the chain is cut where hen would be loaded again, and the socket of egg stays empty.
// This must not depend on the cache, hence both settings.
TEST_F(MeshDataTest, SocketsLoadTheirFilesWithoutCycles) {
    Save("sword", Pair());
    EXPECT_EQ(LoadMesh(Save("knight", Carrying("sword.gim")))->GetSockets()[0].boundObjects[0].resource.get(),
              LoadMesh("sword.gim").get());
    Save("hen", Carrying("egg.gim"));
    Save("egg", Carrying("hen.gim"));
    for (const bool isCached : {true, false}) {
        rig.loader.SetResObjectCache(isCached);
        const MeshDataPtr hen = LoadMesh("hen.gim");
        EXPECT_THAT(TakeWarnings(), HasSubstr("[hen.gim] needs itself"));
        MeshData *egg = MeshData::Of(hen->GetSockets()[0].boundObjects[0].resource.get());
        EXPECT_FALSE(egg->GetSockets()[0].boundObjects[0].resource);
    }
}

// Two threads enter the same cycle from opposite ends, so each may need the mesh that the other is
// loading. Waiting for each other would hang the test. The first clearing may run during the other
// load, and the second makes the next round load anew.
TEST_F(MeshDataTest, ThreadsMayLoadCyclicMeshes) {
    Save("hen", Carrying("egg.gim"));
    Save("egg", Carrying("hen.gim"));
    for (int round = 0; round < 50; ++round) {
        auto hen = std::async(std::launch::async, [] { return LoadMesh("hen.gim")->GetLoadState(); });
        EXPECT_EQ(LoadMesh("egg.gim")->GetLoadState(), LoadState::Loaded);
        world.ClearGarbage();
        EXPECT_EQ(hen.get(), LoadState::Loaded);
        world.ClearGarbage();
    }
    // Which warnings appear depends on how the threads meet, so they are dropped unchecked.
    TakeWarnings();
}

TEST_F(MeshDataTest, ContainsCollisionShapesAndBones) {
    ModelFile file = Pair();
    file.mesh = tests::RichMesh(true);
    // The entry names no file, but it still counts as the one animation file that RichMesh has
    // bounds for.
    file.sections = {{"GisFiles", {}, {}, {{"File"}}},
                     {"Sockets",
                      {},
                      {},
                      {{"A", {{"Name", "a"}, {"BoneName", "Root"}}}, {"B", {{"Name", "b"}, {"BoneName", "tail"}}}}}};
    const MeshDataPtr held = LoadMesh(Save("rich", file));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Socket b is linked to bone tail, but no bone named tail exist! rich.gim"));
    auto &data = dynamic_cast<MeshSkeletalData &>(*held);
    // "Root" finds the bone "ROOT" at index 1, since case does not matter. A socket with an
    // unknown bone is kept, with -1 as its bone.
    EXPECT_EQ(data.GetSockets()[size_t(data.FindSocketIndex("a"))].bone, 1);
    EXPECT_EQ(data.GetSockets()[1].bone, -1);
    EXPECT_EQ(data.GetRootBoneMatrix().GetRow(3), (Vector3{0, 1, 0}));
    data.RenameBone(0, "leg");
    // The name hashes must follow a renaming, or the bone would be found only under its old name.
    EXPECT_EQ(data.FindBoneByHash(common::HashString("leg")), 0);

    EXPECT_EQ(data.GetCollisionArrays()->positions.size(), 24u);
    EXPECT_TRUE(data.GetVertexArrays()->isRigid);
    EXPECT_EQ(data.GetVertexArrays()->bone, 1);
    // Picking begins with its own shape, a square on bone 1. Usage 1 makes it share the arrays of
    // the collision shape, -1 switches it off without a warning, and 0 is refused with one.
    data.SetBlockUsage(BlockUsage::Picking, 1);
    EXPECT_EQ(data.GetVertexArrays()->part, data.GetCollisionArrays());
    data.SetBlockUsage(BlockUsage::Picking, -1);
    EXPECT_FALSE(data.GetVertexArrays());
    EXPECT_EQ(TakeWarnings(), "");
    data.SetBlockUsage(BlockUsage::Picking, 0);
    EXPECT_THAT(TakeWarnings(), HasSubstr("unable to use mesh data for picker data!"));
}

// The two models are never destroyed, and the test still holds their mesh data. Shutdown reports
// both leaks and empties the data, but the held pointer stays valid.
TEST_F(MeshDataTest, ReportsLeaks) {
    MeshDataPtr data = LoadMesh(Save("pair", Pair()));
    world.CreateModel("pair.gim");
    world.CreateModel("pair.gim");
    world.Shutdown();
    scene = nullptr;
    EXPECT_THAT(TakeWarnings(),
                testing::AllOf(HasSubstr("model leak, count: 2"), HasSubstr("meshdata leak: pair.gim")));
    EXPECT_EQ(data->GetSubMeshCount(), 0u);
}

} // namespace
} // namespace kivo::world
