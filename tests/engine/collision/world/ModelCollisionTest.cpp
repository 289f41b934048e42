#include "engine/collision/IColMesh.h"
#include "tests/engine/collision/world/PhysicsStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using collision::IColObject;

class ModelCollision : public PhysicsStage {
protected:
    ModelCollision() { crate.mesh.parts = {{.shape = Shape::Box({1, 1, 1}).Colored(0xFF000007), .hasColors = true}}; }

    const collision::IColResult &CastDown(float x, float z) { return *physics->HitByRay({x, 50, z}, {x, -50, z}, {}); }

    ModelFile crate = ModelFile::Of(Shape::Box({1, 1, 1}), Paint(kRed));
};
INSTANTIATE_TEST_SUITE_P(Thread, ModelCollision, testing::Bool());

TEST_P(ModelCollision, TheMeshFollowsTheModelAndItsScene) {
    Model &model = Add(crate, {5, 0, 0});
    model.ActiveCollision(true);
    EXPECT_EQ(CastDown(5, 0.5f).GetColor(), 7u);
    model.GetSpaceNode()->SetPosition({9, 2, 0});
    Run(1);
    EXPECT_THAT(CastDown(9, 0.5f).GetPoint(), IsNear({9, 3, 0.5f}));

    scene->RemoveObject(&model);
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
    scene->AddObject(&model);
    EXPECT_EQ(physics->GetRigidBodyCount(), 1);
    model.ActiveCollision(false);
    Add(ModelFile::Of(Shape::Square())).ActiveCollision(true); // this model has no collision shape
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
}

TEST_P(ModelCollision, TheMeshMatchesTheDrawnModel) {
    Model &model = Add(crate, {0, 0, 0});
    ISpaceNode &node = *model.GetSpaceNode(), &parent = *node.GetParent();
    const auto isSolid = [&](float x, float z) { return Run(1), CastDown(x, z).IsHit(); };
    model.ActiveCollision(true);
    const IColObject *object = physics->GetColObject(0);
    node.SetScale({4, 1, 1});
    EXPECT_TRUE(isSolid(3.5f, 0) && !isSolid(0, 1.5f));
    node.SetRotation({{{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}}});
    EXPECT_TRUE(isSolid(0, 3.5f) && !isSolid(1.5f, 0));
    parent.SetScale({1, 1, -2});
    EXPECT_TRUE(isSolid(1.5f, 0) && !isSolid(0, 4.5f)) << "a parent's scale is along the model's own axes";
    EXPECT_EQ(physics->GetColObject(0), object);
    parent.SetScale({1, 1, 1});

    // Instances have their own positions, so the node's position has no effect.
    render::InstanceRecord instances[2];
    instances[0].world.MakeTranslation(10, 0, 0);
    instances[1].world = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 5, 0}, {20, 0, 0, 1}}};
    model.SetInstances(instances);
    node.SetPosition({0, 9, 0});
    EXPECT_TRUE(!isSolid(0, 0) && isSolid(10, 0) && !isSolid(10, 4) && isSolid(20, 4));
}

TEST_P(ModelCollision, BodiesStayOnAModelThatGrowsOrShrinks) {
    system.SetDefaultMargin(0.04f);
    Model &model = Add(crate, {0, 0, 0});
    model.ActiveCollision(true);
    const common::Held<IColObject> ball(system.CreateSphere(0.5f));
    ball->SetMass(1);
    ball->SetPosition({0, 1.6f, 0});
    physics->AddColObject(ball.get());
    Run(200);
    const auto grow = [&](float height) { model.GetSpaceNode()->SetScale({1, height, 1}); };
    for (float height = 1; height < 2; height += 0.05f) grow(height), Run(1);
    Run(200);
    EXPECT_NEAR(ball->GetPosition().y, 2.5f, 0.1f);
    grow(1);
    Run(200);
    EXPECT_NEAR(ball->GetPosition().y, 1.5f, 0.1f);
}

TEST_P(ModelCollision, OneMeshCombinesAllMarkedModels) {
    const struct {
        uint32_t flags;
        bool isVisible, isFound;
    } cases[] = {
        {0x10, true, true}, {0, true, false}, {0x10, false, false}, {0x11, false, true}, {0x80000010, true, false}};
    ISpaceNode *parent = nullptr;
    for (float x = 0; const auto &[flags, isVisible, isFound] : cases) {
        Model &model = Add(crate, {x += 10, 0, 0});
        model.GetSpaceNode()->SetFlag(flags);
        model.SetVisible(isVisible);
        parent = model.GetSpaceNode()->GetParent();
    }
    Add(ModelFile::Of(Shape::Box({1, 1, 1})), {0, 0, 0}).GetSpaceNode()->SetFlag(0x10);
    AddHero().GetSpaceNode()->SetFlag(0x10); // without a collision shape, its four drawn triangles are used
    parent->SetPosition({0, 7, 0});

    EXPECT_TRUE(scene->BuildColScene());
    for (float x = 0; const auto &row : cases) EXPECT_EQ(CastDown(x += 10, 0.5f).IsHit(), row.isFound) << x;
    EXPECT_NEAR(CastDown(10, 0.5f).GetPoint().y, 8, 1e-3);
    scene->ReleaseColScene();
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);

    const common::Held<collision::IColMesh> mesh(system.CreateColMesh());
    mesh->AddNodeModels(*parent);
    EXPECT_EQ(mesh->GetTriangleCount(), 2 * 12 + 4);
    EXPECT_EQ(std::abs(mesh->GetVertices()[0].y), 1);
}

TEST_P(ModelCollision, BoundObjectsFollowTheirBoneOrNode) {
    ModelSkeletal &hero = AddHero();
    Model &plain = Add(crate);
    const common::Held<IColObject> fist(system.CreateSphere(1)), shell(system.CreateSphere(1));
    math3d::Matrix offset;
    offset.MakeTranslation(0, 1, 0);
    fist->SetBoneMatrix(offset);
    EXPECT_TRUE(hero.BindColObj(*fist, "hand") && plain.BindColObj(*shell, ""));
    EXPECT_FALSE(hero.BindColObj(*fist, "root") || hero.UnbindColObj(*shell));
    EXPECT_THAT(TakeWarnings(), testing::AllOf(testing::HasSubstr("col_obj already bound to model!"),
                                               testing::HasSubstr("col_obj not bound to this model!")));
    hero.PlayAnimation(kReach);
    plain.GetSpaceNode()->SetPosition({1, 2, 3});
    Update(100);
    EXPECT_THAT(fist->GetPosition(), IsNear(Cell(1) + Vector3{6, 1, 0}));
    EXPECT_THAT(shell->GetPosition(), IsNear({1, 2, 3}));

    EXPECT_EQ(physics->GetRigidBodyCount(), 2);
    EXPECT_TRUE(plain.UnbindColObj(*shell));
    SafeReleaseWithChildren(hero);
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
}

TEST_P(ModelCollision, DrawsOutlinesOfNearbyShapes) {
    const common::Held<IColObject> box(system.CreateBox({2, 2, 0.1f}));
    box->SetPosition({0, 0, 4.1f});
    physics->AddColObject(box.get());
    // Outlines of resting bodies are green. The edge is 16 pixels from the center.
    const auto isOutlined = [&] {
        const Picture picture = Show();
        return picture.At(79, 32) == kGreen || picture.At(80, 32) == kGreen;
    };
    physics->SetDrawingRadius(1); // of no effect yet
    physics->SetDrawing(true);
    EXPECT_TRUE(isOutlined());
    EXPECT_NE(Show().At(70, 32), kGreen);

    physics->SetDrawingRadius(0.5f);
    EXPECT_FALSE(isOutlined());
    physics->SetDrawingCenter({2, 0, 4}); // the middle of an edge, far from both its ends
    EXPECT_TRUE(isOutlined());
    physics->SetDrawing(false);
    EXPECT_FALSE(isOutlined());
}

} // namespace
} // namespace kivo::tests
