#include "engine/math3d/RayTests.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/objects/IObjectMgr.h"
#include "tests/support/world/ModelStage.h"

#include <random>

namespace kivo::world {
namespace {

using math3d::Line3;
using math3d::Vector3;
using tests::ModelFile;
using tests::Shape;

// A ray from z = 0 to z = 10.
constexpr Line3 Ahead(float x, float y) { return {{x, y, 0}, {0, 0, 10}}; }

class Picking : public tests::ModelStage {
protected:
    // Returns "sub-mesh/triangle at distance", or "miss".
    static std::string Hit(IModel &model, const Line3 &ray, const Vector3 *scale = nullptr) {
        float distance = 1;
        uint32_t submesh, triangle;
        if (!model.HitByRayDetail(ray, distance, submesh, triangle, scale)) return "miss";
        return (testing::Message() << submesh << '/' << triangle << " at " << std::round(distance * 100)).GetString();
    }
    // Two squares, one behind the other. The second one is nearer.
    static ModelFile Layers() {
        return ModelFile::Of(Shape::Square().Moved({0, 0, 2}), {}, "body").Add(Shape::Square(), {}, "cape");
    }
};

TEST_F(Picking, ReturnsTheNearestVisibleTriangle) {
    Model &model = Add(Layers());
    const Line3 ray = Ahead(-0.5f, 0);
    EXPECT_EQ(Hit(model, ray), "1/1 at 40");
    model.SetSubmeshVisible(1, false);
    EXPECT_EQ(Hit(model, ray), "0/1 at 60");
    model.SetSubmeshHitMask(1, HitMask::Enforce);
    EXPECT_EQ(Hit(model, ray), "1/1 at 40");
    model.SetSubmeshHitMask(1, HitMask::Skip);
    EXPECT_EQ(Hit(model, ray), "0/1 at 60");

    model.AddMeshFile(Save("hat", ModelFile::Of(Shape::Square().Moved({3, 0, -1}), {}, "hat")).c_str());
    EXPECT_EQ(Hit(model, Ahead(3.5f, 0)), "2/0 at 30");
    const Line3 fromBehind = {{0.5f, 0, 10}, {0, 0, -10}};
    EXPECT_EQ(Hit(model, fromBehind), "miss");
    model.GetMaterialGroup().SetCullBack(false);
    EXPECT_EQ(Hit(model, fromBehind), "0/0 at 40");
}

TEST_F(Picking, UsesTheBoxInsteadOfTheRadius) {
    ModelFile floor = ModelFile::Of(Shape::Square());
    floor.attributes["BoundingInfo"] = "(0,0,0),(1,1,0),1";
    EXPECT_EQ(Hit(Add(floor), Ahead(0.99f, 0.98f)), "0/0 at 40");
}

TEST_F(Picking, RaysAndNormalsFollowTheNode) {
    ModelFile file = ModelFile::Of(Shape::Box({1, 1, 1}).Colored(0x80112233));
    file.mesh.subMeshes[0].hasColors = true;
    Model &model = Add(file, {20, 0, 6});
    model.GetSpaceNode()->SetScale({-3, 1, 1});
    model.GetSpaceNode()->RotateY(std::numbers::pi_v<float> / 2);
    EXPECT_EQ(Hit(model, Ahead(20.5f, 0.1f)), "0/5 at 30");
    const Vector3 wider = {1, 1, 2};
    EXPECT_EQ(Hit(model, Ahead(21.5f, 0.1f)), "miss");
    EXPECT_EQ(Hit(model, Ahead(21.5f, 0.1f), &wider), "0/5 at 30");

    Vector3 normal;
    ASSERT_TRUE(model.GetTriangleNormal(0, 5, normal));
    EXPECT_TRUE(normal.IsEqual({0, 0, -1}, 1e-4f));
    EXPECT_EQ(model.GetTriangleColor(0, 11), 0x80112233);
    EXPECT_FALSE(model.GetTriangleNormal(0, 12, normal) || model.GetTriangleNormal(1, 0, normal));
    EXPECT_EQ(model.GetTriangleColor(0, 12), 0u);
}

TEST_F(Picking, PickTypesUseDifferentShapes) {
    ModelFile file = ModelFile::Of(Shape::Ball(1));
    file.mesh.parts = {{tests::MeshFile::Part::kPicking, Shape::Square(3).InsideOut()}};
    Model &model = Add(file);
    EXPECT_TRUE(model.HasPicker());
    const auto hits = [&](PickType type, bool precise) {
        model.SetPickType(type);
        std::string text;
        for (const float offset : {0.1f, 0.9f, 2.f}) {
            float distance = 1;
            text += model.HitByRay(Ahead(offset, offset), distance, precise, nullptr) ? 'x' : '.';
        }
        return text;
    };
    EXPECT_EQ(hits(PickType::Picker, true), "xxx");
    EXPECT_EQ(hits(PickType::Box, true), "xx.");
    EXPECT_EQ(hits(PickType::Triangles, false), "xx.");
    EXPECT_EQ(hits(PickType::Triangles, true), "x..");
}

TEST_F(Picking, LargeMeshesGiveTheSameHitsAsAllTriangles) {
    const Shape balls = Shape::Ball(2, 60, 30).Add(Shape::Ball(1, 30, 30).Moved({1.5f, 1, -1}));
    Model &model = Add(ModelFile::Of(balls), {});
    std::mt19937 random(1);
    const auto point = [&](float size) {
        std::uniform_real_distribution<float> any(-size, size);
        return Vector3{any(random), any(random), any(random)};
    };
    int hits = 0;
    for (int i = 0; i < 200; ++i) {
        const Vector3 start = point(6);
        const Line3 ray = {start, (point(2) - start) * 2};
        float expected = 1, distance = 1;
        for (size_t k = 0; k < balls.indices.size(); k += 3) {
            const auto corner = [&](size_t n) { return balls.vertices[balls.indices[k + n]].position; };
            RayHitTriangle(ray, corner(0), corner(1), corner(2), expected, true);
        }
        uint32_t submesh, triangle;
        hits += model.HitByRayDetail(ray, distance, submesh, triangle, nullptr);
        ASSERT_NEAR(distance, expected, 1e-5) << i;
    }
    EXPECT_GT(hits, 100);
}

TEST_F(Picking, TheSceneFindsModels) {
    Model &near = Add(Layers(), Cell(2, 1)), &far = Add(Layers(), Cell(2, 1) * 2);
    far.SetPickable(true);
    Vector3 point;
    EXPECT_EQ(scene->PickModelByCamera({40, 24}, point, {}).model, &far);
    near.SetPickable(true);
    EXPECT_EQ(scene->PickModelByCamera({40, 24}, point, {}).model, &near);
    EXPECT_TRUE(point.IsEqual(Cell(2, 1), 0.01f));

    std::vector<ISpaceObject *> found;
    ObjectQuery collect([&](ISpaceObject &object, int) { found.push_back(&object); });
    scene->AABBCast({{-5, 3, 11}, {-7, 1, 9}, {1, 1, 1}}, collect);
    EXPECT_THAT(found, testing::ElementsAre(&far));
}

TEST_F(Picking, FrustumsFindObjectsInsideAndAtTheirEdges) {
    Model &model = Add(ModelFile::Of(Shape::Square()));
    const auto isCulledAt = [&](const Vector3 &position) {
        model.GetSpaceNode()->SetPosition(position);
        return model.IsCulledByFrustum(&camera->GetFrustum());
    };
    for (const float mirror : {1.f, -1.f}) {
        model.GetSpaceNode()->SetScale({mirror, 1, 1});
        EXPECT_FALSE(isCulledAt({0, 0, 4}));
        EXPECT_FALSE(isCulledAt({8.2f, 4.1f, 4}));
        EXPECT_TRUE(isCulledAt({8, 0, 4}));
        EXPECT_TRUE(isCulledAt({0, 0, -4}));
    }
    EXPECT_TRUE(model.IsCulledByFrustum(nullptr));
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("local frustum is not support!"));
}

} // namespace
} // namespace kivo::world
