#include "tests/engine/collision/CollisionFixture.h"
#include "tests/support/PhysicsScenes.h"

namespace kivo::collision {
namespace {

using tests::PhysicsScenes;
using StabilityTest = CollisionTest;

// bench/falls.cpp runs thousands of these scenes.
TEST_F(StabilityTest, ARoomOfOneMeshContainsThinBodies) {
    PhysicsScenes::Count all;
    for (unsigned seed = 0; seed < 20; ++seed) {
        const PhysicsScenes::Count count = PhysicsScenes::ThrowInRoom(seed % 2 ? 30 : 60, seed);
        all.bodies += count.bodies, all.lost += count.lost, all.moving += count.moving;
    }
    EXPECT_EQ(all.lost, 0);
    EXPECT_LE(all.moving, all.bodies / 50);
}

TEST_F(StabilityTest, ALiftCarriesItsLoadUpAndDown) {
    for (const auto &[speed, frameRate] :
         {std::pair{1.f, 30.f}, {1.5f, 60.f}, {2.f, 144.f}, {-1.f, 30.f}, {-2.f, 60.f}})
        EXPECT_EQ(PhysicsScenes::Lift(speed, frameRate, 1).lost, 0) << speed << " " << frameRate;
}

TEST_F(StabilityTest, SlidingBodiesPassTheJointsBetweenTiles) {
    using enum PhysicsScenes::Thing;
    using enum PhysicsScenes::Floor;
    for (const PhysicsScenes::Thing thing : {Plank, Pole, Crate, Barrel})
        for (unsigned seed = 0; seed < 4; ++seed) {
            const float whole = PhysicsScenes::Slide(thing, Whole, seed);
            for (const PhysicsScenes::Floor floor : {Mesh, Meshes})
                // Along the middle of a row of slabs, and along the joint between two rows.
                for (const float side : {0.f, 1.f})
                    EXPECT_GT(PhysicsScenes::Slide(thing, floor, seed, side), whole * 0.85f)
                        << int(thing) << int(floor) << seed << " " << side;
            // Boxes are smoother than meshes. Boxes that slide on boxes are left out, because Bullet handles them.
            if (thing == Barrel || thing == Pole) {
                EXPECT_GT(PhysicsScenes::Slide(thing, Boxes, seed), whole) << int(thing) << seed;
            }
        }
}

TEST_F(StabilityTest, BodiesStayWhereTheyArePlacedOnTiles) {
    const struct {
        const char *what;
        Vector3 half;
        int pile;
    } cases[] = {{"crate", {0.3f, 0.3f, 0.3f}, 1}, {"plank", {0.6f, 0.03f, 0.1f}, 1}, {"pile", {0.3f, 0.2f, 0.3f}, 5}};
    Shape paving;
    for (int i = 0; i < 24 * 24; ++i)
        paving.Add(Shape::Box({0.25f, 0.1f, 0.25f}).Moved({0.5f * float(i % 24), -0.1f, 0.5f * float(i / 24)}));
    AddMesh(paving);
    for (const auto &[what, half, pile] : cases) {
        std::vector<std::pair<const IColObject *, Vector3>> things;
        for (int i = 0; i < 25 * pile; ++i) {
            const int place = i / pile, layer = i % pile;
            const Vector3 start = {2 + 2.03f * float(place % 5), (2 * float(layer) + 1) * half.y,
                                   2 + 1.97f * float(place / 5)};
            IColObject &thing = Add(system.CreateBox(half), start, 10);
            math3d::Matrix3 turn;
            turn.MakeRotationY(0.4f * float(i));
            thing.SetRotation(turn);
            things.emplace_back(&thing, start);
        }
        for (int frame = 0; frame < 400; ++frame) scene->Update(1 / 60.f);
        int astray = 0;
        for (const auto &[thing, start] : things) astray += (thing->GetPosition() - start).Length() > 0.05f;
        EXPECT_EQ(astray, 0) << what;
        while (IColObject *last = scene->GetColObject(1)) scene->RemoveColObject(last);
    }
}

TEST_F(StabilityTest, ABoxMovesUpARamp) {
    const Vector3 up = {2, 0.7f, 0};
    AddMesh(Floor(8).Add(Shape::Quad(up, up, {0, 0, 4})));
    IColObject &hero = Add(system.CreateBox({0.3f, 0.8f, 0.3f}), {-1, 0.8f, 0.5f}, 80);
    math3d::Matrix3 upright;
    upright.MakeRotationY(0);
    for (int frame = 0; frame < 90; ++frame) {
        hero.SetLinearVelocity({2, hero.GetLinearVelocity().y, 0});
        hero.SetAngularVelocity({0, 0, 0});
        hero.SetRotation(upright);
        scene->Update(1 / 60.f);
    }
    EXPECT_GT(hero.GetPosition().y - 0.8f, 0.35f * hero.GetPosition().x);
}

TEST_F(StabilityTest, ACrateSlidesThroughANarrowLane) {
    Shape lane;
    for (int i = 0; i < 12; ++i)
        for (const Vector3 &position : {Vector3{0, -0.5f, 0}, {0, 0.5f, 1}, {0, 0.5f, -1}})
            lane.Add(Shape::Box({0.5f, 0.5f, 0.5f}).Moved(position + Vector3{float(i), 0, 0}));
    AddMesh(lane);
    for (const float half : {0.5f, 0.4975f, 0.495f}) {
        IColObject &crate = Add(system.CreateBox({half, half, half}), {1, half, 0}, 20);
        crate.SetLinearVelocity({6, 0, 0.2f});
        for (int frame = 0; frame < 180; ++frame) scene->Update(1 / 60.f);
        EXPECT_GT(crate.GetPosition().x, 5) << half;
        scene->RemoveColObject(&crate);
    }
}

// The lift is a closed mesh.
TEST_F(StabilityTest, ALiftCarriesLoadsAtItsEdge) {
    for (const float frameRate : {30.f, 60.f, 144.f}) {
        IColObject &lift = AddMesh(Shape::Box({2, 0.1f, 2}));
        lift.SetFlags(ColFlag::kKinematic);
        const auto run = [&](float speed, float seconds) {
            for (int frame = 0; frame < int(seconds * frameRate); ++frame) {
                lift.SetPosition(lift.GetPosition() + Vector3{0, speed / frameRate, 0});
                scene->Update(1 / frameRate);
            }
        };
        std::vector<std::pair<const IColObject *, Vector3>> crates;
        for (int i = 0; i < 12; ++i) {
            const float out = 1.75f + 0.05f * float(i / 4), along = 0.9f * float(i / 4 - 1);
            const Vector3 sides[] = {{out, 0.4f, along}, {-out, 0.4f, along}, {along, 0.4f, out}, {along, 0.4f, -out}};
            crates.emplace_back(&Add(system.CreateBox({0.4f, 0.3f, 0.4f}), sides[i % 4], 10), sides[i % 4]);
        }
        run(0, 1);
        run(1, 1);
        run(0, 1);
        for (const auto &[crate, start] : crates)
            EXPECT_THAT(crate->GetPosition() - lift.GetPosition(), IsNear(start, 0.02f)) << frameRate;
        scene->RemoveAllColObjects();
    }
}

TEST_F(StabilityTest, FastBodiesStopOnThinTiles) {
    Shape paving;
    for (int i = 0; i < 16; ++i)
        paving.Add(Shape::Box({0.5f, 0.02f, 0.5f}).Moved({float(i % 4) - 1.5f, -0.02f, float(i / 4) - 1.5f}));
    AddMesh(paving);
    for (int i = 0; i < 40; ++i) {
        const Vector3 half = {0.35f, 0.1f, 0.22f};
        IColObject &box = Add(system.CreateBox(half), {0.05f * float(i) - 1, 1, 0.03f * float(i) - 0.6f}, 10);
        box.SetLinearVelocity({0, -11, 0});
        for (int frame = 0; frame < 120; ++frame) scene->Update(1 / 60.f);
        EXPECT_NEAR(box.GetPosition().y, half.y, 0.01f) << i;
        scene->RemoveColObject(&box);
    }
}

TEST_F(StabilityTest, BodiesDoNotSinkIntoTheEdgeOfAStep) {
    Shape steps = Shape::Box({1, 0.3f, 2}).Moved({-1, -0.3f, 0});
    steps.Add(Shape::Box({1, 0.3f, 2}).Moved({1, -0.4f, 0}));
    AddMesh(steps);
    for (int i = 0; i < 80; ++i) {
        const Vector3 half = {0.43f, 0.18f, 0.23f};
        IColObject &box = Add(system.CreateBox(half), {0, 0.4f, 0}, 10);
        math3d::Matrix3 turn;
        turn.MakeRotationZ(0.005f * float(i - 40));
        box.SetRotation(turn);
        box.SetLinearVelocity({0, -5, 0});
        for (int frame = 0; frame < 120; ++frame) scene->Update(1 / 60.f);
        const float edge = -box.GetPosition().Dot(box.GetRotation().GetRow(1));
        EXPECT_LT(edge + half.y, 0.01f) << i;
        scene->RemoveColObject(&box);
    }
}

TEST_F(StabilityTest, ALargeBoxRestsOnSmallBumps) {
    std::vector<Vector3> many;
    for (int i = 0; i < 25; ++i) {
        const float column = float(i % 5 - 2), row = float(i / 5 - 2);
        many.push_back({1.4f * column + 0.4f * row, 0.16f, 1.2f * row});
    }
    const std::pair<std::vector<Vector3>, Vector3> cases[] = {{{{0, 0.2f, 0}}, {1.5f, 0.2f, 1.5f}},
                                                              {many, {2.2f, 0.2f, 2.4f}},
                                                              {many, {1.2f, 0.1f, 1.2f}},
                                                              {many, {2.6f, 0.3f, 2.6f}}};
    for (const auto &[tops, half] : cases) {
        AddMesh(Shape::Quad({}, {6, 0, 0}, {0, 0, 6}, 60).With([&](tests::ShapeVertex &vertex) {
            Vector3 &position = vertex.position;
            for (const Vector3 &top : tops)
                position.y = std::max(position.y, top.y - 0.4f * std::hypot(position.x - top.x, position.z - top.z));
        }));
        const IColObject &box = Add(system.CreateBox(half), {0.05f, half.y + 0.25f, 0.03f}, 100);
        for (int frame = 0; frame < 300; ++frame) scene->Update(1 / 60.f);
        for (const Vector3 &top : tops) {
            const Vector3 displacement = top - box.GetPosition();
            const math3d::Matrix3 turn = box.GetRotation();
            const bool isBelow = std::max(std::abs(displacement.Dot(turn.GetRow(0))) - half.x,
                                          std::abs(displacement.Dot(turn.GetRow(2))) - half.z) < 0;
            EXPECT_LT(isBelow ? displacement.Dot(turn.GetRow(1)) + half.y : 0, 0.03f) << half.x;
        }
        scene->RemoveAllColObjects();
    }
}

TEST_F(StabilityTest, AThinBodyFallsToTheGroundWithoutAStop) {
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

// For example, pieces of a broken house that keep the origin of the house.
TEST_F(StabilityTest, AMeshWithAMassFallsWithAnyOrigin) {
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
