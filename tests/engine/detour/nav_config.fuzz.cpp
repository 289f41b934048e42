/*
 * Feeds arbitrary bytes through XML parsing and config reading, writes the config back, and builds
 * navigation for a single triangle if the settings pass the checks.
 */
#include "engine/detour/build/TileBuilder.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/Fuzz.h"
#include "tests/support/NavFiles.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() { return {tests::NavFiles{.squares = 1}.Config(), detour::WriteNavConfig({})}; }

void FuzzOne(std::span<const uint8_t> input) {
    utils::XmlDoc document;
    detour::NavConfig config;
    if (!document.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()}) ||
        !ReadNavConfig(document, config))
        return;
    // The text is dropped. Writing comes before the build checks so that it also runs for settings
    // that cannot be built with.
    WriteNavConfig(config);
    // Large tiles only cost time.
    if (!CanBuildWith(config.recast) || GetTileColumn({}, config.recast).half.x > 32 * config.recast.CellSize) return;
    detour::NavGeometry floor = {.triangles = {{0, 1, 2}}};
    for (const math3d::Vector3 corner : {math3d::Vector3{-9, 0, -9}, {-9, 1, 30}, {30, 0, -9}}) floor.AddVertex(corner);
    detour::NavBuildResults results;
    buildNavigation({floor, detour::ChunkyTriMesh(floor)}, results, {}, config.recast);
}
