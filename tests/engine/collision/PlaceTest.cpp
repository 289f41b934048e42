#include "tests/engine/collision/CollisionFixture.h"
#include "tests/support/Places.h"

namespace kivo::collision {
namespace {

using tests::Places;
using PlaceTest = CollisionTest;

// bench/falls.cpp plays thousands.
TEST_F(PlaceTest, ARoomOfOneMeshHoldsThinThings) {
    Places::Count all;
    for (unsigned seed = 0; seed < 20; ++seed) {
        const Places::Count count = Places::ThrowInRoom(seed % 2 ? 30 : 60, seed);
        all.bodies += count.bodies, all.lost += count.lost, all.moving += count.moving;
    }
    EXPECT_EQ(all.lost, 0);
    EXPECT_LE(all.moving, all.bodies / 50);
}

TEST_F(PlaceTest, ALiftCarriesWhatStandsOnItUpAndDown) {
    for (const auto &[speed, frameRate] :
         {std::pair{1.f, 30.f}, {1.5f, 60.f}, {2.f, 144.f}, {-1.f, 30.f}, {-2.f, 60.f}})
        EXPECT_EQ(Places::Lift(speed, frameRate, 1).lost, 0) << speed << " " << frameRate;
}

TEST_F(PlaceTest, WhatSlidesPassesTheJointsOfAPaving) {
    using enum Places::Thing;
    using enum Places::Floor;
    for (const Places::Thing thing : {Plank, Pole, Crate, Barrel})
        for (unsigned seed = 0; seed < 4; ++seed) {
            const float whole = Places::Slide(thing, Whole, seed);
            for (const Places::Floor floor : {Mesh, Meshes})
                EXPECT_GT(Places::Slide(thing, floor, seed), whole * 0.85f) << int(thing) << int(floor) << seed;
            // A box is smoother than a mesh. Boxes on boxes are Bullet's.
            if (thing == Barrel || thing == Pole) {
                EXPECT_GT(Places::Slide(thing, Boxes, seed), whole) << int(thing) << seed;
            }
        }
}

TEST_F(PlaceTest, ALargeBoxLiesOnTheBumpsBelowIt) {
    const auto getHeight = [](float x, float z) {
        return std::max(0.f, 0.2f - 0.4f * std::max(std::abs(x), std::abs(z)));
    };
    AddMesh(Shape::Quad({}, {10, 0, 0}, {0, 0, 10}, 40).With([&](tests::ShapeVertex &vertex) {
        vertex.position.y = getHeight(vertex.position.x, vertex.position.z);
    }));
    const Vector3 half = {1.5f, 0.2f, 1.5f}, top = {0, 0.2f, 0};
    const IColObject &box = Add(system.CreateBox(half), {0.05f, 0.42f, 0.03f}, 100);
    for (int frame = 0; frame < 200; ++frame) scene->Update(1 / 60.f);
    const Vector3 up = box.GetRotation().GetRow(1);
    EXPECT_LT((top - box.GetPosition()).Dot(up) + half.y, 0.03f);
}

TEST_F(PlaceTest, AThinThingFallsToTheGroundWithoutAHalt) {
    Add(system.CreateBox({10, 1, 10}), {0, -1, 0});
    AddMesh(Floor(10), {100, 0, 0});
    scene->SetGravity({0, -10, 0});
    for (const float place : {0.f, 100.f})
        for (int i = 0; i < 5; ++i) {
            const IColObject &book = Add(system.CreateBox({0.15f, 0.01f, 0.1f}), {place, 5 + 0.02f * float(i), 0}, 1);
            for (int frame = 0; frame < 62; ++frame) scene->Update(1 / 60.f);
            EXPECT_NEAR(book.GetPosition().y, 0.01f, 0.005f) << place << " " << i;
            scene->RemoveColObject(scene->GetColObject(2));
        }
}

// As the pieces of a broken house, whose origin is that of the house.
TEST_F(PlaceTest, AMeshWithAMassFallsToTheGroundWhereverItsOriginIs) {
    Add(system.CreateBox({10, 1, 10}), {0, -1, 0});
    AddMesh(Floor(10), {100, 0, 0});
    for (const float place : {0.f, 100.f})
        for (const float beside : {-3.f, 0.f, 3.f}) {
            const Shape piece = Shape::Box({0.5f, 0.5f, 0.5f}).Moved({0, beside, 0});
            IColObject &fallen = AddMesh(piece, {place, 4 - beside, 0});
            fallen.SetMass(10);
            for (int frame = 0; frame < 300; ++frame) scene->Update(1 / 60.f);
            EXPECT_NEAR(fallen.GetPosition().y + beside, place == 0 ? 0.5f : 0, 0.1f) << place << " " << beside;
            scene->RemoveColObject(&fallen);
        }
}

} // namespace
} // namespace kivo::collision
