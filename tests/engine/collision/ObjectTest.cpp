#include "tests/engine/collision/CollisionFixture.h"

#include <numbers>
#include <thread>

namespace kivo::collision {
namespace {

using testing::ElementsAre;
using Objects = CollisionTest;

constexpr Vector3 kCorners[] = {{0, 0, 1}, {1, 0, 2}, {0, 1, 3}, {1, 1, 4}, {2, 2, 5}};

TEST_F(Objects, ChecksSizes) {
    const struct {
        IColObject *made;
        const char *warning;
    } cases[] = {
        {system.CreateBox({1, 0, 1}), nullptr},
        {system.CreateSphere(0), nullptr},
        {system.CreateCapsule(0, 0), nullptr},
        {system.CreateBox({1, -0.5f, 1}), "CreateBox with nagetive size! No box created!"},
        {system.CreateSphere(NAN), "Create sphere with nagetive size! No sphere created!"},
        {system.CreateCapsule(1, INFINITY), "CreateCapsule with nagetive size! No capsule created!"},
        {system.CreateCylinder(0, 1), "Create cylinder with nagetive size! No cylinder created!"},
    };
    for (const auto &[made, warning] : cases) {
        const Held<IColObject> held(made);
        EXPECT_TRUE(warning ? !made && log.Has(warning) : made && made->GetFlags() == ColFlag::kStatic);
    }
}

TEST_F(Objects, ShapesHaveTheirSizeWithAnyMargin) {
    system.SetDefaultMargin(0.5f);
    Add(system.CreateSphere(2), {0, 0, 0});
    Add(system.CreateBox({1, 3, 1}), {10, 0, 0});
    Add(system.CreateCapsule(1, 6), {20, 0, 0});
    Add(system.CreateCylinder(5, 1), {30, 0, 0});
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(CastDown(10.f * i, 0).GetPoint().y, 2 + i, 0.02) << i;
}

TEST_F(Objects, ConvertsTransformsForThePhysics) {
    IColObject &plank = Add(system.CreateBox({5, 1, 0.5f}), {1, 2, 3});
    Matrix3 turn;
    turn.MakeRotationY(std::numbers::pi_v<float> / 4);
    plank.SetRotation(turn);
    plank.SetPosition({NAN, 0, 0});
    plank.ForceUpdate();
    EXPECT_EQ(static_cast<ColObject &>(plank).getWorldTransform().getOrigin().z(), -3);
    EXPECT_EQ(plank.GetPosition(), (Vector3{1, 2, 3}));
    EXPECT_EQ(plank.GetRotation(), turn);
    // The long side must follow the first row of the rotation, and not its mirror image.
    const Vector3 end = turn.GetRow(0) * 4;
    EXPECT_TRUE(CastDown(1 + end.x, 3 + end.z).IsHit());
    EXPECT_FALSE(CastDown(1 + end.x, 3 - end.z).IsHit());
}

TEST_F(Objects, UseTheDefaultsFromTheirCreation) {
    IColObject &before = AddBox({});
    system.SetDefaultGroupAndFilter(2, 5, 0xFF0000FF);
    const Held<IColMesh> mesh(system.CreateColMesh());
    const uint16_t indices[] = {0, 1, 2};
    mesh->AddTriangles({kCorners, indices});
    const auto &after = static_cast<ColObject &>(*mesh->GetColObject());
    EXPECT_THAT((std::array{before.GetGroup(), before.GetMask(), after.GetGroup(), after.GetMask()}),
                ElementsAre(0, 0, 2, 5));
    EXPECT_THAT(mesh->GetColors(), ElementsAre(0xFF0000FF));
    EXPECT_EQ(after.GetUserData().serial, uint16_t(static_cast<ColObject &>(before).GetUserData().serial + 1));
}

TEST_F(Objects, MeshesAcceptTrianglesUntilFinalized) {
    const Held<IColMesh> mesh(system.CreateColMesh());
    mesh->Finalize();
    EXPECT_TRUE(log.Has("Failed to build triangle mesh!"));
    EXPECT_FALSE(scene->AddColObject(mesh->GetColObject()));
    EXPECT_TRUE(log.Has("collision object has no shape!"));

    const uint16_t two[] = {0, 1, 2, 1, 3, 4}, beyond[] = {0, 1, 5};
    const uint32_t colors[] = {17, 0xFF000022, 0, 0, 0};
    const Matrix flattening = {}, halving = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 1, 2}}};
    system.SetRemoveTriangleColor(16);
    EXPECT_FALSE(mesh->AddTriangles({kCorners, {}}) || mesh->AddTriangles({kCorners, beyond}));
    EXPECT_FALSE(mesh->AddTriangles({kCorners, two, {}, &flattening}));
    EXPECT_TRUE(mesh->AddTriangles({kCorners, two, colors}));
    EXPECT_TRUE(mesh->AddTriangles({kCorners, std::span(two, 3), {}, &halving}));
    EXPECT_THAT(mesh->GetIndices(), ElementsAre(4, 3, 1, 7, 6, 5));
    EXPECT_THAT(mesh->GetColors(), ElementsAre(34, 0));
    EXPECT_EQ(mesh->GetVertices().at(9), (Vector3{1, 1, 3}));

    mesh->SetColors(std::span(colors, 1));
    EXPECT_THAT(mesh->GetColors(), ElementsAre(34, 0));
    mesh->SetColors(std::span(colors, 2));
    EXPECT_THAT(mesh->GetColors(), ElementsAre(17, 0xFF000022));
    EXPECT_EQ(static_cast<ColMesh &>(*mesh).GetTriangleColor(2), 0u);
    EXPECT_TRUE(log.Has("Get triangle color overflow, total 2. Requese idx 2"));

    mesh->Finalize();
    EXPECT_FALSE(mesh->AddTriangles({kCorners, two}));
    EXPECT_TRUE(log.Has("this colmesh has already finailzed! you can't add triangles anymore"));
}

// Triangles have no effect on things that come from behind, so a mirrored mesh must not turn them over.
TEST_F(Objects, MirroredTrianglesFaceTheSameWay) {
    const uint16_t indices[] = {0, 1, 2};
    const Vector3 floor[] = {{0, 0, 0}, {0, 0, 1}, {1, 0, 1}};
    for (const Vector3 &scale : {Vector3{1, 1, 1}, {-1, 1, 1}, {2, 1, -3}, {-1, 1, -1}}) {
        const Held<IColMesh> mesh(system.CreateColMesh());
        const Matrix scaling = {{{scale.x, 0, 0, 0}, {0, scale.y, 0, 0}, {0, 0, scale.z, 0}, {0, 0, 0, 1}}};
        mesh->AddTriangles({floor, indices, {}, &scaling});
        const std::vector<Vector3> corners = mesh->GetVertices();
        const std::span<const int32_t> order = mesh->GetIndices();
        const Vector3 &first = corners[size_t(order[0])];
        EXPECT_LT((corners[size_t(order[1])] - first).Cross(corners[size_t(order[2])] - first).y, 0) << scale.x;
    }
}

TEST_F(Objects, FindsFlatMeshesFarFromTheOrigin) {
    AddMesh(Floor(10).Moved({0, 1e8f, 0}));
    EXPECT_TRUE(scene->HitByRay({1, 1e8f + 1000, 2}, {1, 1e8f - 1000, 2}, {})->IsHit());
}

TEST_F(Objects, MeshesCanBeBuiltOnAnotherThread) {
    constexpr int kCount = 200;
    const uint16_t first = ColUserData(ColKind::Object).serial;
    std::thread loader([&] {
        const uint16_t indices[] = {0, 1, 2};
        for (int i = 0; i < kCount; ++i) {
            const Held<IColMesh> mesh(system.CreateColMesh());
            mesh->AddTriangles({kCorners, indices});
            mesh->Finalize();
        }
    });
    for (int i = 0; i < kCount; ++i) system.SetDefaultMargin(1), system.CreateSphere(1)->Release();
    loader.join();
    EXPECT_EQ(ColUserData(ColKind::Object).serial, uint16_t(first + 2 * kCount + 1));
}

TEST_F(Objects, BelongToOnlyOneScene) {
    IColObject &box = AddBox({});
    const Held<ISceneCol> other(system.CreateSceneCol());
    EXPECT_FALSE(scene->AddColObject(&box) || other->AddColObject(&box) || other->RemoveColObject(&box));
    EXPECT_TRUE(CastDown(0, 0).IsHit());
    EXPECT_TRUE(scene->GetColObject(0) == &box && !scene->GetColObject(1));
    EXPECT_TRUE(scene->RemoveColObject(&box));
    EXPECT_EQ(ColObject::GetLiveCount() + scene->GetRigidBodyCount(), 0);
}

TEST_F(Objects, ReportsLeaks) {
    AddBox({});
    std::ignore = scene.release();
    system.Release();
    EXPECT_TRUE(log.Has("ColObject memory leaks!"));
    log.Clear();
    system.Release();
    EXPECT_TRUE(log.Lines().empty());
}

} // namespace
} // namespace kivo::collision
