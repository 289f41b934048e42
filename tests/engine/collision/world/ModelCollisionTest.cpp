#include "engine/collision/IColMesh.h"
#include "tests/engine/collision/world/PhysicsStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using collision::IColObject;

class ModelCollision : public PhysicsStage {
protected:
    ModelCollision() { crate.mesh.parts = {{.shape = Shape::Box({1, 1, 1}).Colored(0xFF404040), .hasColors = true}}; }

    const collision::IColResult &CastDown(float x, float z) { return *physics->HitByRay({x, 50, z}, {x, -50, z}, {}); }

    ModelFile crate = ModelFile::Of(Shape::Box({1, 1, 1}), Paint(kRed));
};
INSTANTIATE_TEST_SUITE_P(Thread, ModelCollision, testing::Bool());

TEST_P(ModelCollision, ItsMeshFollowsItThroughPlacesAndScenes) {
    Model &model = Add(crate, {5, 0, 0});
    model.ActiveCollision(true);
    EXPECT_EQ(CastDown(5, 0.5f).GetColor(), 0x404040u);
    model.GetSpaceNode()->SetPosition({9, 2, 0});
    Run(1);
    EXPECT_THAT(CastDown(9, 0.5f).GetPoint(), IsNear({9, 3, 0.5f}));

    scene->RemoveObject(&model);
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
    scene->AddObject(&model);
    EXPECT_EQ(physics->GetRigidBodyCount(), 1);
    model.ActiveCollision(false);
    Add(ModelFile::Of(Shape::Square())).ActiveCollision(true); // it has no shape for that
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
}

TEST_P(ModelCollision, OneMeshIsMadeOfAllModelsThatAskForIt) {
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
    AddHero().GetSpaceNode()->SetFlag(0x10); // gives its four drawn triangles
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

TEST_P(ModelCollision, BoundObjectsFollowTheirBonesOrTheNode) {
    ModelSkeletal &hero = AddHero();
    Model &plain = Add(crate);
    const common::Held<IColObject> fist(system.CreateSphere(1)), shell(system.CreateSphere(1));
    math3d::Matrix offset;
    offset.MakeTranslation(0, 1, 0);
    fist->SetBoneMatrix(offset);
    EXPECT_TRUE(hero.BindColObj(*fist, "hand") && plain.BindColObj(*shell, ""));
    EXPECT_FALSE(hero.BindColObj(*fist, "root") || hero.UnbindColObj(*shell));
    EXPECT_THAT(TakeComplaints(), testing::AllOf(testing::HasSubstr("col_obj already bound to model!"),
                                                 testing::HasSubstr("col_obj not bound to this model!")));
    hero.PlayAnimation(kReach);
    plain.GetSpaceNode()->SetPosition({1, 2, 3});
    Run(1);
    EXPECT_THAT(fist->GetPosition(), IsNear(Cell(1) + Vector3{6, 1, 0}));
    EXPECT_THAT(shell->GetPosition(), IsNear({1, 2, 3}));

    EXPECT_EQ(physics->GetRigidBodyCount(), 2);
    EXPECT_TRUE(plain.UnbindColObj(*shell));
    SafeReleaseWithChildren(hero);
    EXPECT_EQ(physics->GetRigidBodyCount(), 0);
}

TEST_P(ModelCollision, ShapesNearTheCentreAreOutlined) {
    const common::Held<IColObject> box(system.CreateBox({2, 2, 0.1f}));
    box->SetPosition({0, 0, 4.1f});
    physics->AddColObject(box.get());
    // Green, as all that sleeps; the edge lies 16 pixels from the middle.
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
