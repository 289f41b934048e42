#include "tests/engine/collision/CollisionFixture.h"
#include "tests/support/Falls.h"

namespace kivo::collision {
namespace {

using tests::Falls;
using FallTest = CollisionTest;

// The most difficult combinations. bench/falls.cpp drops thousands of bodies in all combinations.
TEST_F(FallTest, FallenBodiesRestOnTheGround) {
    const struct {
        Falls::Kind kind;
        Falls::Ground ground;
        Falls::Motion motion;
    } cases[] = {
        {Falls::Kind::Plank, Falls::Ground::Quad, Falls::Motion::Thrown},
        {Falls::Kind::Book, Falls::Ground::Cells, Falls::Motion::Tumbling},
        {Falls::Kind::Cube, Falls::Ground::Cells, Falls::Motion::Flat},
        {Falls::Kind::Barrel, Falls::Ground::Box, Falls::Motion::Flat},
        {Falls::Kind::Ball, Falls::Ground::Hills, Falls::Motion::Thrown},
        {Falls::Kind::Capsule, Falls::Ground::Terrain, Falls::Motion::Tumbling},
    };
    int bodies = 0, moving = 0; // where hills meet, capsules can rock, so a few bodies may still move
    for (int row = 0; const auto &[kind, ground, motion] : cases) {
        const Falls::Count count = Falls::Drop(kind, ground, motion, row % 2 ? 30 : 60, 1);
        EXPECT_EQ(count.below, 0) << row;
        EXPECT_EQ(count.aside, 0) << row;
        bodies += count.bodies, moving += count.moving;
        ++row;
    }
    EXPECT_LE(moving, bodies / 100);
}

} // namespace
} // namespace kivo::collision
