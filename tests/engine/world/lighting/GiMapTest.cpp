#include "engine/world/lighting/DynamicGiMap.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/GiMapFile.h"
#include "tests/support/world/Probe.h"

#include <cmath>
#include <gtest/gtest.h>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

TEST(FiniteHalf, RoundsToEvenAndHasNoInfinity) {
    const std::pair<float, uint16_t> cases[] = {
        {1, 0x3C00},          {-2, 0xC000},       {70000, 0x7C46},   {200000, 0x7FFF},  {-INFINITY, 0xFFFF},
        {NAN, 0x7FFF},        {2049, 0x6800},     {2051, 0x6802},    {2047.9f, 0x6800}, {0x1p-24f, 0x0001},
        {0x1.8p-24f, 0x0002}, {0x1p-25f, 0x0000}, {-1e-30f, 0x8000}, {0x1p-14f, 0x0400}};
    for (const auto &[value, half] : cases) EXPECT_EQ(FloatToFiniteHalf(value), half) << value;
    EXPECT_EQ(FiniteHalfToFloat(0x7C46), 70016);
    EXPECT_EQ(FiniteHalfToFloat(0x7FFF), 131008);
    for (uint32_t half = 0; half <= 0xFFFF; ++half)
        ASSERT_EQ(FloatToFiniteHalf(FiniteHalfToFloat(uint16_t(half))), half);
}

class GiMapTest : public testing::Test {
protected:
    GiMapTest() {
        // Cell (x, y, z) has the level x + 2y + 4z. Cells are 10 wide.
        GiMapFile::Volume &volume = file.volumes.emplace_back(GiMapFile::Volume{{100, 0, 0}, 10, {2, 2, 2}, {}});
        for (uint32_t level = 0; level < 8; ++level) {
            volume.cells.push_back(7 - level);
            volume.probes.push_back(GiMapFile::AllRound({float(7 - level), 0, 0}));
        }
        file.volumes.push_back({.cellSize = 200, .probes = {{{{50}, {0, 1}, {0, 0, 2}, {3}, {4}, {5, 6, 7}}}}});
        map.SetDefaultRadiance(GiMapFile::AllRound({-1, 0, 0}));
    }
    bool Load(const std::string &bytes, DynamicGiMap::Colors colors = DynamicGiMap::Colors::Halves) {
        return map.Load({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, colors);
    }
    float LevelAt(const Vector3 &center, float half = 1) const { return map.Sample(CubeAround(center, half))[0].x; }

    CapturedLog log;
    GiMapFile file;
    DynamicGiMap map;
};

TEST_F(GiMapTest, UsesTheCellsInTheCenterOfABox) {
    EXPECT_EQ(LevelAt({105, 5, 5}), -1);
    ASSERT_TRUE(Load(file.Bytes()));
    const struct {
        Vector3 center;
        float half, level;
    } cases[] = {
        {{115, 5, 5}, 1, 1},         {{105, 15, 5}, 1, 2},        {{105, 5, 15}, 16, 4}, // only 0.3 of the box counts
        {{111.5f, 5, 5}, 10, 0.75f}, {{110, 10, 10}, 1000, 3.5f}, {{115, 15, 5}, 0, 3},  // the box has no volume
        {{120, 20, 20}, 0, 7},       {{150, 5, 5}, 1, 50},        {{-5, 5, 5}, 1, -1},   {{NAN, 5, 5}, 1, -1}};
    for (const auto &row : cases) EXPECT_NEAR(LevelAt(row.center, row.half), row.level, 1e-4) << &row - cases;
    EXPECT_EQ(map.Sample(CubeAround({50, 50, 50}, 0)), file.volumes[1].probes[0]);

    file.hasFloats = true;
    file.volumes[1].probes[0][0].x = 70000;
    ASSERT_TRUE(Load(file.Bytes(), DynamicGiMap::Colors::Floats));
    EXPECT_EQ(LevelAt({150, 5, 5}, 0), 70016);
}

TEST_F(GiMapTest, ABrokenFileKeepsTheOldMap) {
    ASSERT_TRUE(Load(file.Bytes()));
    const auto broken = [&](auto change) {
        GiMapFile other = file;
        other.volumes[0].probes.assign(8, {});
        change(other.volumes[1]);
        return other.Bytes();
    };
    const std::string whole = broken([](auto &) {});
    const std::string cases[] = {"",
                                 std::string(4, '\0'),
                                 whole.substr(0, whole.size() - 1),
                                 "\3" + whole.substr(1),
                                 broken([](auto &volume) { volume.cells = {1}; }),
                                 broken([](auto &volume) { volume.cellSize = 0; }),
                                 broken([](auto &volume) { volume.min.x = NAN; }),
                                 broken([](auto &volume) {
                                     volume.size = {1, 0, 1};
                                 }),
                                 broken([](auto &volume) {
                                     volume.size = {1u << 31, 1u << 31, 4};
                                 })};
    for (const std::string &bytes : cases) {
        log.Clear();
        EXPECT_FALSE(Load(bytes)) << &bytes - cases;
        EXPECT_TRUE(log.Has("invalied dynamic GI map data"));
        EXPECT_EQ(LevelAt({115, 5, 5}, 0), 1);
    }
}

} // namespace
} // namespace kivo::world
