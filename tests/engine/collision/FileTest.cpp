#include "engine/common/WholeFile.h"
#include "tests/engine/collision/CollisionFixture.h"
#include "tests/support/CollisionFile.h"
#include "tests/support/ResourceFolder.h"

namespace kivo::collision {
namespace {

using tests::CollisionFile;
using Nodes = std::vector<CollisionFile::Node>;

constexpr Matrix3 kQuarterTurn = {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}};

std::string Words(std::initializer_list<uint32_t> words) {
    common::ByteWriter out;
    for (const uint32_t word : words) out.Write<uint32_t>(word);
    return out.Take();
}

class Files : public CollisionTest {
protected:
    bool Load(const std::string &bytes, const Vector3 &offset = {}) {
        const std::string name = "level" + std::to_string(count++) + ".col";
        folder.Write(name, bytes);
        return scene->Load(name.c_str(), offset);
    }
    const ColMeshData &DataOf(unsigned index) {
        return *static_cast<ColMesh *>(scene->GetColObject(index))->GetMeshData();
    }
    std::string Save(const std::string &name, bool append = false) {
        std::string bytes;
        EXPECT_TRUE(scene->Save((folder.Path() / name).c_str(), append));
        common::ReadWholeFile(folder.Path() / name, bytes);
        return bytes;
    }

    tests::ResourceFolder folder;
    int count = 0;
    // In the file, the second floor is at x = 10. Its rotation moves it to z = -10.
    CollisionFile level = {
        {{.shape = Floor(2, 7, 4)}, {Floor(2, 9).Moved({10, 0, 0}), Vector3{0, 3, 1}, kQuarterTurn, false}}};
};

TEST_F(Files, LoadsMeshesAtTheirPosition) {
    EXPECT_TRUE(Load(Words({77}) + level.Bytes() + Words({1}), {100, 0, 0}));
    EXPECT_TRUE(DataOf(0).UsesStoredHierarchy() && !DataOf(1).UsesStoredHierarchy());
    EXPECT_EQ(CastDown(101, 1.5f).GetColor(), 7u);
    EXPECT_THAT(CastDown(100.5f, -9).GetPoint(), IsNear({100.5f, 3, -9}));
}

TEST_F(Files, ASecondLoadSharesTheMeshes) {
    Load(level.Bytes());
    folder.Write("level0.col", CollisionFile{{{Floor(1)}}}.Bytes());
    EXPECT_TRUE(scene->Load("level0.col", {0, 5, 0}));
    EXPECT_TRUE(&DataOf(2) == &DataOf(0) && &DataOf(3) == &DataOf(1));
    EXPECT_THAT(CastDown(0.5f, -9).GetPoint(), IsNear({0.5f, 8, -9}));

    for (const unsigned index : {3, 1}) scene->RemoveColObject(scene->GetColObject(index));
    common::g_interfaces.resFileSystem->ClearResourceCache();
    EXPECT_TRUE(scene->Load("level0.col", {}));
    EXPECT_EQ(DataOf(2).GetTriangleCount(), 2);
}

TEST_F(Files, SavedFilesCanBeLoaded) {
    EXPECT_EQ(Save("empty.col"), "");
    level.meshes[0].shape = Floor(2, 7, 20); // enough triangles for subtrees
    level.meshes[0].hasHierarchy = false;
    Load(level.Bytes());
    AddBox({50, 0, 0});
    const std::string saved = Save("saved.col");
    EXPECT_EQ(Save("saved.col", true), saved + saved);
    EXPECT_FALSE(scene->Save((folder.Path() / "saved.col" / "below").c_str(), false));

    scene->RemoveAllColObjects();
    EXPECT_TRUE(Load(saved));
    EXPECT_TRUE(scene->GetColObjectCount() == 2 && DataOf(0).UsesStoredHierarchy() && DataOf(1).UsesStoredHierarchy());
    EXPECT_EQ(CastDown(0.5f, -9).GetColor(), 9u);
    EXPECT_EQ(Save("again.col"), saved);
    // For the first mesh, the file must contain neither a rotation nor a position.
    common::ByteReader reader(saved.data(), saved.size());
    reader.Skip(4);
    reader.Skip(reader.Read<uint32_t>());
    EXPECT_EQ(reader.Read<uint32_t>(), 1u);
}

TEST_F(Files, RebuildsInvalidHierarchies) {
    void (*const damages[])(Nodes &) = {
        [](Nodes &nodes) { nodes.back().index = 1000; },
        [](Nodes &nodes) { nodes.back().index = 0; },
        [](Nodes &nodes) { nodes.back().index = -1; },
        [](Nodes &nodes) { nodes[1].index = INT32_MIN; },
        [](Nodes &nodes) { nodes[1].index += 2; },
        [](Nodes &nodes) { nodes[1].max = nodes[1].min; },
        [](Nodes &nodes) { nodes.back().max = nodes.back().min; },
        [](Nodes &nodes) { nodes.pop_back(); },
    };
    for (const auto damage : damages) {
        scene->RemoveAllColObjects();
        ASSERT_TRUE(Load(CollisionFile{{{.shape = Floor(2, 7, 4), .damage = damage}}}.Bytes()));
        EXPECT_FALSE(DataOf(0).UsesStoredHierarchy()) << count;
        for (float x = -1.9f; x < 2; x += 0.5f)
            for (float z = -1.8f; z < 2; z += 0.5f) EXPECT_TRUE(CastDown(x, z).IsHit()) << count;
    }
}

TEST_F(Files, RefusesDamagedFiles) {
    const std::string whole = CollisionFile{{{Floor(1)}}}.Bytes();
    const auto replaced = [&](std::string_view old, std::string_view text) {
        return std::string(whole).replace(whole.find(old), text.size(), text);
    };
    Shape beyond = Floor(1), nowhere = Floor(1);
    beyond.indices[1] = 4;
    nowhere.vertices[2].position.y = NAN;
    const std::pair<std::string, const char *> cases[] = {
        {Words({3, 0, 0, 0}) + whole, ""},
        {Words({1, 8, 2, 0}), "file too old! we don't support loading collision chunk object anymore!"},
        {Words({1, 8, 9, 0}), "we only support loading collision mesh object!"},
        {Words({1, 8, 1, 0}), "Failed to build triangle mesh!"},
        {Words({1, 8, 1, 0x7FFFFFFF}), ""},
        {replaced("BULLETf", "BULLETd"), ""},
        {replaced("QBVH", "QBVH\x60"), ""},
        {replaced("ARAY", "ARAY\x31"), ""},
        {CollisionFile{{{.shape = beyond, .hasHierarchy = false}}}.Bytes(), ""},
        {CollisionFile{{{.shape = nowhere, .hasHierarchy = false}}}.Bytes(), ""},
    };
    for (const auto &[bytes, error] : cases) EXPECT_TRUE(!Load(bytes) && (!*error || log.Has(error))) << count;
    for (size_t size = 5; size < whole.size(); ++size) EXPECT_FALSE(Load(whole.substr(0, size))) << size;
    EXPECT_FALSE(scene->Load("missing.col", {}) || scene->Load("", {}));
    EXPECT_EQ(scene->GetColObjectCount(), 0u);

    EXPECT_FALSE(Load(whole + Words({3, 0x7FC00000, 0, 0})));
    EXPECT_EQ(scene->GetColObjectCount(), 1u);
}

} // namespace
} // namespace kivo::collision
