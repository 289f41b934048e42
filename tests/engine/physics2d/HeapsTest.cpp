// Heaps of planks that fall on a thin floor, at the frame rate that games begin with.
#include "engine/physics2d/IColSys2D.h"

#include <gtest/gtest.h>

#include <random>

using namespace kivo::physics2d;

namespace {

// How many of twenty planks are below the floor after three seconds.
int CountLost(uint32_t seed) {
    std::mt19937 random(seed);
    const auto number = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
    IPhyScene2D *scene = GetSystem().CreateScene();
    scene->SetGravity({0, -10});
    const auto add = [&](const Vector2 &half, const Vector2 &position) {
        IPhyObject2D *box = GetSystem().CreateBox(half);
        box->SetDensity(1);
        box->SetFriction(0.4f);
        box->SetRestitution(0);
        box->SetPosition(position);
        scene->AddObject(box);
        return box;
    };
    add({20, 0.1f}, {0, -0.1f})->SetBodyType(BodyType::Static);
    std::vector<IPhyObject2D *> planks;
    for (int i = 0; i < 20; ++i) {
        planks.push_back(add({1, 0.1f}, {number(-0.5f, 0.5f), 3 + 0.4f * float(i)}));
        planks.back()->SetRotation(number(0, 3));
    }
    for (int step = 0; step < 90; ++step) scene->Step(1.f / 30);
    const auto lost = std::ranges::count_if(planks, [](IPhyObject2D *plank) { return plank->GetPosition().y < -0.1f; });
    scene->Release();
    return int(lost);
}

} // namespace

TEST(Heaps, FallThroughNoFloor) {
    int lost = 0;
    for (uint32_t seed = 0; seed < 100; ++seed) lost += CountLost(seed);
    EXPECT_EQ(lost, 0);
}
