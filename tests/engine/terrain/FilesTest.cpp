#include "engine/terrain/ChunkFile.h"
#include "engine/terrain/TerrainFile.h"
#include "tests/support/TerrainFiles.h"

#include <gmock/gmock.h>

namespace kivo::terrain {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using tests::TerrainFiles;
using Blocks = std::map<uint32_t, std::string>;

std::span<const uint8_t> AsBytes(const std::string &text) {
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}
std::string Words(auto... numbers) { return TerrainFiles::WordBytes(numbers...); }

TerrainFile ReadHeader(const TerrainFiles &land) {
    TerrainFile file;
    EXPECT_STREQ(file.Read(AsBytes(land.Header())), nullptr);
    return file;
}

ChunkData ReadChunk(const std::string &bytes, int dimension = 8) {
    ChunkData data;
    EXPECT_STREQ(ReadChunkFile(AsBytes(bytes), dimension, data), nullptr);
    return data;
}

TEST(TerrainFile, ReadsScalesByVersionAndKeepsDefaults) {
    TerrainFiles land = {.defaultScale = 3,
                         .gridSize = 5,
                         .chunks = {{-2, 2}},
                         .layerScales = {1, 2, 3, 4, 5, 6, 7, 8},
                         .layerIndices = {7, 6, 5, 4, 3, 2, 1, 0},
                         .waterScale = 2,
                         .waterEffect = "w.fx",
                         .isTransposed = true,
                         .castsShadows = true};
    const TerrainFile file = ReadHeader(land);
    EXPECT_THAT(file.layerScales, ElementsAre(8, 7, 6, 5, 4, 3, 2, 1));
    EXPECT_TRUE(file.waterScale == 2 && file.waterEffect == "w.fx" && file.isTransposed && file.flagA && !file.flagB);
    EXPECT_TRUE(file.IsPresent({-2, 2}));
    EXPECT_FALSE(file.IsPresent({2, -2}) || file.IsPresent({98, 1}) || file.IsPresent({INT_MIN, INT_MAX}));
    for (land.version = 1; land.version <= 2; ++land.version) EXPECT_THAT(ReadHeader(land).layerScales, Each(3));

    land.blockSize = 10012;
    const TerrainFile shorter = ReadHeader(land);
    EXPECT_TRUE(shorter.IsPresent({-2, 2}) && shorter.waterScale == 0.25f && !shorter.isTransposed);
    EXPECT_THAT(shorter.layerScales, Each(1));
}

TEST(TerrainFile, RefusesInvalidValues) {
    const std::string good = TerrainFiles{.waterEffect = "w.fx"}.Header();
    const std::pair<std::string, const char *> cases[] = {
        {TerrainFiles{.version = 13}.Header(), "terrain version too new to read"},
        {TerrainFiles{.version = 0}.Header(), "terrain version too old to read"},
        {"x" + good.substr(1), "not a terrain file"},
        {good.substr(0, 5000), "truncated"},
        {good.substr(0, good.size() - 1), "truncated"},
        {TerrainFiles{.dimension = 0}.Header(), "dimension"},
        {TerrainFiles{.dimension = 81}.Header(), "dimension"},
        {TerrainFiles{.unitSize = 0}.Header(), "unit"},
        {TerrainFiles{.unitSize = NAN}.Header(), "unit"},
        {TerrainFiles{.gridSize = 101}.Header(), "grid"},
        {TerrainFiles{.layerIndices = {-1}}.Header(), "index"},
        {TerrainFiles{.waterScale = INFINITY}.Header(), "scale"},
        {TerrainFiles{.blockSize = 10120}.Header(), "size"},
    };
    for (const auto &[bytes, why] : cases) {
        TerrainFile file;
        EXPECT_THAT(file.Read(AsBytes(bytes)), HasSubstr(why));
        EXPECT_EQ(file.dimension, 32);
    }
}

TEST(TerrainFile, DetectsTruncationAnywhere) {
    const std::string whole = TerrainFiles{.chunks = {{0, 0}}, .waterEffect = "w.fx"}.Header();
    for (size_t size = 0; size < whole.size(); ++size) {
        TerrainFile file;
        ASSERT_STREQ(file.Read(AsBytes(whole).first(size)), "the file is truncated") << size;
        ASSERT_FALSE(file.IsPresent({0, 0})) << size;
    }
}

TEST(ChunkFile, ReadsAllFormsOfHeightsAndBlendMaps) {
    TerrainFiles land = {.unitSize = 2,
                         .height = [](float x, float) { return x * 0.75f; },
                         .layers = {{"a"},
                                    {"b", [](float x, float z) { return z > 0 ? x / 8 : 0; }},
                                    {"c", [](float, float) { return 0.2f; }, "n"}}};
    for (const auto [heightsTag, blendTag] : {std::array{9u, 10u}, {2u, 7u}, {9u, 8u}}) {
        land.heightsTag = heightsTag, land.blendTag = blendTag;
        Blocks blocks = land.Blocks(0, 0);
        blocks[0] += Words(6, 4, 0, 11, 0, 16, 0, 0, 0, 17, 0, 0, 0, 0, 18, 0, 21, 0);
        const ChunkData data = ReadChunk(TerrainFiles::Join(blocks));
        const GroundVertex &vertex = data.vertices.at(9 * 2 + 6);
        EXPECT_EQ(vertex.position, (math3d::Vector3{4, 3, -4}));
        EXPECT_TRUE(vertex.normal.IsEqual({-0.6f, 0.8f, 0}, 1e-3f) && vertex.tangent.IsEqual({8, 6, 0}, 1e-2f));
        EXPECT_EQ(data.bounds.max, (math3d::Vector3{8, 6, 8}));
        EXPECT_NEAR(data.blend.GetWeight(21, 30, 1), 2.75f / 8, 0.003f);
        EXPECT_EQ(data.blend.GetWeight(30, 3, 1), 0);
        EXPECT_EQ(data.blend.GetWeight(31, 31, 2), 0.2f);
        EXPECT_EQ(data.layerNormals[1].path + ',' + data.layerNormals[2].path, ",n");
    }
}

TEST(ChunkFile, WaterSkipsCellsBelowTheGroundButNotHoles) {
    TerrainFiles land = {.height = [](float x, float) { return x; },
                         .isHole = [](float x, float z) { return x > 3 && z > 3; }};
    land.water = {.height = -2.5f, .covers = [](float, float z) { return z > 0; }};
    const ChunkData data = ReadChunk(land.Chunk(0, 0) + Words(19) + std::string(81 * 6, '\xFF'));
    EXPECT_EQ(data.indices.size(), 63 * 6);
    EXPECT_EQ(data.water->indices.size(), (2 * 4 + 1) * 6);
    EXPECT_TRUE(data.water->vertices[8].flow.IsEqual({2, 2, 2}, 1e-5f));
    EXPECT_EQ(data.water->vertices[8].groundHeight, 4);
}

// Files have no end mark. If a file is truncated between two blocks, only the later blocks are missing.
TEST(ChunkFile, DetectsTruncationInsideBlocks) {
    TerrainFiles land = {.dimension = 2, .layers = {{"a"}, {"b", [](float x, float) { return x; }, "n"}}};
    land.color = land.mask = [](float, float) { return 7u; };
    land.water = {.texture = "w"};
    land.lightMap = {.texture = "l"};
    land.effect = "e.fx", land.isReflected = true;
    for (const auto [heightsTag, blendTag] : {std::array{9u, 10u}, {2u, 7u}, {9u, 8u}}) {
        land.heightsTag = heightsTag, land.blendTag = blendTag;
        Blocks blocks = land.Blocks(0, 0);
        blocks[16] = Words(16, 0, 0, 0), blocks[19] = Words(19) + std::string(9 * 6, 'x'), blocks[21] = Words(21, 4, 0);
        std::string bytes = TerrainFiles::Join({});
        for (const auto &[tag, block] : blocks) {
            for (size_t size = 1; size < block.size(); ++size) {
                ChunkData data;
                ASSERT_STREQ(ReadChunkFile(AsBytes(bytes + block.substr(0, size)), 2, data), "the file is truncated")
                    << "block " << tag << " at " << size;
            }
            bytes += block;
            ChunkData data;
            EXPECT_EQ(ReadChunkFile(AsBytes(bytes), 2, data) == nullptr, tag >= heightsTag) << "behind block " << tag;
        }
    }
}

TEST(ChunkFile, RefusesInvalidBlocks) {
    const Blocks good = TerrainFiles{.layers = {{"a"}, {"b", [](float x, float) { return x; }}}}.Blocks(0, 0);
    const std::tuple<uint32_t, std::string, const char *> cases[] = {
        {0, "", "missing"},
        {1, "", "missing"},
        {9, "", "missing"},
        {0, Words(0, 548), "size"},
        {0, TerrainFiles{.dimension = 9}.Blocks(0, 0)[0], "dimension"},
        {0, TerrainFiles{.unitSize = -1}.Blocks(0, 0)[0], "unit"},
        {1, Words(1, 0), "layers"},
        {1, Words(1, 5), "layers"},
        {1, Words(1, 1, 260) + std::string(260, 'x'), "too long"},
        {3, TerrainFiles{.dimension = 4, .water = TerrainFiles::Water{}}.Blocks(0, 0)[3], "water"},
        {9, TerrainFiles{.height = [](float x, float) { return 1 / x; }}.Blocks(0, 0)[9], "finite"},
        {10, Words(10, 1 << 30, 0), "size"},
        {10, Words(10, 4, 1, 4, 0), "layer"},
        {10, Words(10, 4, 1, 1, 4, 0), "unpacked"},
        {11, Words(10, 2, 1, 1, 2) + "ab", "differ"},
        {19, Words(19), "fatal error, water flow without water!"},
        {20, Words(20), "unknown"},
        {21, Words(21, 9), "truncated"},
    };
    for (const auto &[tag, bytes, why] : cases) {
        Blocks blocks = good;
        blocks[tag] = bytes;
        ChunkData data;
        EXPECT_THAT(ReadChunkFile(AsBytes(TerrainFiles::Join(blocks)), 8, data), HasSubstr(why));
    }
}

} // namespace
} // namespace kivo::terrain
