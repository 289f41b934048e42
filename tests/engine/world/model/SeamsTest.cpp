// Shapes that consist of several pieces must not show the background between them.

#include "tests/support/world/ModelStage.h"

#include <random>

namespace kivo::world {
namespace {

using math3d::Vector3;
using tests::ModelFile;
using tests::Shape;

class SeamsTest : public tests::ModelStage {};

TEST_F(SeamsTest, FloorTilesLeaveNoGaps) {
    constexpr int kTiles = 12;
    constexpr float kEdge = 4;
    std::mt19937 random(5);
    std::uniform_real_distribution<float> unit(-1, 1);
    const std::string tile =
        Save("tile", ModelFile::Of(Shape::Quad({}, {kEdge / 2, 0, 0}, {0, 0, kEdge / 2}), Paint(kWhite)));
    std::vector<Model *> tiles;
    for (int i = 0; i < kTiles * kTiles; ++i) tiles.push_back(&Add(tile));
    for (const float away : {0.f, 600.f, 20000.f}) {
        uint32_t holes = 0;
        for (int i = 0; i < kTiles * kTiles; ++i) {
            const int column = i % kTiles - kTiles / 2, row = i / kTiles - kTiles / 2;
            tiles[i]->GetSpaceNode()->SetPosition({away + kEdge * float(column), 0, kEdge * float(row) - away});
        }
        for (int view = 0; view < 150; ++view) {
            const Vector3 eye = {away + 4 * unit(random), 2 + 0.25f * unit(random), 4 * unit(random) - away};
            camera->GetSpaceNode()->SetWorldOrientation(eye, {unit(random), -8, unit(random)}, {0, 0, 1});
            const tests::Picture picture = Show();
            if (128 * 64 - picture.Count(kWhite) > 20) picture.Save("/tmp/shadows/seam.png");
            holes += 128 * 64 - picture.Count(kWhite);
        }
        EXPECT_EQ(holes, 0) << away;
    }
}

} // namespace
} // namespace kivo::world
