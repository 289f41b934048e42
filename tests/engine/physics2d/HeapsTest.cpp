// Heaps on thin floors and lifts, from which nothing may fall through, and heroes who are inside the ground.
#include "engine/physics2d/IColSys2D.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>

using namespace kivo::physics2d;

namespace {

class World : IPhyScene2D::IColCallback {
public:
    explicit World(uint32_t seed) : random_(seed) { scene_->SetGravity({0, -10}); }
    ~World() { scene_->Release(); }

    float Number(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random_); }
    IPhyObject2D &Add(const Vector2 &half, const Vector2 &position, BodyType type = BodyType::Dynamic) {
        IPhyObject2D &box = *GetSystem().CreateBox(half);
        box.SetBodyType(type);
        box.SetDensity(1);
        box.SetFriction(0.4f);
        box.SetRestitution(0);
        box.SetPosition(position);
        scene_->AddObject(&box);
        return box;
    }
    // The filter then lets nobody through, but is asked.
    void Filter() { scene_->SetContactFilterCallback(this); }
    // It swings a little round its upper end.
    std::unique_ptr<IPhyJoint2D> Hang(IPhyObject2D &door, const Vector2 &hinge) {
        IPhyObject2D &post = Add({0.05f, 0.05f}, hinge, BodyType::Static);
        const Vector2 end{hinge.x - door.GetPosition().x, hinge.y - door.GetPosition().y};
        return scene_->CreateJoint({&post, &door, false, {}, end, RevoluteJoint{0, {true, -0.1f, 0.1f}, {}}});
    }
    void Step(int frames) { scene_->Step(1 / float(frames)); }

private:
    bool ShouldCollide(IPhyObject2D &, IPhyObject2D &) override { return true; }
    void OnBeginContact(IPhyObject2D &, IPhyObject2D &) override {}
    void OnContact(IPhyObject2D &, IPhyObject2D &) override {}
    void OnEndContact(IPhyObject2D &, IPhyObject2D &) override {}

    std::mt19937 random_;
    IPhyScene2D *scene_ = GetSystem().CreateScene();
};

struct Ground {
    const char *name;
    BodyType type;
    float speed; // at most, up and down
    bool isFiltered;
};
constexpr Ground kGrounds[] = {
    {"floor", BodyType::Static, 0, false},
    {"floor with a filter", BodyType::Static, 0, true},
    {"platform", BodyType::Kinematic, 0, false},
    {"lift", BodyType::Kinematic, 2, false},
    {"lift that is moved by its position", BodyType::Static, 1, false},
};

// How many of twenty planks are below the floor after three seconds.
int CountLostPlanks(uint32_t seed) {
    World world(seed);
    world.Add({20, 0.1f}, {0, -0.1f}, BodyType::Static);
    std::vector<IPhyObject2D *> planks;
    for (int i = 0; i < 20; ++i) {
        planks.push_back(&world.Add({1, 0.1f}, {world.Number(-0.5f, 0.5f), 3 + 0.4f * float(i)}));
        planks.back()->SetRotation(world.Number(0, 3));
    }
    for (int step = 0; step < 90; ++step) world.Step(30);
    return int(std::ranges::count_if(planks, [](IPhyObject2D *plank) { return plank->GetPosition().y < -0.1f; }));
}

// How many of sixty things are below the ground after four seconds.
int CountLost(const Ground &ground, int frames, uint32_t seed) {
    World world(seed);
    if (ground.isFiltered) world.Filter();
    IPhyObject2D &floor = world.Add({20, 0.1f}, {0, -0.1f}, ground.type);
    std::vector<IPhyObject2D *> things;
    for (int i = 0; i < 60; ++i) {
        const Vector2 half = i % 3 == 0 ? Vector2{0.2f, 0.2f} : i % 3 == 1 ? Vector2{0.6f, 0.06f} : Vector2{1, 0.1f};
        things.push_back(&world.Add(half, {world.Number(-1, 1), 1 + 0.4f * float(i)}));
        things.back()->SetRotation(world.Number(0, 3));
    }
    for (int step = 0; step < 4 * frames; ++step) {
        const float time = float(step) / float(frames), way = ground.speed * std::sin(time);
        if (ground.type == BodyType::Kinematic)
            floor.SetLinearVelocity({0, ground.speed * std::cos(time)});
        else if (ground.speed > 0)
            floor.SetPosition({0, way - 0.1f});
        world.Step(frames);
    }
    return int(std::ranges::count_if(
        things, [&](IPhyObject2D *thing) { return thing->GetPosition().y < floor.GetPosition().y; }));
}

} // namespace

TEST(Heaps, FallThroughNoFloor) {
    int lost = 0;
    for (uint32_t seed = 0; seed < 100; ++seed) lost += CountLostPlanks(seed);
    EXPECT_EQ(lost, 0);
}

TEST(Heaps, FallThroughNothingThatMoves) {
    for (const Ground &ground : kGrounds)
        for (int frames : {20, 30}) {
            int lost = 0;
            for (uint32_t seed = 0; seed < 10; ++seed) lost += CountLost(ground, frames, seed);
            EXPECT_EQ(lost, 0) << ground.name << ", " << frames << " frames a second";
        }
}

// Bunches of twenty crates are thrown at it, 1,200 in all.
TEST(Heaps, HardlyPassADoor) {
    int passed = 0;
    for (uint32_t seed = 0; seed < 60; ++seed) {
        World world(seed);
        world.Add({40, 0.2f}, {0, -0.2f}, BodyType::Static);
        IPhyObject2D &door = world.Add({0.05f, 1.95f}, {0, 2.05f});
        door.SetDensity(10);
        const auto hinge = world.Hang(door, {0, 4});
        std::vector<IPhyObject2D *> crates;
        for (int i = 0; i < 20; ++i) {
            crates.push_back(&world.Add({0.12f, 0.12f}, {world.Number(-4, -1), world.Number(0.2f, 2)}));
            crates.back()->SetLinearVelocity({20, 0});
        }
        for (int step = 0; step < 60; ++step) world.Step(30);
        passed += int(std::ranges::count_if(crates, [](IPhyObject2D *crate) { return crate->GetPosition().x > 1; }));
    }
    EXPECT_LT(passed, 10);
}

TEST(Heaps, WindmillMovesNobodyBesideIt) {
    for (float turn : {0.1f, 0.4f, 1.f, 1.5f}) { // in a step
        World world(0);
        world.Add({2, 0.1f}, {0, 0}, BodyType::Kinematic).SetAngularVelocity(30 * turn);
        world.Add({0.2f, 0.1f}, {2.25f, -0.3f}, BodyType::Static);
        IPhyObject2D &crate = world.Add({0.2f, 0.2f}, {2.25f, 0});
        for (int step = 0; step < 60; ++step) world.Step(30);
        EXPECT_NEAR(crate.GetPosition().x, 2.25f, 0.01f) << turn;
    }
}

// A block is set on a hero in a pit of blocks: jumping brings him out of it.
TEST(Heaps, GroundLetsOutWhoIsInsideOfIt) {
    for (float x : {-0.15f, -0.05f, 0.f, 0.05f, 0.15f}) {
        World world(0);
        for (int i = -4; i < 5; ++i) world.Add({0.5f, 0.5f}, {float(i), -0.5f}, BodyType::Static);
        for (float side : {-1.f, 1.f}) world.Add({0.5f, 0.5f}, {side, 0.5f}, BodyType::Static);
        IPhyObject2D &hero = world.Add({0.3f, 0.48f}, {x, 0.49f});
        hero.SetFixedRotation(true);
        for (int step = 0; step < 15; ++step) world.Step(30);
        world.Add({0.5f, 0.5f}, {0, 0.5f}, BodyType::Static);
        float highest = 0;
        for (int step = 0; step < 90; ++step) {
            if (step % 15 == 0) hero.SetLinearVelocity({0, 8});
            world.Step(30);
            highest = std::max(highest, hero.GetPosition().y);
        }
        EXPECT_GT(highest, 2) << "at " << x;
    }
}
