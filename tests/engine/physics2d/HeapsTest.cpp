// Heaps on thin floors and lifts: nothing may fall through. Characters in presses, doors, and the ground.
#include "engine/physics2d/IColSys2D.h"

#include <gtest/gtest.h>

#include <algorithm>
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
        return Add(*GetSystem().CreateBox(half), position, type);
    }
    IPhyObject2D &AddBall(float radius, const Vector2 &position, BodyType type = BodyType::Dynamic) {
        return Add(*GetSystem().CreateCircle(radius), position, type);
    }
    // The filter stops no contacts, but it is called.
    void Filter() { scene_->SetContactFilterCallback(this); }
    // The door swings slightly around its upper end.
    std::unique_ptr<IPhyJoint2D> Hang(IPhyObject2D &door, const Vector2 &hinge) {
        IPhyObject2D &post = Add({0.05f, 0.05f}, hinge, BodyType::Static);
        const Vector2 end{hinge.x - door.GetPosition().x, hinge.y - door.GetPosition().y};
        return scene_->CreateJoint({&post, &door, false, {}, end, RevoluteJoint{0, {true, -0.1f, 0.1f}, {}}});
    }
    std::unique_ptr<IPhyJoint2D> Tie(IPhyObject2D &a, IPhyObject2D &b) {
        const Vector2 displacement{b.GetPosition().x - a.GetPosition().x, b.GetPosition().y - a.GetPosition().y};
        return scene_->CreateJoint(
            {&a, &b, true, {}, {}, DistanceJoint{std::hypot(displacement.x, displacement.y), 0, 0}});
    }
    void Step(int frames) { scene_->Step(1 / float(frames)); }

private:
    IPhyObject2D &Add(IPhyObject2D &object, const Vector2 &position, BodyType type) {
        object.SetBodyType(type);
        object.SetDensity(1);
        object.SetFriction(0.4f);
        object.SetRestitution(0);
        object.SetPosition(position);
        scene_->AddObject(&object);
        return object;
    }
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
    float speed; // maximum speed, up and down
    bool isFiltered;
};
constexpr Ground kGrounds[] = {
    {"floor", BodyType::Static, 0, false},
    {"floor with a filter", BodyType::Static, 0, true},
    {"platform", BodyType::Kinematic, 0, false},
    {"lift", BodyType::Kinematic, 2, false},
    {"lift that is moved by its position", BodyType::Static, 1, false},
};

// Returns how many of twenty planks are below the floor after three seconds.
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

// Returns how many of sixty objects are below the ground after four seconds.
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
    const auto rope = world.Tie(*things[0], *things[1]);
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

TEST(Heaps, DoNotFallThroughFloors) {
    int lost = 0;
    for (uint32_t seed = 0; seed < 100; ++seed) lost += CountLostPlanks(seed);
    EXPECT_EQ(lost, 0);
}

TEST(Heaps, DoNotFallThroughMovingGround) {
    for (const Ground &ground : kGrounds)
        for (int frames : {20, 30}) {
            int lost = 0;
            for (uint32_t seed = 0; seed < 10; ++seed) lost += CountLost(ground, frames, seed);
            EXPECT_EQ(lost, 0) << ground.name << ", " << frames << " frames a second";
        }
}

// Throws groups of twenty crates at the door, 1200 in total.
TEST(Heaps, RarelyPassADoor) {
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

TEST(Heaps, WindmillMovesNothingBesideIt) {
    for (float turn : {0.1f, 0.4f, 1.f, 1.5f}) { // radians in each step
        World world(0);
        world.Add({2, 0.1f}, {0, 0}, BodyType::Kinematic).SetAngularVelocity(30 * turn);
        world.Add({0.2f, 0.1f}, {2.25f, -0.3f}, BodyType::Static);
        IPhyObject2D &crate = world.Add({0.2f, 0.2f}, {2.25f, 0});
        for (int step = 0; step < 60; ++step) world.Step(30);
        EXPECT_NEAR(crate.GetPosition().x, 2.25f, 0.01f) << turn;
    }
}

// A block is placed on a character in a pit of blocks. The character can get out by jumping.
TEST(Heaps, CharacterEscapesFromInsideABlock) {
    for (BodyType type : {BodyType::Static, BodyType::Kinematic})
        for (float x : {-0.15f, -0.05f, 0.f, 0.05f, 0.15f}) {
            World world(0);
            for (int i = -4; i < 5; ++i) world.Add({0.5f, 0.5f}, {float(i), -0.5f}, BodyType::Static);
            for (float side : {-1.f, 1.f}) world.Add({0.5f, 0.5f}, {side, 0.5f}, BodyType::Static);
            IPhyObject2D &hero = world.Add({0.3f, 0.48f}, {x, 0.49f});
            hero.SetFixedRotation(true);
            for (int step = 0; step < 15; ++step) world.Step(30);
            world.Add({0.5f, 0.5f}, {0, 0.5f}, type);
            float highest = 0;
            for (int step = 0; step < 90; ++step) {
                if (step % 15 == 0) hero.SetLinearVelocity({0, 8});
                world.Step(30);
                highest = std::max(highest, hero.GetPosition().y);
            }
            EXPECT_GT(highest, 2) << "at " << x << ", type " << int(type);
        }
}

// The press goes down almost to the ground, and up again.
TEST(Heaps, PressKeepsCharactersAboveTheGround) {
    for (BodyType type : {BodyType::Static, BodyType::Kinematic})
        for (int frames : {20, 30, 60}) {
            int lost = 0;
            for (int i = 0; i < 60; ++i) {
                World world(0);
                for (int x = -5; x < 6; ++x) world.Add({0.5f, 0.5f}, {float(x), -0.5f}, BodyType::Static);
                IPhyObject2D &press = world.Add({1.5f, 0.4f}, {0, 3}, type);
                IPhyObject2D &hero = world.Add({0.22f, 0.75f}, {-1 + float(i) / 30, 0.76f});
                hero.SetFixedRotation(true);
                for (float speed = -2; press.GetPosition().y <= 3;) {
                    const float y = press.GetPosition().y;
                    if (y < 0.5f) speed = 2;
                    if (type == BodyType::Static)
                        press.SetPosition({0, y + speed / float(frames)});
                    else
                        press.SetLinearVelocity({0, speed});
                    world.Step(frames);
                }
                for (int step = 0; step < frames; ++step) world.Step(frames);
                lost += hero.GetPosition().y < 0;
            }
            EXPECT_EQ(lost, 0) << frames << " frames a second, type " << int(type);
        }
}

// A press comes down on two crates, one on top of the other.
TEST(Heaps, PressKeepsStackedCratesAboveTheGround) {
    for (int frames : {20, 60}) {
        int lost = 0;
        for (uint32_t seed = 0; seed < 100; ++seed) {
            World world(seed);
            world.Add({16, 0.1f}, {0, -0.1f}, BodyType::Static);
            IPhyObject2D &press = world.Add({1, 0.5f}, {0, 4}, BodyType::Kinematic);
            const IPhyObject2D &lower = world.Add({0.5f, 0.15f}, {world.Number(-0.4f, 0.4f), 0.16f});
            world.Add({0.5f, 0.5f}, {world.Number(-0.4f, 0.4f), 0.82f});
            for (float speed = -world.Number(3, 9); press.GetPosition().y <= 4;) {
                if (press.GetPosition().y < 0.8f) speed = std::abs(speed);
                press.SetLinearVelocity({0, speed});
                world.Step(frames);
            }
            for (int step = 0; step < frames; ++step) world.Step(frames);
            lost += lower.GetPosition().y < 0;
        }
        EXPECT_LE(lost, 3) << frames << " frames a second";
    }
}

// A round press comes down on a ball between two walls.
TEST(Heaps, RoundPressKeepsABallAboveTheGround) {
    for (int frames : {20, 60}) {
        int lost = 0;
        for (int i = 0; i < 40; ++i) {
            World world(0);
            for (int x = -5; x < 6; ++x) world.Add({0.5f, 0.5f}, {float(x), -0.5f}, BodyType::Static);
            IPhyObject2D &press = world.AddBall(1, {0, 4}, BodyType::Kinematic);
            IPhyObject2D &ball = world.AddBall(0.45f, {-0.3f + float(i) / 66, 0.45f});
            ball.SetFriction(0);
            for (float x : {-1.f, 1.f}) world.Add({0.2f, 3}, {x, 3}, BodyType::Static);
            for (float speed = -4; press.GetPosition().y <= 4;) {
                if (press.GetPosition().y < 1.1f) speed = 4;
                press.SetLinearVelocity({0, speed});
                world.Step(frames);
            }
            lost += ball.GetPosition().y < 0;
        }
        EXPECT_EQ(lost, 0) << frames << " frames a second";
    }
}

// Two doors close on a character in the middle of a jump. The character must still reach the floor.
TEST(Heaps, DoorsHoldNoCharacterInTheAir) {
    for (float speed : {1.f, 3.f, 6.f}) {
        World world(0);
        for (float y : {-0.5f, 3.5f}) world.Add({10, 0.5f}, {0, y}, BodyType::Static);
        IPhyObject2D &left = world.Add({0.3f, 1.49f}, {-2, 1.5f}, BodyType::Kinematic);
        IPhyObject2D &right = world.Add({0.3f, 1.49f}, {2, 1.5f}, BodyType::Kinematic);
        IPhyObject2D &hero = world.Add({0.25f, 0.5f}, {0.1f, 0.51f});
        hero.SetFriction(0);
        hero.SetFixedRotation(true);
        for (int step = 0; step < 180; ++step) {
            const float distance = std::clamp(-0.305f - left.GetPosition().x, 0.f, speed / 30); // until they touch
            left.SetLinearVelocity({distance * 30, 0});
            right.SetLinearVelocity({-distance * 30, 0});
            if (step % 15 == 0 && step < 90) hero.SetLinearVelocity({0, 5});
            world.Step(30);
        }
        EXPECT_NEAR(hero.GetPosition().y, 0.5f, 0.1f) << speed;
    }
}

// Ten at a time, like a shotgun. Some are pushed through the plank by those behind them.
TEST(Heaps, PelletsRarelyPassAFreestandingPlank) {
    int passed = 0;
    for (uint32_t seed = 0; seed < 200; ++seed) {
        World world(seed);
        world.Add({60, 1}, {0, -1}, BodyType::Static);
        IPhyObject2D &plank = world.Add({0.1f, 1.5f}, {5, 1.5f});
        plank.SetDensity(50);
        std::vector<IPhyObject2D *> pellets;
        for (int i = 0; i < 10; ++i) {
            pellets.push_back(&world.AddBall(0.05f, {world.Number(-0.3f, 0.3f), world.Number(1.25f, 1.55f)}));
            pellets.back()->SetLinearVelocity({40, world.Number(-2, 2)});
        }
        for (int step = 0; step < 15; ++step) world.Step(30);
        passed += int(std::ranges::count_if(
            pellets, [&](IPhyObject2D *pellet) { return pellet->GetPosition().x > plank.GetPosition().x + 0.1f; }));
    }
    EXPECT_LT(passed, 10);
}

// A body that is moved by its position presses down one end of a plank on an edge.
TEST(Heaps, PressMovesALever) {
    World world(0);
    world.Add({0.4f, 0.5f}, {0, 0}, BodyType::Static);
    IPhyObject2D &plank = world.Add({1.5f, 0.1f}, {0, 0.6f});
    IPhyObject2D &hand = world.Add({0.2f, 0.2f}, {1.2f, 1}, BodyType::Static);
    for (int step = 0; step < 20; ++step) {
        hand.SetPosition({1.2f, hand.GetPosition().y - 0.05f});
        world.Step(30);
    }
    EXPECT_LT(plank.GetRotation(), -0.3f);
}

// The cabin is moved by its position, sideways, up, and down. There is some space in it.
TEST(Heaps, CabinCarriesItsPassenger) {
    for (const Vector2 &displacement : {Vector2{0.12f, 0}, Vector2{0, 0.12f}, Vector2{0, -0.12f}}) { // in a step
        World world(0);
        IPhyObject2D &cabin = world.Add({0.6f, 0.1f}, {0, 0}, BodyType::Static);
        cabin.AddBoxFixture({0.6f, 0.1f}, 1, {0, 2});
        for (float x : {-0.6f, 0.6f}) cabin.AddBoxFixture({0.1f, 1}, 1, {x, 1});
        const IPhyObject2D &hero = world.Add({0.3f, 0.8f}, {0, 0.9f});
        for (int step = 0; step < 60; ++step) {
            cabin.SetPosition({cabin.GetPosition().x + displacement.x, cabin.GetPosition().y + displacement.y});
            world.Step(60);
        }
        EXPECT_NEAR(hero.GetPosition().x, cabin.GetPosition().x, 0.3f);
        EXPECT_NEAR(hero.GetPosition().y, cabin.GetPosition().y + 1, 0.3f);
    }
}
