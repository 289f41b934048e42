#include "engine/terrain/HeightField.h"
#include "engine/collision/ColSystem.h"
#include "engine/collision/IColMesh.h"
#include "engine/collision/IColResult.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/memory/Held.h"
#include "tests/support/ResourceFolder.h"
#include "tests/support/VectorMatchers.h"

#include <random>

namespace kivo::terrain {
namespace {

using collision::IColObject;
using collision::IColResult;
using collision::ISceneCol;
using common::Held;
using math3d::Vector3;

// The same hills with a hole, once as a height field and once as a triangle mesh.
class SolidGround : public testing::Test {
protected:
    static constexpr int kCells = 25;
    static constexpr float kUnit = 2, kHalf = kCells * kUnit / 2;
    static constexpr Vector3 kPlace = {100, 20, -300};

    SolidGround() {
        system.SetDefaultGroupAndFilter(1, 1, 0x30);
        std::vector<float> heights;
        for (int row = 0; row <= kCells; ++row)
            for (int column = 0; column <= kCells; ++column)
                heights.push_back(4 * std::sin(float(column) / 3) * std::cos(float(row) / 4) + float(row % 5) / 3);
        std::vector<uint64_t> holes(kCells);
        for (int row = 4; row < 8; ++row) holes[size_t(row)] = 0xF0;
        const auto ground = std::make_shared<HeightField>(kCells, kUnit, heights, std::vector<uint32_t>(), holes);
        field.reset(system.CreateSurface(ground));

        std::vector<Vector3> corners;
        for (int row = 0; row <= kCells; ++row)
            for (int column = 0; column <= kCells; ++column) corners.push_back(ground->GetVertex({column, row}));
        mesh.reset(system.CreateColMesh());
        mesh->AddTriangles({corners, ListCells(kCells, [&](GridPoint cell) { return !ground->IsHole(cell); })});
        mesh->Finalize();
        for (IColObject *object : {field.get(), mesh->GetColObject()}) object->SetPosition(kPlace);
        fieldScene->AddColObject(field.get());
        meshScene->AddColObject(mesh->GetColObject());
    }
    ~SolidGround() override { system.SetDefaultGroupAndFilter(0, 0, 0); }

    Vector3 Roll(float low, float high) {
        const auto roll = [&](float from, float to) { return std::uniform_real_distribution(from, to)(dice); };
        return kPlace + Vector3{roll(-kHalf, kHalf), roll(low, high), roll(-kHalf, kHalf)};
    }
    void ExpectSame(const IColResult &found, const IColResult &wanted, const Vector3 &start, const Vector3 &end) const {
        SCOPED_TRACE(testing::PrintToString(start) + " to " + testing::PrintToString(end));
        ASSERT_EQ(found.IsHit(), wanted.IsHit());
        ASSERT_EQ(found.GetObjectCount(), wanted.GetObjectCount());
        hits += found.IsHit();
        EXPECT_EQ(found.GetColor(), wanted.GetColor());
        EXPECT_NEAR(found.GetFraction(), wanted.GetFraction(), 1e-5f);
        // If a body touches several triangles at the start, each test may report another one.
        EXPECT_THAT(found.GetPoint(), tests::IsNear(wanted.GetPoint(), wanted.GetFraction() > 0 ? 2e-3f : 4));
    }

    collision::ColSystem &system = collision::GetColSystem();
    Held<IColObject> field;
    Held<collision::IColMesh> mesh;
    Held<ISceneCol> fieldScene{system.CreateSceneCol()}, meshScene{system.CreateSceneCol()};
    std::minstd_rand dice;
    mutable int hits = 0;
};

TEST_F(SolidGround, RaysHitItLikeAMesh) {
    std::vector<std::pair<Vector3, Vector3>> ways = {
        {{4, 9, 4}, {4, -9, 4}},         {{3, 9, 5}, {3, -9, 5}},
        {{kHalf, 9, 0}, {kHalf, -9, 0}}, {{-99, 1, 4}, {99, 1, 4}},
        {{-99, 1, 4.5f}, {99, 1, 4}},    {{5, -9, 5}, {5, 9, 5}},
        {{-12, 9, -12}, {-12, -9, -12}}, {{30, 9, 0}, {30, -9, 0}},
        {{0, 9, 0}, {0, 8, 0}},          {{-9e5f, 9e5f, 3}, {9e5f, -9e5f, 3}}};
    for (auto &[start, end] : ways) start += kPlace, end += kPlace;
    for (int i = 0; i < 2000; ++i) ways.emplace_back(Roll(-2, 9), Roll(-9, 9));
    for (const auto &[start, end] : ways) {
        ExpectSame(*fieldScene->HitByRay(start, end, {}), *meshScene->HitByRay(start, end, {}), start, end);
        const ISceneCol::Filter other = {.color = 0x10};
        EXPECT_FALSE(fieldScene->HitByRay(start, end, other)->IsHit());
    }
    EXPECT_GT(hits, 1000);
}

TEST_F(SolidGround, SweepsHitItLikeAMesh) {
    // Number of triangles; it may differ slightly, because some sweeps only graze a triangle's box.
    int crossed = 0, wanted = 0;
    for (IColObject *made :
         {system.CreateSphere(0.7f), system.CreateBox({1, 0.5f, 2}), system.CreateCapsule(0.5f, 2)}) {
        const Held<IColObject> body(made);
        for (int i = 0; i < 300; ++i) {
            const Vector3 start = Roll(-2, 9), end = Roll(-9, 9);
            ExpectSame(*fieldScene->SweepTest(*body, start, end, {}), *meshScene->SweepTest(*body, start, end, {}),
                       start, end);
            crossed += int(fieldScene->SweepIntersect(*body, start, end, {})->GetObjectCount());
            wanted += int(meshScene->SweepIntersect(*body, start, end, {})->GetObjectCount());
            body->SetPosition(start);
            EXPECT_EQ(fieldScene->StaticTest(*body, {})->GetObjectCount(),
                      meshScene->StaticTest(*body, {})->GetObjectCount());
        }
    }
    EXPECT_GT(hits, 500);
    EXPECT_NEAR(crossed, wanted, wanted / 500);
}

TEST_F(SolidGround, BodiesFallOnItAndThroughItsHoles) {
    for (ISceneCol *scene : {fieldScene.get(), meshScene.get()}) {
        for (const float x : {-12.f, 3.f, 14.f}) {
            const Held<IColObject> ball(system.CreateSphere(0.5f));
            ball->SetPosition(kPlace + Vector3{x, 12, -12});
            ball->SetMass(1);
            scene->AddColObject(ball.get());
        }
        // Not longer, because small differences grow while the balls roll.
        for (int frame = 0; frame < 120; ++frame) scene->Update(1.f / 60);
    }
    for (unsigned i = 1; i <= 3; ++i)
        EXPECT_THAT(fieldScene->GetColObject(i)->GetPosition(),
                    tests::IsNear(meshScene->GetColObject(i)->GetPosition(), 0.02f));
    EXPECT_LT(fieldScene->GetColObject(1)->GetPosition().y, kPlace.y - 7);
    EXPECT_GT(fieldScene->GetColObject(2)->GetPosition().y, kPlace.y - 4);
}

TEST_F(SolidGround, IsSavedAsAMesh) {
    const tests::ResourceFolder folder;
    ASSERT_TRUE(fieldScene->Save((folder.Path() / "ground.col").c_str(), false));
    const Held<ISceneCol> loaded(system.CreateSceneCol());
    ASSERT_TRUE(loaded->Load("ground.col", {}));
    for (int i = 0; i < 200; ++i) {
        const Vector3 start = Roll(6, 9), end = Roll(-9, -7);
        ExpectSame(*loaded->HitByRay(start, end, {}), *meshScene->HitByRay(start, end, {}), start, end);
    }
}

} // namespace
} // namespace kivo::terrain
