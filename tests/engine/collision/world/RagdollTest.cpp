#include "engine/collision/IColMesh.h"
#include "engine/collision/ragdoll/Joints.h"
#include "engine/collision/ragdoll/RagdollConstructInfo.h"
#include "engine/common/log/LoggedLines.h"
#include "engine/framework/Clock.h"
#include "engine/math3d/AABB.h"
#include "engine/world/model/BoneLinks.h"
#include "tests/engine/collision/world/PhysicsStage.h"
#include "tests/support/heap/HeapCalls.h"

#include <functional>
#include <numbers>
#include <thread>

namespace kivo::tests {
namespace {

using namespace world;
using collision::IRagdoll;
using math3d::Matrix;
using testing::HasSubstr;
using Floats = std::vector<float>;

constexpr float kPi = std::numbers::pi_v<float>;
const XmlAttributes kUndamped = {{"Damping", Floats{0, 0}}};

class Ragdolls : public PhysicsStage {
protected:
    Ragdolls() { system.SetDefaultMargin(0.02f); } // the sizes in this test are in meters

    // Adds a sphere as the body of the root, and one for the hand.
    void AddBalls(XmlAttributes ofRoot = kUndamped, XmlAttributes ofHand = kUndamped) {
        file.physics.AddBody("root", "Sphere", {1, 0, 0}, ofRoot).AddBody("hand", "Sphere", {1, 0, 0}, ofHand);
    }
    void AddArm(const char *type = "PointConstraint", XmlAttributes more = {}) {
        file.physics.AddJoint(type, 0, {}, 1, {-4, 0, 0}, more);
    }
    ModelSkeletal &AddLooseHero() {
        ModelSkeletal &hero = AddHero();
        hero.SetPhysicsEnable(true);
        return hero;
    }
    // The character moves by one unit per frame.
    ModelSkeletal &AddFlyingHero() {
        physics->SetGravity({});
        AddBalls();
        ModelSkeletal &hero = AddLooseHero();
        IRagdoll::Of(hero)->ApplyImpulse({0, 0, 600});
        return hero;
    }
    // Returns the bone's speed in units per second.
    Vector3 Measure(ModelSkeletal &hero, uint8_t bone) {
        Run(1);
        const Vector3 before = PositionOf(hero, bone);
        Run(1);
        return (PositionOf(hero, bone) - before) * 60;
    }
};
INSTANTIATE_TEST_SUITE_P(Thread, Ragdolls, testing::Bool());

TEST(RagdollDescription, HasDefaults) {
    utils::XmlDoc element;
    element.LoadFromMemory("<Any><RigidBodys><A Static='TRUE' Mass='3' Damping='0.2'/><B Static='yes' BoneName='" +
                           std::string(5000, 'b') + "'/></RigidBodys><Constraints><C/></Constraints></Any>");
    const auto info = collision::RagdollConstructInfo::Read(element);
    ASSERT_TRUE(info);
    EXPECT_THAT(
        (Floats{info->bodies[0].mass, info->bodies[1].mass, info->bodies[0].damping.x, info->bodies[0].damping.y,
                info->bodies[0].size.x, info->bodies[0].friction, info->constraints[0].limit.z}),
        testing::ElementsAre(0, 10, 0.5f, 0.15f, -1, 0.5f, kPi));
    EXPECT_EQ(info->bodies[1].boneName.size(), 5000u);
}

TEST(JointFrames, FollowTheSecondBodyAndHandleZeroVectors) {
    const auto at = [](float x, float y, float z) { return btTransform(btMatrix3x3::getIdentity(), {x, y, z}); };
    EXPECT_FLOAT_EQ(collision::GetHingeAngle(at(0, 2, 0)), -kPi / 2);
    EXPECT_FLOAT_EQ(collision::GetHingeAngle(at(-1, -1, 9)), kPi / 4);
    EXPECT_FLOAT_EQ(collision::GetHingeAngle(at(1, 0, 0)), kPi);
    EXPECT_EQ(collision::GetHingeAngle(at(0, 0, 3)), 0);

    EXPECT_TRUE(collision::AimConeFrame(at(0, 0, 2)).getBasis() == btMatrix3x3(0, 0, 1, 0, 1, 0, -1, 0, 0));
    for (const btTransform &frame : {at(0, 0, 0), at(0, 5, 0)}) EXPECT_TRUE(collision::AimConeFrame(frame) == frame);
}

TEST_P(Ragdolls, CollapsesAndPlaysAnimationsAgain) {
    AddBalls();
    AddArm();
    AddGround(-4);
    ModelSkeletal &hero = AddHero();
    EXPECT_TRUE(hero.HasPhysics() && !hero.IsPhysicsEnable());
    hero.PlayAnimation(kReach);
    hero.SetPhysicsEnable(true);
    EXPECT_TRUE(hero.PlayAnimation(kSwing));
    EXPECT_THAT(TakeWarnings(), HasSubstr("playing animation when physics is active may cause error!"));
    Run(120);
    EXPECT_THAT(Show().Letters(8, 4), testing::AllOf(testing::StartsWith("........"), HasSubstr(".r.g....")));
    EXPECT_THAT(PositionOf(hero, kFinger), IsNear({0, -3, 4}, 0.1f)); // this bone has no body
    // The bounds contain all bodies except the first.
    EXPECT_THAT(hero.GetBoundingBox(BoundsSpace::World).min, IsNear({-2, -4, 3}, 0.1f));
    EXPECT_THAT(hero.GetBoundingBox(BoundsSpace::Local).min, IsNear({3, -7, -1}, 0.1f));
    EXPECT_THAT(IRagdoll::Of(hero)->GetCenterOfMass(), IsNear({-3, -3, 4}, 0.1f));
    EXPECT_NEAR(physics->HitByRay({-5, 9, 4}, {-5, -9, 4}, {})->GetPoint().y, -4, 0.01);

    const size_t before = heapCalls;
    Run(5);
    EXPECT_EQ(heapCalls, before);

    hero.SetPhysicsEnable(false);
    hero.PlayAnimation(kReach);
    SetFrameTime(0.1f);
    EXPECT_EQ(Row(), ".r..g...");
    EXPECT_EQ(physics->GetRigidBodyCount(), 1);
}

TEST_P(Ragdolls, BonesWithoutABodyDoNotJumpAtTheStart) {
    AddBalls();
    ModelSkeletal &hero = AddHero();
    SkeletalAnim &player = hero.GetAnimPlayer();
    const Vector3 bent = {1, 2, 0};
    player.SetBonePrs(kFinger, 1, &bent, nullptr, nullptr);
    hero.SetPhysicsEnable(true);
    EXPECT_THAT(player.GetBonePrs(kFinger)->position, IsNear(bent));
    Run(5);
    EXPECT_THAT(player.GetBonePrs(kFinger)->position, IsNear({1, 1, 0}, 0.3f));
    Run(5);
    EXPECT_THAT(player.GetBonePrs(kFinger)->position, IsNear({1, 0, 0}));
}

TEST_P(Ragdolls, JointsKeepTheirLimitsAtAnyScale) {
    const struct {
        const char *type;
        Floats limit;
        float lowestAngle;
    } cases[] = {{"HingeConstraint", {-0.5f, 0.5f, 0}, 0.5f},
                 {"HingeConstraint", {}, kPi / 2}, // left out
                 {"ConeConstraint", {0.2f, 0.6f, 0.6f}, 0.3f},
                 {"PointConstraint", {0, 0, 0}, kPi / 2}};
    for (const auto &[type, limit, lowestAngle] : cases)
        for (const float scale : {1.f, 0.25f, 3.f}) {
            file.physics = {};
            AddBalls({{"Static", true}});
            AddArm(type, limit.empty() ? XmlAttributes() : XmlAttributes{{"Limit", limit}});
            ModelSkeletal &hero = AddHero();
            hero.GetSpaceNode()->SetScale({scale, scale, scale});
            hero.SetPhysicsEnable(true);
            physics->SetGravity({0, -40 * scale, 0});
            float lowest = 0;
            for (int frame = 0; frame < 50; ++frame) {
                Run(1);
                const Vector3 arm = (PositionOf(hero, kHand) - Cell(1)) / scale;
                ASSERT_NEAR(arm.Length(), 4, 0.25) << type << scale;
                lowest = std::min(lowest, arm.y);
            }
            EXPECT_NEAR(lowest, -4 * std::sin(lowestAngle), 0.5) << type << scale;
            EXPECT_NEAR((PositionOf(hero, kFinger) - PositionOf(hero, kHand)).Length(), scale, 1e-3);
            SafeReleaseWithChildren(hero);
        }
}

TEST_P(Ragdolls, EnablePhysicsInTheirScene) {
    AddBalls();
    ModelSkeletal &hero = AddHero();
    scene->RemoveObject(&hero);
    IScene &other = *world.CreateScene({});
    other.AddObject(&hero);
    EXPECT_FALSE(other.GetColScene(false));
    hero.SetPhysicsEnable(true);
    EXPECT_TRUE(other.GetColScene(false) && other.GetColScene(false)->GetRigidBodyCount() == 2);
    other.Release();
}

TEST_P(Ragdolls, CollideWithBodiesButNotWithEachOther) {
    AddBalls({{"Static", true}}, {{"Static", true}});
    AddLooseHero();
    file.physics = {};
    AddBalls();
    ModelSkeletal &falling = AddHero();
    falling.GetSpaceNode()->SetPosition(Cell(1) + Vector3{0, 3, 0});
    falling.SetPhysicsEnable(true);
    const common::Held<collision::IColObject> box(system.CreateBox({1, 1, 1}));
    box->SetPosition(Cell(1) + Vector3{4, -3, 0});
    physics->AddColObject(box.get());
    Run(80);
    EXPECT_LT(PositionOf(falling, kRoot).y, 0);
    EXPECT_NEAR(PositionOf(falling, kHand).y, Cell(1).y - 1, 0.1);
}

TEST_P(Ragdolls, LogInvalidDescriptions) {
    const struct {
        PhysicsElement element;
        const char *error;
        bool hasPhysics = false;
    } cases[] = {
        {{{{"ActiveSound", "a"}}}, "CreateRagdoll() failed, no rigid body is in config file!"},
        {PhysicsElement().AddBody("root", "Box", {1, -1, 1}), "Invalid rigid body size!"},
        {PhysicsElement().AddBody("root", "sphere", {1, 1, 1}), "Invalid rigid body type sphere!"},
        {PhysicsElement().AddBody("root", "Box", {1, 1, 1}, {{"Mass", INFINITY}}), "invalid number"},
        {PhysicsElement().AddChassis("Box", {1, NAN, 1}), "invalid number"},
        {PhysicsElement().AddChassis("Cone", {1, 1, 1}),
         "CreateVehicle() failed, no chasis body configuration in config file!"},
        {PhysicsElement().AddChassis("Cone", {1, 1, 1}).AddChassis("Box", {1, 1, 1}), "Invalid rigid body type Cone!",
         true},
        {PhysicsElement{.chassis = {"ChasisBodys", {{"Mas", 5.f}}}}.AddChassis("Box", {1, 1, 1}),
         "unknown attribute ChasisBodys.Mas", true},
        {PhysicsElement().AddBody("tail", "Cone", {}).AddBody("root", "Box", {}), "has no bone tail for its ragdoll",
         true},
        // The body on the missing bone does not count.
        {PhysicsElement()
             .AddBody("tail", "Cone", {})
             .AddBody("root", "Box", {})
             .AddJoint("PointConstraint", 0, {}, 1, {}),
         ".gim create ragdoll failed! invalid constraint!", true},
        {PhysicsElement().AddBody("hand", "Box", {}).AddBody("root", "Box", {}).AddJoint("Rope", 0, {}, 1, {}),
         "CreateRagdoll failed! invalid constraint type Rope!", true},
    };
    file.isBinary = true;
    common::LoggedLines::ForFiles().Clear(); // the same files are wrong with and without the thread
    for (const auto &[element, error, hasPhysics] : cases) {
        file.physics = element;
        ModelSkeletal &hero = AddLooseHero();
        EXPECT_THAT(TakeWarnings(), HasSubstr(error));
        EXPECT_TRUE(hero.HasPhysics() == hasPhysics && hero.IsPhysicsEnable() == hasPhysics) << error;
    }
    Run(3);
}

TEST_P(Ragdolls, ABodyWithoutABoneMovesTheNode) {
    file.physics.AddBody("", "Sphere", {1, 0, 0}, {{"Position", Floats{0, 0, 1}}});
    AddGround(-4);
    ModelSkeletal &hero = AddLooseHero();
    Run(120);
    EXPECT_THAT(hero.GetSpaceNode()->GetPosition(), IsNear({-5, -3, 4}, 0.1f));
    EXPECT_EQ(hero.GetBoundingBox(BoundsSpace::World).half, Vector3{});
    EXPECT_THAT(Show().Letters(8, 4), HasSubstr(".r.g...."));
}

TEST_P(Ragdolls, ActionsMoveTheirBodies) {
    physics->SetGravity({});
    AddBalls();
    file.physics.AddBody("finger", "Sphere", {0.01f, 0, 0}, {{"Position", Floats{3, 0, 0}}, {"Damping", Floats{0, 0}}});
    AddArm();
    ModelSkeletal &hero = AddLooseHero();
    IRagdoll &ragdoll = *IRagdoll::Of(hero);

    ragdoll.ApplyImpulse({0, 0, 100});
    EXPECT_THAT(Measure(hero, kHand), IsNear({0, 0, 10}, 0.01f));
    EXPECT_THAT(Measure(hero, kFinger), IsNear({0, 0, 7}, 0.01f));
    ragdoll.ScaleLinearVelocity({1, 1, -0.5f});
    EXPECT_THAT(Measure(hero, kRoot), IsNear({0, 0, -5}, 0.01f));
    ragdoll.SetDamping(1, 1);
    EXPECT_THAT(Measure(hero, kRoot), IsNear({}));

    ragdoll.SetDamping(0, 0);
    physics->SetGravity({0, -60, 0});
    ragdoll.SetGravityScale(-0.5f);
    EXPECT_THAT(Measure(hero, kRoot), IsNear({0, 1, 0}, 0.01f));

    ragdoll.SetGravityScale(0);
    for (const float speed : {0.f, 20.f}) {
        const Vector3 before = ragdoll.GetCenterOfMass();
        ragdoll.ApplyLinearVelocity({0, 0, speed});
        Run(6);
        const Vector3 velocity = (ragdoll.GetCenterOfMass() - before) * 10;
        EXPECT_THAT(velocity, IsNear({0, 0, 1.375f * speed}, 1.125f * speed + 0.01f));
    }
}

TEST_P(Ragdolls, ExplosionsLiftJointedBodiesOncePerStep) {
    physics->SetGravity({});
    AddBalls();
    file.physics.AddJoint("PointConstraint", 0, {2, 0, 0}, 1, {-2, 0, 0});
    const auto blow = [&](auto explode) {
        ModelSkeletal &hero = AddLooseHero();
        IRagdoll &ragdoll = *IRagdoll::Of(hero);
        const Vector3 before = ragdoll.GetCenterOfMass();
        explode(ragdoll, Cell(1) - Vector3{3, 0, 0});
        Run(1);
        const Vector3 velocity = (ragdoll.GetCenterOfMass() - before) * 60;
        SafeReleaseWithChildren(hero);
        return velocity;
    };
    const Vector3 lifted = Vector3{1, 0.5f, 0}.Normalized() * 10;
    EXPECT_THAT(blow([&](IRagdoll &, Vector3 at) { physics->Explode(at, 20, 100); }), IsNear(lifted, 0.01f));
    EXPECT_THAT(blow([&](IRagdoll &own, Vector3 at) { own.Explode(at, 3, 100); }), IsNear(lifted / 2, 0.01f));
    EXPECT_THAT(blow([&](IRagdoll &own, Vector3 at) { own.Explode(at, 1, 100), physics->Explode(at, 20, 100); }),
                IsNear({}));
}

TEST_P(Ragdolls, PlaysRecordsBackwards) {
    ModelSkeletal &hero = AddFlyingHero();
    IRagdoll &ragdoll = *IRagdoll::Of(hero);
    ragdoll.StartRecord(9);
    ragdoll.StopRecorder();
    ragdoll.StartRecord(3.5f / 60);
    Run(10);
    ragdoll.ScaleLinearVelocity({});
    ragdoll.Rewind();
    std::vector<long> places;
    for (int frame = 0; frame < 6; ++frame) Run(1), places.push_back(std::lround(PositionOf(hero, kRoot).z - 4));
    EXPECT_THAT(places, testing::ElementsAre(3, 2, 1, 0, 0, 0));
}

TEST_P(Ragdolls, RecordsSkipPausesAndKeepTheirSpeed) {
    ModelSkeletal &hero = AddFlyingHero();
    IRagdoll &ragdoll = *IRagdoll::Of(hero);
    ragdoll.StartRecord(3.5f / 60);
    for (const float milliseconds : {kFrame, 0.f, 0.f, kFrame, kFrame, kFrame, kFrame}) Update(milliseconds);
    ragdoll.ScaleLinearVelocity({});
    ragdoll.Rewind();
    std::vector<float> places;
    for (const float share : {0.5f, 0.5f, 0.f, 0.5f, 0.5f, 2.f, 0.5f}) {
        Update(kFrame * share);
        places.push_back(std::round((PositionOf(hero, kRoot).z - 4) * 10) / 10);
    }
    EXPECT_THAT(places, testing::ElementsAre(3, 3, 3, 2.5f, 2, 0, 0));
}

TEST_P(Ragdolls, ARecordStartsWithTheNextFall) {
    ModelSkeletal &hero = AddFlyingHero();
    IRagdoll &ragdoll = *IRagdoll::Of(hero);
    Run(5);
    hero.SetPhysicsEnable(false);
    hero.GetSpaceNode()->SetPosition(Cell(1) + Vector3{0, 0, 500});
    ragdoll.StartRecord(1);
    Run(10);
    hero.SetPhysicsEnable(true);
    ragdoll.ApplyImpulse({0, 0, 600});
    const float start = PositionOf(hero, kRoot).z;
    Run(5);
    ragdoll.ScaleLinearVelocity({});
    ragdoll.Rewind();
    std::vector<long> places;
    for (int frame = 0; frame < 8; ++frame) Run(1), places.push_back(std::lround(PositionOf(hero, kRoot).z - start));
    EXPECT_THAT(places, testing::ElementsAre(4, 3, 2, 1, 0, 0, 0, 0));
}

TEST_P(Ragdolls, ARecordCanStartBeforeTheSceneHasPhysics) {
    AddBalls();
    ModelSkeletal &hero = AddHero();
    scene->RemoveObject(&hero);
    IScene &other = *world.CreateScene({});
    other.CreateCamera(true);
    other.AddObject(&hero);
    world.SetActiveScene(&other);
    IRagdoll &ragdoll = *IRagdoll::Of(hero);
    ragdoll.StartRecord(1);
    Run(10);
    hero.SetPhysicsEnable(true);
    other.GetColScene(false)->SetGravity({});
    ragdoll.ApplyImpulse({0, 0, 600});
    const float start = PositionOf(hero, kRoot).z;
    Run(5);
    EXPECT_GT(PositionOf(hero, kRoot).z, start + 3);
    ragdoll.ScaleLinearVelocity({});
    ragdoll.Rewind();
    Run(8);
    EXPECT_NEAR(PositionOf(hero, kRoot).z, start, 0.5);
    world.SetActiveScene(scene);
    other.Release();
}

TEST_P(Ragdolls, ReturnsItsPoseAndGetsUpFromThere) {
    AddBalls();
    AddArm();
    AddGround(-4);
    ModelSkeletal &hero = AddLooseHero();
    Run(60);
    const SkeletalAnim &player = hero.GetAnimPlayer();
    const auto compose = [&](uint8_t last) {
        Matrix transform = math3d::kIdentity, local;
        for (uint8_t bone = last; bone != kNoBone; bone = player.GetRig().GetLinks()[bone].parent) {
            player.GetBonePrs(bone)->ToMatrix(local);
            transform.PostMultiply(local);
        }
        return transform;
    };
    for (const uint8_t bone : {kRoot, kHand, kFinger})
        EXPECT_THAT(compose(bone).GetRow(3), IsNear(player.GetBoneMatrix(bone).GetRow(3), 1e-3f));

    const Vector3 root = PositionOf(hero, kRoot), hand = PositionOf(hero, kHand);
    hero.SetPhysicsEnable(false);
    hero.PlayAnimation(kSwing, {{3000, TransitType::Cross}});
    Run(1);
    EXPECT_THAT(PositionOf(hero, kRoot), IsNear(root, 0.1f));
    EXPECT_THAT(PositionOf(hero, kHand), IsNear(hand, 0.1f));
    EXPECT_THAT(player.GetBonePrs(kFinger)->position, IsNear({1, 0, 0})) << "the clip does not name it";
    Run(180);
    EXPECT_THAT(player.GetBonePrs(kHand)->position, IsNear({2, 0, 0}));

    // A fade cannot start from a pose whose matrices have been cleared.
    hero.SetPhysicsEnable(true);
    Run(1);
    hero.SetPhysicsEnable(false);
    IRagdoll::Of(hero)->ClearBoneMatrices();
    EXPECT_GT(player.GetBonePrs(kHand)->position.x + player.GetBonePrs(kRoot)->position.x, 1e30f);
    hero.PlayAnimation(kReach, {{3000, TransitType::Cross}});
    Run(1);
    EXPECT_THAT(player.GetBonePrs(kHand)->position, IsNear({4, 0, 0}, 0.1f));
}

TEST_P(Ragdolls, ChangesOfTheModelKeepTheRagdollPose) {
    AddBalls();
    AddArm();
    AddGround(-4);
    ModelFile ring = ModelFile::Of(Shape::Square(), {}, "ring");
    ring.mesh.bones = {{"root"}, Bone::At("hand", 0, {4, 0, 0}), Bone::At("ring", 1, {6, 0, 0})};
    ring.sections = file.sections;
    const std::string path = Save("ring", ring);
    const std::function<void(ModelSkeletal &)> acts[] = {
        [&](ModelSkeletal &hero) { EXPECT_TRUE(hero.AddMeshFile(path.c_str())); },
        [](ModelSkeletal &hero) { hero.SetBoneMatrix(kFinger, math3d::kIdentity); },
        [](ModelSkeletal &hero) { hero.UpdateBone(); },
    };
    for (const auto &act : acts) {
        for (const int framesBefore : {0, 2}) {
            ModelSkeletal &hero = AddHero();
            hero.PlayAnimation(kReach);
            hero.SetPhysicsEnable(true);
            Run(60);
            hero.SetPhysicsEnable(false);
            Run(framesBefore);
            const Vector3 root = PositionOf(hero, kRoot), hand = PositionOf(hero, kHand);
            act(hero);
            Run(2);
            EXPECT_THAT(PositionOf(hero, kRoot), IsNear(root)) << &act - acts << ' ' << framesBefore;
            EXPECT_THAT(PositionOf(hero, kHand), IsNear(hand)) << &act - acts << ' ' << framesBefore;
            if (&act != acts) continue;
            EXPECT_NEAR((PositionOf(hero, 3) - hand).Length(), 2, 0.01) << "the ring is on his hand";
        }
    }
}

TEST_P(Ragdolls, RestsUntilItsGroundDisappears) {
    AddBalls();
    AddArm();
    collision::IColObject &ground = AddGround(-20);
    ModelSkeletal &hero = AddLooseHero();
    Run(80);
    EXPECT_LT(Measure(hero, kHand).y, -5);
    Run(160);
    EXPECT_NEAR(PositionOf(hero, kHand).y, -19, 0.1f);
    EXPECT_EQ(Measure(hero, kHand), Vector3{});

    // The ragdoll must also fall after it is moved up, and when the ground is gone.
    hero.SetPhysicsEnable(false);
    hero.GetSpaceNode()->SetPosition(hero.GetSpaceNode()->GetPosition() + Vector3{0, 9, 0});
    hero.SetPhysicsEnable(true);
    EXPECT_LT(Measure(hero, kHand).y, 0);
    Run(200);
    EXPECT_EQ(Measure(hero, kHand), Vector3{});
    ground.SetPosition({0, -90, 0});
    Run(60);
    EXPECT_LT(Measure(hero, kHand).y, -5);
}

TEST_P(Ragdolls, ContinuesToFallAfterAVeryLongFrame) {
    AddBalls();
    physics->SetGravity({0, -100, 0});
    ModelSkeletal &hero = AddLooseHero();
    Run(2);
    std::this_thread::sleep_for(std::chrono::milliseconds(1020));
    Update(1020);
    Run(60);
    EXPECT_LT(PositionOf(hero, kHand).y, Cell(1).y - 40);
}

TEST_P(Ragdolls, PlaySoundsWhenReleasedAndOnHardImpacts) {
    AddBalls({{"Sound", "thud"}, {"Damping", Floats{0, 0}}}, {{"Sound", "slap"}, {"Static", true}});
    file.physics.attributes = {{"ActiveSound", "crack"}};
    file.sections.push_back(
        PhysicsElement{{{"ActiveSound", "snap"}}}.AddBody("", "", {}, {{"Sound", "boom"}}).ToNode());
    file.sections.back().name = "PhysicsSound";
    AddGround(-4);
    ModelSkeletal &hero = AddHero();
    hero.SetFlag(IModel::kEnablePhysics);
    scene->TriggerOpenModels({{90, 90, 90}, {80, 80, 80}});
    EXPECT_FALSE(hero.IsPhysicsEnable());
    for (int again = 0; again < 2; ++again) scene->TriggerOpenModels({{9, 9, 9}, {-9, -9, -9}});
    ASSERT_TRUE(hero.IsPhysicsEnable());
    ASSERT_EQ(audio.events.size(), 1u);
    EXPECT_TRUE(audio.events[0].name == "snap" && audio.events[0].position == Cell(1));

    IRagdoll::Of(hero)->ApplyImpulse({300, -2300, 0});
    Run(10);
    ASSERT_GT(audio.events.size(), 1u);
    EXPECT_EQ(audio.events.back().name, "boom");

    // The ragdoll is removed after seven seconds.
    scene->GetOpenModels().CloseDue(scene->GetClock() + 1000);
    EXPECT_TRUE(hero.IsPhysicsEnable());
    scene->GetOpenModels().CloseDue(scene->GetClock() + 7001);
    EXPECT_TRUE(!hero.IsPhysicsEnable() && PositionOf(hero, kRoot).x > 1e30f);
    hero.SetPhysicsEnable(true);
    EXPECT_THAT(PositionOf(hero, kRoot), IsNear(Cell(1)));
}

TEST_P(Ragdolls, ImpactSoundsDoNotDependOnShapeOrFrameRate) {
    for (const float side : {-500, 500}) { // two floors meet below them
        collision::IColMesh &mesh = *system.CreateColMesh();
        const common::Held<collision::IColObject> floor(mesh.GetColObject());
        const Vector3 corners[] = {{-500, 0, 0}, {500, 0, 0}, {0, 0, side}};
        const uint16_t indices[] = {0, 1, 2};
        mesh.AddTriangles({corners, indices, {}});
        mesh.Finalize();
        physics->AddColObject(floor.get());
    }
    physics->SetGravity({0, -98, 0});
    file.physics.AddBody("root", "Sphere", {1, 1, 1}, {{"Sound", "ball"}, {"Damping", Floats{0, 0}}})
        .AddBody("hand", "Box", {1, 1, 1}, {{"Sound", "box"}, {"Damping", Floats{0, 0}}});
    const auto count = [&](const char *name) { return std::ranges::count(audio.events, name, &FakeAudioEvent::name); };
    ptrdiff_t wanted = 0;
    for (const int rate : {60, 30, 144}) {
        SCOPED_TRACE(rate);
        audio.events.clear();
        for (int i = 0; i < 10; ++i) {
            ModelSkeletal &hero = AddHero();
            hero.GetSpaceNode()->SetPosition({0, 50 + 0.2f * float(i), 0});
            hero.SetPhysicsEnable(true);
            for (int frame = 0; frame < 2 * rate; ++frame) Update(1000.f / float(rate));
            SafeReleaseWithChildren(hero);
        }
        if (rate == 60) wanted = count("ball");
        EXPECT_GT(wanted, 0);
        EXPECT_EQ(count("ball"), wanted);
        EXPECT_EQ(count("box"), wanted);
    }
}

TEST_P(Ragdolls, ACharacterThatGetsUpIsNotRemoved) {
    AddBalls();
    ModelSkeletal &hero = AddHero();
    hero.SetFlag(IModel::kEnablePhysics);
    scene->TriggerOpenModels({{9, 9, 9}, {-9, -9, -9}});
    ASSERT_TRUE(hero.IsPhysicsEnable());
    hero.SetPhysicsEnable(false);
    scene->GetOpenModels().CloseDue(scene->GetClock() + 7001);
    EXPECT_THAT(PositionOf(hero, kRoot), IsNear(Cell(1)));
}

TEST_P(Ragdolls, ExplodingEffectsReleaseAndThrowThem) {
    AddBalls();
    std::vector<float> speeds;
    for (const auto &[type, radius] : {std::pair{0, 1.f}, {0, 50.f}, {2, 50.f}, {-1, 50.f}}) {
        ModelSkeletal &hero = AddHero();
        hero.SetFlag(IModel::kEnablePhysics);
        const SfxElement blast =
            SfxRecord("PhyExplodeSfx", "", {{"StrengthType", type}, {"AffectRadius", radius}, {"FxLifeSpan", 9.f}});
        const SfxGroup &effect = Play({{}, {blast}}, Cell(1) - Vector3{0, 0, 5});
        EXPECT_EQ(effect.GetLifeSpan(), 0.5f);
        Run(2);
        EXPECT_EQ(hero.IsPhysicsEnable(), radius > 1);
        speeds.push_back(Measure(hero, kRoot).z);
        SafeReleaseWithChildren(hero);
    }
    EXPECT_EQ(speeds[0], 0);
    EXPECT_GT(speeds[1], 1);
    EXPECT_NEAR(speeds[2] / speeds[1], 4.6f, 0.05f);
    EXPECT_NEAR(speeds[3] / speeds[1], 5, 0.05f);
}

TEST_P(Ragdolls, ReadSoundsFromTheMusicFile) {
    AddBalls({}, {});
    file.physics.attributes = {{"ActiveSound", "crack"}};
    rig.folder.Write("model0_music.ags", R"(<Music><PhysicsSound ActiveSound="snap"/></Music>)");
    AddHero().SetFlag(IModel::kEnablePhysics);
    scene->TriggerOpenModels({{9, 9, 9}, {-9, -9, -9}});
    ASSERT_EQ(audio.events.size(), 1u);
    EXPECT_EQ(audio.events[0].name, "snap");
}

TEST_P(Ragdolls, HangsFromTheModelThatItFollows) {
    AddSocket(false);
    AddBalls({}, {});
    AddArm();
    ModelSkeletal &hero = AddLooseHero();
    Model &hook = Add(ModelFile::Of(Shape::Square()), {0, 10, 0});
    const common::Held<collision::IColObject> bound(system.CreateSphere(0.1f));
    hero.BindColObj(*bound, "root");
    bound->SetMask(0);
    EXPECT_TRUE(AttachByBone({&hero, &hook, 0, -1}));
    Run(100);
    EXPECT_THAT(PositionOf(hero, kHand), IsNear({0, 10, 0}, 0.2f));
    EXPECT_THAT(bound->GetPosition(), IsNear(PositionOf(hero, kRoot)));
    SafeReleaseWithChildren(hook);
    Run(120); // the hand may swing up first
    EXPECT_LT(PositionOf(hero, kHand).y, 0);
}

TEST_P(Ragdolls, MoveAlongWhenTheModelThatTheyFollowIsTeleported) {
    AddSocket(false);
    AddBalls({}, {});
    AddArm();
    ModelSkeletal &hero = AddLooseHero();
    Model &hook = Add(ModelFile::Of(Shape::Square()), {500, 10, 0});
    EXPECT_TRUE(AttachByBone({&hero, &hook, 0, -1}));
    const auto expectWhole = [&](const Vector3 &place) {
        hook.GetSpaceNode()->SetPosition(place);
        for (int frame = 0; frame < 60; ++frame) {
            Run(1);
            if (frame < 2) continue; // until the bones show it
            ASSERT_THAT(PositionOf(hero, kHand), IsNear(place, 1)) << frame;
            ASSERT_NEAR((PositionOf(hero, kRoot) - PositionOf(hero, kHand)).Length(), 4, 0.3f) << frame;
        }
    };
    for (const Vector3 &place : {Vector3{500, 10, 0}, {-600, 10, 0}, {-500, 30, 7}, {-495, 30, 7}}) expectWhole(place);
    // There and back, as for a script that only measures something elsewhere.
    hook.GetSpaceNode()->SetPosition({600, 0, 0});
    Run(1);
    expectWhole({-495, 30, 7});
    // Where the unit is a centimeter, this is a normal movement, after which the ragdoll swings.
    physics->SetGravity({0, -1000, 0});
    hook.GetSpaceNode()->SetPosition({-485, 30, 7});
    Run(2);
    EXPECT_LT(PositionOf(hero, kRoot).x, -490);
}

// For example, a character falls out of the level and starts again.
TEST_P(Ragdolls, LoseTheirSpeedWhenTheModelThatTheyFollowIsTeleported) {
    AddSocket(false);
    AddBalls({}, {});
    AddArm();
    ModelSkeletal &hero = AddLooseHero();
    Model &hook = Add(ModelFile::Of(Shape::Square()), {});
    EXPECT_TRUE(AttachByBone({&hero, &hook, 0, -1}));
    for (int frame = 0; frame < 120; ++frame) {
        hook.GetSpaceNode()->SetPosition({0, -0.75f * float(frame), 0});
        Run(1);
    }
    EXPECT_LT(Measure(hero, kRoot).y, -20);
    hook.GetSpaceNode()->SetPosition({0, 200, 0});
    Run(2); // until the bones show it
    for (int i = 0; i < 30; ++i) ASSERT_LT(Measure(hero, kRoot).Length(), 15) << i;
}

// Most ragdolls have no bodies for single fingers.
TEST_P(Ragdolls, HangsFromASocketWhoseBoneHasNoBody) {
    AddBalls({}, {});
    AddArm();
    AddSocket(false);
    file.sections.back().children[0].attributes["BoneName"] = "finger";
    ModelSkeletal &hero = AddLooseHero();
    Model &hook = Add(ModelFile::Of(Shape::Square()), {0, 10, 0});
    EXPECT_TRUE(AttachByBone({&hero, &hook, 0, -1}));
    Run(100);
    EXPECT_THAT(PositionOf(hero, kFinger), IsNear({0, 10, 0}, 0.2f));
}

// The rope has no socket. Its first bone has no body.
TEST_P(Ragdolls, HangsFromItsOriginWithoutASocket) {
    file.physics.AddBody("hand", "Sphere", {0.5f, 0, 0});
    ModelSkeletal &rope = AddLooseHero();
    Model &hook = Add(ModelFile::Of(Shape::Square()), {0, 10, 0});
    EXPECT_TRUE(AttachByBone({&rope, &hook, -1, -1}));
    Run(200);
    EXPECT_NEAR((PositionOf(rope, kHand) - Vector3{0, 10, 0}).Length(), file.mesh.bones[kHand].bind.GetRow(3).Length(),
                0.1f);
}

TEST_P(Ragdolls, FixedBodiesMoveOutOfTheLevel) {
    physics->SetGravity({});
    AddBalls();
    AddArm();
    // The ground overlaps the hand's bounds, which are enlarged by a fifth, by 0.15. It does not touch the hand
    // itself.
    AddGround(Cell(1).y - 1.05f);
    ModelSkeletal &hero = AddLooseHero();
    IRagdoll &ragdoll = *IRagdoll::Of(hero);
    EXPECT_EQ(ragdoll.AddBoneConstraint(kFinger, {}), -1);
    EXPECT_EQ(ragdoll.AddBoneConstraint(kHand, {}), 0);
    Run(1);
    EXPECT_THAT(PositionOf(hero, kHand).y - Cell(1).y, testing::AllOf(testing::Gt(0.05f), testing::Le(0.16f)));
    EXPECT_FALSE(ragdoll.RemoveBoneConstraint(0));
    EXPECT_FALSE(ragdoll.SetBoneConstraintTarget(0, {}));
}

TEST_P(Ragdolls, CarriedBodiesDoNotChangeTheFall) {
    AddBalls();
    AddArm();
    AddGround(-4);
    using collision::IColObject;
    const std::pair<const char *, std::function<void(ModelSkeletal &, IColObject &)>> cases[] = {
        {"nothing", [](auto &, auto &) {}},
        {"a box for hits", [](ModelSkeletal &hero, IColObject &box) { hero.BindColObj(box, "hand"); }},
        {"a shell", [](ModelSkeletal &hero, IColObject &box) { hero.BindColObj(box, ""); }},
        {"a friend on his back",
         [&](ModelSkeletal &hero, IColObject &box) {
             ModelSkeletal &rider = AddHero();
             scene->RemoveObject(&rider);
             hero.GetSpaceNode()->AddChild(&rider, false);
             rider.BindColObj(box, "hand");
         }},
        {"one who follows him",
         [&](ModelSkeletal &hero, IColObject &box) {
             ModelSkeletal &follower = AddHero();
             AttachByBone({&follower, &hero, -1, -1});
             follower.BindColObj(box, "root");
         }},
    };
    std::optional<Vector3> expected;
    for (const auto &[what, carry] : cases) {
        ModelSkeletal &hero = AddHero();
        const common::Held<IColObject> box(system.CreateSphere(1));
        box->SetFlags(collision::ColFlag::kKinematic);
        carry(hero, *box);
        Run(3);
        hero.SetPhysicsEnable(true);
        Run(120);
        const Vector3 displacement = IRagdoll::Of(hero)->GetCenterOfMass() - hero.GetSpaceNode()->GetWorldPosition();
        if (!expected) expected = displacement;
        EXPECT_THAT(displacement, IsNear(*expected, 0.05f)) << what;
        SafeReleaseWithChildren(hero);
    }
}

TEST_P(Ragdolls, ModelsAndScenesMayBeDeletedAtAnyTime) {
    AddBalls();
    AddArm();
    ModelSkeletal &doomed = AddLooseHero(), &moving = AddLooseHero();
    for (ModelSkeletal *hero : {&doomed, &moving}) {
        IRagdoll::Of(*hero)->StartRecord(10);
        StartStep(*physics);
        IRagdoll::Of(*hero)->Explode({}, 50, 1);
    }
    SafeReleaseWithChildren(doomed);
    Scene *other = NewScene();
    collision::ISceneCol *otherPhysics = other->GetColScene(true);
    scene->RemoveObject(&moving);
    other->AddObject(&moving);
    Run(2);
    EXPECT_TRUE(physics->GetRigidBodyCount() == 0 && otherPhysics->GetRigidBodyCount() == 2);

    other->RemoveObject(&moving);
    IRagdoll::Of(moving)->Explode({}, 50, 1);
    StartStep(*otherPhysics);
    other->Release();
    IRagdoll::Of(moving)->SetGravityScale(2);
    scene->AddObject(&moving);
    EXPECT_EQ(physics->GetRigidBodyCount(), 2);
    StartStep(*physics);
}

} // namespace
} // namespace kivo::tests
