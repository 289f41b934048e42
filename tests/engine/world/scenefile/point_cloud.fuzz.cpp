#include "engine/world/scene/PointCloudMgr.h"
#include "tests/support/Fuzz.h"
#include "tests/support/SceneFile.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    tests::PointCloudFile file = {.size = {2, 1, 1}, .levels = {1, 2}}, older = file;
    older.version.reset();
    return {file.Bytes(), older.Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    world::PointCloudData data;
    data.Read(input);
    world::PointCloudMgr clouds;
    clouds.Add(&data);
    for (const math3d::Vector3 &point : {math3d::Vector3{0.5f, 0, 0}, {1e9f, 1e9f, -1e9f}, data.GetBounds().max}) {
        world::PointCloudData::Record record;
        clouds.Sample(point, record);
        data.FindCell(point);
    }
}
