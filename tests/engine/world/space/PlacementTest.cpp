#include "engine/math3d/Line.h"
#include "tests/support/world/WorldFixture.h"

#include <numbers>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Matrix;
using math3d::Matrix3;
using math3d::Vector3;

constexpr float kQuarter = std::numbers::pi_v<float> / 2;

Transform Make(Vector3 position, Vector3 axis, float angle, Vector3 scale) {
    Matrix3 rotation;
    rotation.MakeAxisAngle(axis.Normalized(), angle);
    Transform transform;
    transform.Set(position, rotation, scale);
    return transform;
}

void ExpectSame(const Transform &a, const Transform &b) {
    EXPECT_THAT(a.position, IsNear(b.position));
    EXPECT_THAT(a.scale, IsNear(b.scale));
    for (int row = 0; row < 3; ++row) EXPECT_THAT(a.rotation.GetRow(row), IsNear(b.rotation.GetRow(row))) << row;
}

const Transform kSamples[] = {{},
                              Make({1, 2, 3}, {0, 1, 0}, 0, {2, 3, 4}),
                              Make({-4, 0, 7}, {1, 2, 3}, 0.7f, {2, 2, 2}),
                              Make({5, 6, -1}, {-1, 0, 2}, 2, {-1, 0.5f, 3})};

TEST(Transform, MatchesItsMatrix) {
    const Vector3 point = {0.5f, -2, 3};
    for (const Transform &transform : kSamples) {
        Matrix matrix;
        transform.ToMatrix(matrix);
        Vector3 mapped = point;
        math3d::TransformPointAffine(mapped, matrix);
        EXPECT_THAT(transform.TransformPoint(point), IsNear(mapped));
        EXPECT_THAT(transform.InverseTransformPoint(mapped), IsNear(point));
        ExpectSame(Transform::FromMatrix(matrix), transform);

        Transform inverse = transform;
        inverse.Invert();
        EXPECT_THAT(inverse.TransformPoint(mapped), IsNear(point));

        for (const Transform &parent : kSamples) {
            Transform combined = transform;
            combined.Combine(parent);
            EXPECT_THAT(combined.position, IsNear(parent.TransformPoint(transform.position)));
            combined.CombineInverse(parent);
            ExpectSame(combined, transform);
        }
    }
}

using DistantPlacement = WorldTest;

TEST_F(DistantPlacement, NodesMovedWithTheSceneStayPrecise) {
    const Vector3 displacement = {2e7f, 0, 0}, step = {0.25f, 0, 0};
    Probe &ship = Place(*scene, new Probe("ship"), {});
    Probe &pod = *new Probe("pod");
    ship.GetSpaceNode()->AddChild(&pod, false);
    for (int leap = 0; leap < 3; ++leap) {
        ship.GetSpaceNode()->SetWorldPosition(displacement);
        scene->TranslateAll(displacement * -1);
        ship.GetSpaceNode()->SetWorldPosition({});
        for (int i = 0; i < 4; ++i)
            ship.GetSpaceNode()->SetWorldPosition(ship.GetSpaceNode()->GetWorldPosition() + step);
        for (int i = 0; i < 4; ++i) ship.GetSpaceNode()->Slide(step);
        EXPECT_EQ(ship.GetSpaceNode()->GetWorldPosition(), step * 8);
        EXPECT_EQ(pod.GetSpaceNode()->GetWorldPosition(), step * 8);
    }
    ship.GetSpaceNode()->SetPosition({0, 5, 0}); // relative to its parent, which has stayed behind
    EXPECT_EQ(ship.GetSpaceNode()->GetWorldPosition(), (displacement * -3 + Vector3{0, 5, 0}));
}

TEST_F(DistantPlacement, NodesRotateAndScalePreciselyFarAway) {
    const Vector3 displacement = {2e7f, 0, 0}, place = {0.25f, 0, 0.5f}, up = {0, 1, 0};
    SpaceNode &ship = *SpaceNode::Of(Place(*scene, new Probe("ship"), {}).GetSpaceNode());
    ship.SetWorldPosition(displacement);
    scene->TranslateAll(displacement * -1);
    const Matrix3 turn = Make({}, up, 1, {1, 1, 1}).rotation;
    const std::function<void()> acts[] = {[&] { ship.SetRotation(turn); },
                                          [&] { ship.SetWorldRotation(turn); },
                                          [&] {
                                              ship.SetScale({2, 2, 2});
                                          },
                                          [&] {
                                              ship.SetWorldScale({1, 1, 1});
                                          },
                                          [&] { ship.RotateAxis(up, 1); },
                                          [&] {
                                              ship.RotateAxisInWorld({place, up}, 1);
                                          },
                                          [&] { ship.SetLocalTransform(Transform(ship.GetLocalTransform())); }};
    for (const auto &act : acts) {
        ship.SetWorldPosition(place);
        act();
        EXPECT_EQ(ship.GetWorldPosition(), place) << &act - acts;
    }
    ship.RotateAxisInWorld({{0.25f, 0, 0}, up}, kQuarter);
    EXPECT_THAT(ship.GetWorldPosition(), IsNear({0.75f, 0, 0}));

    SpaceNode *free = NewSpaceNode();
    free->SetPosition({20000, 0, 1});
    free->RotateAxisInWorld({{20000, 0, 0}, up}, kQuarter);
    EXPECT_THAT(free->GetPosition(), IsNear({20001, 0, 0}));
    free->Release();
}

TEST(Transform, CombinesRotationsAndKnowsIfThereIsNone) {
    Transform child = Make({}, {1, 0, 0}, kQuarter, {1, 1, 1});
    child.Combine(Make({}, {0, 1, 0}, kQuarter, {1, 1, 1}));
    EXPECT_THAT(child.TransformPoint({0, 1, 0}), IsNear({1, 0, 0})); // y becomes z, then z becomes x
    const Transform before = child;
    child.Combine(child);
    ExpectSame(child, before);
    EXPECT_EQ(child.flags, 2u);
    child.SetRotation(Transform::kNoRotation);
    EXPECT_EQ(child.flags, 0u);
}

class PlacementTest : public WorldTest {
protected:
    PlacementTest() {
        scene->AddNode(parent);
        parent->AddChild(child, false);
        // Rotates z to x, and x to -z.
        parent->SetLocalTransform(Make({10, 0, 0}, {0, 1, 0}, kQuarter, {2, 3, 4}));
    }

    SpaceNode *parent = NewSpaceNode(), *child = NewSpaceNode();
};

TEST_F(PlacementTest, InheritFlagsSelectPartsOfTheTransform) {
    const struct {
        uint32_t flags;
        Vector3 position;
    } cases[] = {{0, {1, 1, 1}}, {1, {11, 1, 1}}, {2, {1, 1, -1}}, {3, {11, 1, -1}},
                 {4, {2, 3, 4}}, {5, {12, 3, 4}}, {6, {4, 3, -2}}, {7, {14, 3, -2}}};
    SpaceNode *grandchild = NewSpaceNode();
    child->AddChild(grandchild, false);
    child->SetPosition({1, 1, 1});
    for (const auto &[flags, position] : cases) {
        SCOPED_TRACE(flags);
        child->SetInheritFlags(flags);
        parent->SetPosition({10, 0, 0});
        EXPECT_THAT(grandchild->GetWorldPosition(), IsNear(position));
        EXPECT_THAT(grandchild->GetWorldMatrix().GetRow(3), IsNear(position));
        EXPECT_THAT(child->GetWorldScale(), IsNear(flags & 4 ? Vector3{2, 3, 4} : Vector3{1, 1, 1}));
        EXPECT_THAT(child->GetWorldRotation().GetRow(2), IsNear(flags & 2 ? Vector3{1, 0, 0} : Vector3{0, 0, 1}));
    }
}

TEST_F(PlacementTest, WorldValuesCanBeSetWithAnyFlags) {
    const Transform &wanted = kSamples[3];
    Matrix matrix;
    wanted.ToMatrix(matrix);
    const std::function<void()> setters[] = {
        [&] { child->SetWorldTransform(wanted); },
        [&] { child->SetWorldMatrix(matrix); },
        [&] {
            child->SetWorldPosition(wanted.position);
            child->SetWorldRotation(wanted.rotation);
            child->SetWorldScale(wanted.scale);
        },
        [&] {
            child->SetWorldScale(wanted.scale);
            child->SetWorldOrientation(wanted.position, wanted.rotation.GetRow(2), wanted.rotation.GetRow(1));
        },
        [&] {
            child->RemoveFromParent();
            child->SetWorldTransform(wanted);
            parent->AddChild(child, true);
        },
    };
    for (uint32_t flags = 0; flags < 8; ++flags)
        for (const auto &set : setters) {
            SCOPED_TRACE(testing::Message() << "flags " << flags << ", setter " << &set - setters);
            child->SetInheritFlags(flags);
            child->SetLocalTransform({});
            set();
            ExpectSame(child->GetWorldTransform(), wanted);
            EXPECT_TRUE(child->IsWorldMirrored());
        }
}

TEST_F(PlacementTest, AFreeNodeHasNoParentTransform) {
    SpaceNode *node = NewSpaceNode();
    node->SetPosition({1, 1, 1});
    auto *object = new Probe;
    Vector3 entered;
    object->onEvent = [&](std::string_view event) {
        if (event == "enter") entered = node->GetWorldPosition();
    };
    node->AttachObject(object);
    Matrix inverse;
    node->GetInverseLocalMatrix(inverse);
    EXPECT_THAT(inverse.GetRow(3), IsNear({-1, -1, -1}));
    EXPECT_THAT(node->GetWorldPosition(), IsNear({}));
    EXPECT_THAT(node->GetInverseWorldMatrix().GetRow(3), IsNear({}));
    parent->AddChild(node, false);
    EXPECT_THAT(entered, IsNear({14, 3, -2}));
    EXPECT_THAT(node->GetWorldPosition(), IsNear({14, 3, -2}));
    Vector3 point = {14, 3, -2};
    EXPECT_THAT(math3d::TransformPointAffine(point, node->GetInverseWorldMatrix()), IsNear({}));
}

TEST_F(PlacementTest, MovesAndRotates) {
    parent->Slide({0, 0, 1});
    EXPECT_THAT(parent->GetPosition(), IsNear({14, 0, 0}));
    parent->RotateZ(kQuarter); // around its own z axis, which is the world's x axis
    EXPECT_THAT(parent->GetRotation().GetRow(2), IsNear({1, 0, 0}));
    EXPECT_THAT(parent->GetRotation().GetRow(0), IsNear({0, 1, 0}));
    parent->RotateAround({{4, 0, 0}, {0, 5, 0}}, kQuarter);
    EXPECT_THAT(parent->GetPosition(), IsNear({4, 0, -10}));
    EXPECT_THAT(parent->GetRotation().GetRow(2), IsNear({0, 0, -1}));
    const Transform before = parent->GetLocalTransform();
    parent->RotateAxis({}, 1);
    ExpectSame(parent->GetLocalTransform(), before);

    parent->SetScale({2, 2, 2});
    child->SetWorldPosition({1, 0, 0});
    child->RotateAxisInWorld({{}, {0, 0, 1}}, kQuarter);
    EXPECT_THAT(child->GetWorldPosition(), IsNear({0, 1, 0}));
}

TEST_F(PlacementTest, ConvertsBoundsBetweenSpaces) {
    child->SetBounding(CubeAround({0, 0, 1}, 1), BoundsSpace::Local);
    EXPECT_THAT(child->GetBounding(BoundsSpace::World).min, IsNear({10, -3, -2}));
    EXPECT_THAT(child->GetBounding(BoundsSpace::World).max, IsNear({18, 3, 2}));
    parent->SetPosition({});
    EXPECT_THAT(child->GetBounding(BoundsSpace::Parent).max, IsNear({8, 3, 2}));
    EXPECT_TRUE(log.Has("We don't support get aabb in parent space currently!"));

    child->SetBounding(CubeAround({}, 12), BoundsSpace::World);
    EXPECT_THAT(child->GetBounding(BoundsSpace::Local).half, IsNear({6, 4, 3}));

    child->SetBounding({.valid = 0}, BoundsSpace::World);
    EXPECT_THAT(child->GetBounding(BoundsSpace::Local).min, IsNear({-100000, -100000, -100000}));
    EXPECT_FALSE(child->GetBounding(BoundsSpace::World).valid);
    EXPECT_GT(child->GetWorldRadius(), 1e9f); // queries find it from anywhere
}

TEST_F(PlacementTest, FollowsASocketUntilItIsRemoved) {
    struct Host : IAttachmentHost {
        bool GetAttachmentMatrix(Mode mode, uint16_t index, Matrix &out) override {
            out.MakeTranslation(float(index), mode == Mode::Socket ? 1 : 2, 0);
            return index < 10;
        }
    } host;
    parent->AttachObject(new Probe);
    child->SetAttachment(&host, 5, 2, IAttachmentHost::Mode::Socket);
    child->SetPosition({0, 0, 1});
    EXPECT_THAT(child->GetWorldPosition(), IsNear({5, 1, 1}));
    child->SetAttachment(&host, 6, std::nullopt, IAttachmentHost::Mode::Bone);
    child->OnTransformChanged();
    EXPECT_THAT(child->GetWorldPosition(), IsNear({6, 2, 1}));
    EXPECT_EQ(parent->FindChildByBinding(6, 2), child);

    parent->DetachObject()->Release();
    EXPECT_EQ(child->GetAttachment().model, nullptr);
    child->SetAttachment(&host, 5, 2, IAttachmentHost::Mode::Socket);
    parent->RemoveChild(child);
    parent->AddChild(child, false);
    EXPECT_THAT(child->GetWorldPosition(), IsNear({14, 0, 0}));
    EXPECT_EQ(parent->FindChildByBinding(5, 2), nullptr);
}

} // namespace
} // namespace kivo::world
