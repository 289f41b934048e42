/*
 * Simulates small ragdolls built from spheres, boxes, capsules and joints, and checks that they
 * swing, carry loads, come to rest and wake up again. Toy describes a ragdoll as a model file, and
 * the fixture turns it into a model with physics enabled. Most tests then advance only the
 * collision scene and read body positions by bone index. Several compare positions for exact
 * equality, which holds only if the bodies are really at rest and not just slow.
 */
#include "engine/collision/IColMesh.h"
#include "tests/engine/collision/world/PhysicsStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using collision::IRagdoll;
using Floats = std::vector<float>;

const XmlAttributes kFixed = {{"Static", true}};

// A ragdoll. Its bodies are named after their bones, and added in this order.
struct Toy {
    // The name is the number of bodies so far, so body, bone and entry in places share one index.
    // That is why the position is stored last.
    Toy &AddBody(const char *type, const Vector3 &size, const Vector3 &position, XmlAttributes more = {}) {
        const std::string name = std::to_string(places.size());
        file.mesh.bones.push_back(Bone::At(name, places.empty() ? 255 : 0, position));
        file.physics.AddBody(name, type, size, std::move(more));
        places.push_back(position);
        return *this;
    }
    // The position is given in the toy's space and stored as an offset from each body. A joint at
    // z 0.5 between bodies at z 0 and 1 gets the offsets 0.5 and -0.5. Both bodies must have been
    // added before.
    Toy &AddJoint(const char *type, int a, int b, const Vector3 &position, XmlAttributes more = {}) {
        file.physics.AddJoint(type, a, position - places[size_t(a)], b, position - places[size_t(b)], std::move(more));
        return *this;
    }

    // A rope of spheres that is stretched out to the side. The first sphere is fixed.
    static Toy Rope(int balls, float step) {
        Toy rope;
        rope.AddBody("Sphere", {0.3f, 0, 0}, {}, kFixed);
        // Each joint sits at the centre of the previous ball, so a ball hangs one step away from
        // it. The last ball has the index balls.
        for (int i = 1; i <= balls; ++i)
            rope.AddBody("Sphere", {0.3f, 0, 0}, {step * float(i), 0, 0})
                .AddJoint("PointConstraint", i - 1, i, {step * (float(i) - 1), 0, 0});
        return rope;
    }
    // Three balls in a row along z.
    static Toy Figure() {
        Toy figure;
        for (int i = 0; i < 3; ++i) figure.AddBody("Sphere", {0.5f, 0, 0}, {0, 0, float(i)});
        return figure.AddJoint("PointConstraint", 0, 1, {0, 0, 0.5f}).AddJoint("PointConstraint", 1, 2, {0, 0, 1.5f});
    }
    // Starts with the hip and goes down.
    static Toy Man() {
        Toy man;
        man.AddBody("Box", {0.18f, 0.13f, 0.09f}, {});
        for (const float side : {-0.1f, 0.1f}) {
            // Read before the leg is added, so it is the index that the next body will get: 1 for
            // the first leg and 3 for the second. The lower leg follows directly after it.
            const int hip = 0, thigh = int(man.places.size());
            man.AddBody("Capsule", {0.07f, 0.3f, 0}, {side, -0.35f, 0})
                .AddBody("Capsule", {0.06f, 0.3f, 0}, {side, -0.8f, 0});
            const XmlAttributes narrow = {{"Limit", Floats{0.3f, 0.8f, 0.8f}}};
            man.AddJoint("ConeConstraint", hip, thigh, {side, -0.13f, 0}, narrow);
            man.AddJoint("ConeConstraint", thigh, thigh + 1, {side, -0.57f, 0}, narrow);
        }
        return man;
    }

    ModelFile file = ModelFile::Of(Shape::Square());
    std::vector<Vector3> places;
};

// Uses the default collision margin of a game.
class Toys : public PhysicsStage {
protected:
    ModelSkeletal &AddToy(const Toy &toy, const Vector3 &position = {}) {
        ModelSkeletal &model = *ModelSkeletal::Of(&Add(toy.file, position));
        model.SetPhysicsEnable(true);
        return model;
    }
    // The local reference ends with the function, so the result is valid only as long as the scene
    // holds the crate.
    collision::IColObject &AddCrate(const Vector3 &position, float mass = 10) {
        const common::Held<collision::IColObject> crate(system.CreateBox({0.3f, 0.3f, 0.3f}));
        crate->SetMass(mass);
        crate->SetPosition(position);
        physics->AddColObject(crate.get());
        return *crate;
    }
    // Adds a mesh at height 0 as the ground.
    collision::IColObject &AddMeshGround() {
        const Shape quad = Shape::Quad({}, {500, 0, 0}, {0, 0, 500});
        std::vector<Vector3> corners;
        for (const ShapeVertex &vertex : quad.vertices) corners.push_back(vertex.position);
        const common::Held<collision::IColMesh> mesh(system.CreateColMesh());
        mesh->AddTriangles({corners, quad.indices});
        mesh->Finalize();
        physics->AddColObject(mesh->GetColObject());
        return *mesh->GetColObject();
    }
    // Updates only the collision scene.
    void Pass(int seconds) {
        // Update takes seconds, while kFrame is in milliseconds.
        for (int i = 0; i < 60 * seconds; ++i) physics->Update(kFrame / 1000);
    }
};
INSTANTIATE_TEST_SUITE_P(Thread, Toys, testing::Values(false));

TEST_P(Toys, RopesSwingUntilTheyRest) {
    // One long pendulum of length 4, and a chain of ten spheres that is 9 long.
    for (const auto &[balls, step] : {std::pair{1, 4.f}, {9, 1.f}}) {
        ModelSkeletal &rope = AddToy(Toy::Rope(balls, step));
        const auto end = [&, last = uint8_t(balls)] { return PositionOf(rope, last); };
        const float length = end().x;
        for (int second = 0; second < 4; ++second) {
            const Vector3 before = end();
            Pass(1);
            EXPECT_GT((end() - before).Length(), 0.3f) << balls << " after " << second;
        }
        Pass(40);
        EXPECT_THAT(end(), IsNear({0, -length, 0}, 0.1f)) << balls;
        const Vector3 still = end();
        Pass(1);
        // Exact equality shows that the rope has stopped being simulated, so the impulse below
        // also has to wake it.
        EXPECT_EQ(end(), still);
        physics->ApplyImpulse(still, {0.1f, 0.1f, 0.1f}, {0, 0, 50});
        Pass(1);
        EXPECT_GT((end() - still).Length(), 0.3f) << balls;
    }
}

TEST_P(Toys, ASeesawCarriesLoadsAndTips) {
    // The hinge is at the centre of the plank, and its limit lets the plank tilt by 0.2 radians to
    // either side.
    const Toy seesaw = Toy()
                           .AddBody("Box", {0.1f, 0.1f, 0.1f}, {}, kFixed)
                           .AddBody("Box", {3, 0.1f, 0.5f}, {0, 0.2f, 0})
                           .AddJoint("HingeConstraint", 0, 1, {0, 0.2f, 0}, {{"Limit", Floats{-0.2f, 0.2f, 0}}});
    AddToy(seesaw);
    const collision::IColObject &light = AddCrate({2, 0.7f, 0}, 5);
    Pass(60);
    // The plank has tipped towards the crate. At x 2.1 the tilt lowers it by about 0.42, so the
    // crate's centre is near 0.2 + 0.1 + 0.3 - 0.42 = 0.18.
    EXPECT_THAT(light.GetPosition(), IsNear({2.1f, 0.2f, 0}, 0.1f));
    // The load on this side is 12 * 2.2 = 26.4 against about 5 * 2.1 = 10.5 on the other, so the
    // light crate is lifted.
    AddCrate({-2.2f, 1.2f, 0}, 12);
    Pass(1);
    EXPECT_GT(light.GetPosition().y, 0.8f);
}

TEST_P(Toys, ABridgeOfPlanksCarriesLoads) {
    Toy bridge;
    for (int i = 0; i < 10; ++i) {
        // i % 9 is zero for planks 0 and 9, so both ends are fixed and the eight planks between
        // them hang from their joints.
        bridge.AddBody("Box", {0.45f, 0.1f, 1}, {float(i), 0, 0}, i % 9 ? XmlAttributes{} : kFixed);
        for (const float side : {-1.f, 1.f})
            if (i > 0) bridge.AddJoint("PointConstraint", i - 1, i, {float(i) - 0.5f, 0, side});
    }
    AddToy(bridge);
    const collision::IColObject &first = AddCrate({4.5f, 1, 0});
    Pass(5);
    const Vector3 position = first.GetPosition();
    EXPECT_GT(position.y, -1);
    Pass(60);
    // The bridge must not sag slowly under a constant load, so the crate is compared again after a
    // minute.
    EXPECT_THAT(first.GetPosition(), IsNear(position, 0.1f));
    const collision::IColObject &second = AddCrate({2.5f, 3, 0});
    Pass(10);
    EXPECT_GT(second.GetPosition().y, -1);
}

TEST_P(Toys, RestingRagdollsStopOrYieldToOtherBodies) {
    // The balls have a radius of 0.5 and start at height 0, so they already touch the ground.
    AddGround(-0.5f);
    ModelSkeletal &figure = AddToy(Toy::Figure());
    Pass(3);
    const Vector3 position = PositionOf(figure, 1);
    Pass(1);
    ASSERT_EQ(PositionOf(figure, 1), position) << "it rests";

    // The crate's lower side is at -0.5, so it stands on the ground, level with the middle ball at
    // z 1. An impulse of 80 on a mass of 10 gives it a speed of up to 8 towards the ball.
    collision::IColObject &crate = AddCrate({-2, -0.2f, 1});
    physics->ApplyImpulse({-2, 0, 1}, {0.1f, 0.1f, 0.1f}, {80, 0, 0});
    Pass(2);
    EXPECT_GT(PositionOf(figure, 1).x, position.x + 0.2f);
    EXPECT_LT(crate.GetPosition().x, PositionOf(figure, 1).x - 0.5f);

    // Lets the figure come to rest again, so that the explosion has to wake it.
    Pass(5);
    physics->Explode(PositionOf(figure, 1) - Vector3{2, 0, 0}, 5, 50);
    const float before = PositionOf(figure, 1).x;
    Pass(1);
    EXPECT_GT(PositionOf(figure, 1).x, before + 0.2f) << "at rest again, it is blown away";
}

// The bodies never rest completely, because their joints and the ground push against each other.
TEST_P(Toys, RagdollsRestDespiteSmallMovements) {
    const Toy man = Toy::Man();
    // The second round uses a triangle mesh as the ground.
    for (const bool isMesh : {false, true}) {
        collision::IColObject &ground = isMesh ? AddMeshGround() : AddGround(0);
        std::vector<ModelSkeletal *> men;
        for (int i = 0; i < 50; ++i) {
            men.push_back(&AddToy(man, {3.f * float(i), i % 2 ? 1.2f : 8, 0}));
            // The remainders vary the impulses without random numbers, so each run is the same.
            // The first man gets (-30, 0, -20).
            IRagdoll::Of(*men.back())->ApplyImpulse({float(i % 7 - 3) * 10, float(i % 3) * 10, float(i % 5 - 2) * 10});
        }
        Pass(8);
        // Goes man by man and bone by bone, so equal indices in before and after mean the same
        // body.
        const auto places = [&] {
            std::vector<Vector3> found;
            for (ModelSkeletal *each : men)
                for (uint8_t bone = 0; bone < man.places.size(); ++bone) found.push_back(PositionOf(*each, bone));
            return found;
        };
        const std::vector<Vector3> before = places();
        Pass(1);
        const std::vector<Vector3> after = places();
        int moving = 0;
        for (size_t i = 0; i < before.size(); ++i) {
            moving += !(before[i] == after[i]);
            EXPECT_GT(after[i].y, 0) << isMesh;
        }
        // Fewer than 10 of the 250 bodies may still move.
        EXPECT_LT(moving, 10) << isMesh;
        // The men and the ground have to go before the next round, which puts new ones in the same
        // places.
        for (ModelSkeletal *each : men) SafeReleaseWithChildren(*each);
        physics->RemoveColObject(&ground);
    }
}

TEST_P(Toys, ALiftCarriesRagdollsCompletely) {
    // Replaces the default margin of the fixture, and must come before the shapes are created.
    system.SetDefaultMargin(0.04f);
    const Toy man = Toy::Man();
    for (const auto &[speed, frameRate] : {std::pair{2.f, 30.f}, {3.f, 30.f}, {3.f, 60.f}, {-3.f, 30.f}}) {
        collision::IColObject &lift = AddMeshGround();
        // A kinematic body is moved by SetPosition and not by gravity or contacts.
        lift.SetFlags(collision::ColFlag::kKinematic);
        std::vector<ModelSkeletal *> men;
        for (int i = 0; i < 16; ++i) {
            men.push_back(&AddToy(man, {3.f * float(i), 1.2f, 0}));
            IRagdoll::Of(*men.back())->ApplyImpulse({float(i % 7 - 3) * 10, 0, float(i % 5 - 2) * 10});
        }
        Pass(4);
        // Three seconds at the given frame rate. With a speed of 2 at 30 frames, the lift rises 2
        // / 30 per frame and 6 in total. A negative speed lowers it.
        for (int frame = 0; frame < int(3 * frameRate); ++frame) {
            lift.SetPosition(lift.GetPosition() + Vector3{0, speed / frameRate, 0});
            physics->Update(1 / frameRate);
        }
        Pass(1);
        int below = 0;
        // Compares with the lift's final height, so a body that slipped through the moving mesh is
        // counted.
        for (ModelSkeletal *each : men) {
            for (uint8_t bone = 0; bone < man.places.size(); ++bone)
                below += PositionOf(*each, bone).y < lift.GetPosition().y;
            SafeReleaseWithChildren(*each);
        }
        EXPECT_EQ(below, 0) << speed << " " << frameRate;
        physics->RemoveColObject(&lift);
    }
}

TEST_P(Toys, ABalloonKeepsItsGravityScale) {
    ModelSkeletal &balloon = *ModelSkeletal::Of(&Add(Toy().AddBody("Sphere", {1, 0, 0}, {}).file, {}));
    // Set before physics is enabled, which is why AddToy is not used here. The scale has to
    // survive the new scene gravity and the restart of physics below.
    IRagdoll::Of(balloon)->SetGravityScale(0);
    balloon.SetPhysicsEnable(true);
    Pass(1);
    physics->SetGravity({0, -5, 0});
    Pass(1);
    balloon.SetPhysicsEnable(false);
    balloon.SetPhysicsEnable(true);
    Pass(1);
    // Even a short moment of gravity would have moved the balloon, so the position must be exactly
    // the start.
    EXPECT_EQ(PositionOf(balloon, 0), Vector3{});
    IRagdoll::Of(balloon)->SetGravityScale(1);
    Pass(1);
    // With a gravity of 5, a second of free fall covers about 2.5.
    EXPECT_LT(PositionOf(balloon, 0).y, -1);
}

} // namespace
} // namespace kivo::tests
