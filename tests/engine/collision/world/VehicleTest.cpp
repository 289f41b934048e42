#include "engine/collision/IColMesh.h"
#include "engine/collision/IVehicle.h"
#include "engine/collision/scene/SceneCol.h"
#include "engine/collision/vehicle/RaycastVehicle.h"
#include "tests/engine/collision/world/PhysicsStage.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::tests {
namespace {

using namespace world;
using collision::IColObject;
using collision::IVehicle;
using testing::HasSubstr;

// A car with four wheels, on a mesh at height 0.
class Vehicles : public PhysicsStage {
protected:
    static constexpr IVehicle::Wheel kWheel = {0.5f, 0.6f};

    Vehicles() {
        system.SetDefaultMargin(0.04f);
        const Vector3 corners[] = {{-900, 0, -900}, {0, 0, 900}, {900, 0, -900}};
        const uint16_t indices[] = {0, 1, 2};
        const uint32_t colors[] = {4, 4, 4};
        const common::Held<collision::IColMesh> ground(system.CreateColMesh());
        ground->AddTriangles({corners, indices, colors});
        ground->Finalize();
        physics->AddColObject(ground->GetColObject());

        ModelFile body = ModelFile::Of(Shape::Square());
        const std::string wheelPath = Save("wheel", body);
        body.physics.AddChassis("Box", {1, 0.3f, 2});
        car = &Add(body, {0, 1.2f, 0});
        car->SetPhysicsEnable(true);
        vehicle = car->GetPhysicsListener()->AsVehicle();
        vehicle->SetCoordinate({0, 5, 0});
        for (const Vector3 &point : {Vector3{-1, 0, 1.5f}, {1, 0, 1.5f}, {-1, 0, -1.5f}, {1, 0, -1.5f}}) {
            wheels.push_back(&Add(wheelPath));
            EXPECT_TRUE(vehicle->AddWheel(wheels.back(), point, kWheel));
        }
    }

    IColObject &AddRaft(const Vector3 &position) {
        const common::Held<IColObject> raft(system.CreateBox({9, 1, 9}));
        raft->SetPosition(position);
        raft->SetFlags(collision::ColFlag::kKinematic);
        physics->AddColObject(raft.get());
        return *raft;
    }
    static Vector3 PositionOf(const Model *model) { return model->GetSpaceNode()->GetWorldPosition(); }
    void SetAll(void (IVehicle::*set)(float, int), float value, int count = 4) {
        for (int wheel = 0; wheel < count; ++wheel) (vehicle->*set)(value, wheel);
    }

    Model *car;
    IVehicle *vehicle;
    std::vector<Model *> wheels;
};
INSTANTIATE_TEST_SUITE_P(Thread, Vehicles, testing::Bool());

TEST_P(Vehicles, HasSuspensionDrivesBrakesAndSteers) {
    physics->HitByRay({0, 9, 0}, {0, -9, 0}, {.color = 4}); // the wheels must not inherit this
    Run(180);
    // Each of the four springs has a stiffness of 20, and is compressed by 10 / 80.
    EXPECT_THAT(PositionOf(car), IsNear({0, 1.1f - 0.125f + 1, 0}, 0.02f));
    EXPECT_THAT(PositionOf(wheels[1]), IsNear({1, 0.5f, -1.5f}, 0.02f));
    EXPECT_NEAR(physics->HitByRay({0, 9, 0}, {0, -9, 0}, {})->GetPoint().y, 0, 1e-3);

    SetAll(&IVehicle::ApplyEngineForce, 1000); // 5 units a second squared
    const size_t before = heapCalls;
    Run(60);
    EXPECT_EQ(heapCalls, before);
    EXPECT_NEAR(vehicle->GetCurrentSpeedKmHour(), 5 * 3.6, 0.5);
    EXPECT_NEAR(PositionOf(car).z, -2.5, 0.1);
    EXPECT_NEAR(PositionOf(wheels[1]).z, PositionOf(car).z - 1.5, 0.05);

    SetAll(&IVehicle::ApplyEngineForce, 0);
    Run(60);
    EXPECT_NEAR(vehicle->GetCurrentSpeedKmHour(), 5 * 3.6, 0.5); // it rolls freely
    SetAll(&IVehicle::SetSteeringValue, 30, 2);
    EXPECT_FLOAT_EQ(vehicle->GetSteeringValue(0), 0.5235988f);
    Run(45);
    EXPECT_GT(PositionOf(car).x, 1);
    EXPECT_GT(vehicle->GetForwardVector().x, 0.4f);
    SetAll(&IVehicle::SetBrake, 50);
    Run(120);
    EXPECT_NEAR(vehicle->GetCurrentSpeedKmHour(), 0, 0.2);
}

TEST_P(Vehicles, LoadLimitsTheForwardImpulse) {
    Run(180);
    SetAll(&IVehicle::ApplyEngineForce, 1e9f);
    Run(2); // the speed is taken before a substep's impulses
    EXPECT_NEAR(vehicle->GetCurrentSpeedKmHour() / 3.6, 21 * 10 / 60., 0.1);
}

TEST_P(Vehicles, ContinuesWhenReenabledAndStopsWhenTeleported) {
    SetAll(&IVehicle::ApplyEngineForce, 2000);
    Run(120);
    SetAll(&IVehicle::ApplyEngineForce, 0);
    Vector3 before = PositionOf(car);
    Run(6);
    const Vector3 displacement = PositionOf(car) - before;
    EXPECT_LT(displacement.z, -1.5f);
    for (const Vector3 &offset : {Vector3{}, {}, {}, {-70, 0, 0}}) {
        before = PositionOf(car) + offset;
        car->SetPhysicsEnable(false);
        scene->TranslateAll(offset); // also moves the car
        car->SetPhysicsEnable(true);
        EXPECT_THAT(PositionOf(car), IsNear(before));
        Run(6);
        EXPECT_THAT(PositionOf(car) - before, IsNear(displacement, 0.02f));
    }

    car->SetPhysicsEnable(false);
    car->GetSpaceNode()->SetWorldPosition({0, 1, 5});
    car->SetPhysicsEnable(true);
    Run(1);
    EXPECT_THAT(PositionOf(car), IsNear({0, 1 + 1, 5}, 0.01f));
    Run(60);
    EXPECT_THAT(PositionOf(car), IsNear({0, 0.975f + 1, 5}, 0.02f));
}

TEST_P(Vehicles, StaysOnMovingGround) {
    IColObject &raft = AddRaft({0, 4, 0});
    car->SetPhysicsEnable(false);
    car->GetSpaceNode()->SetPosition({0, 6.2f, 0});
    car->SetPhysicsEnable(true);
    SetAll(&IVehicle::SetBrake, 500);
    Run(120);
    Vector3 position = {0, 4, 0};
    for (const Vector3 &displacement : {Vector3{0.01f, 0, 0}, {0, 0.01f, 0}, {0, 0, 0.01f}, {0, -0.01f, 0}}) {
        const auto go = [&](int frames) {
            while (frames-- > 0) raft.SetPosition(position += displacement), Run(1);
            return PositionOf(car) - position;
        };
        const Vector3 onBoard = go(90);
        EXPECT_NEAR(onBoard.y, 2.975f, 0.02f);
        const math3d::Matrix3 wheel = wheels[0]->GetSpaceNode()->GetWorldRotation();
        EXPECT_THAT(go(60), IsNear(onBoard, 0.02f));
        EXPECT_THAT(wheels[0]->GetSpaceNode()->GetWorldRotation().GetRow(2), IsNear(wheel.GetRow(2), 0.02f));
    }
}

TEST_P(Vehicles, DrivesSmoothlyInSlowMotion) {
    Run(120);
    SetAll(&IVehicle::ApplyEngineForce, 1000);
    Run(60);
    SetAll(&IVehicle::ApplyEngineForce, 0);
    Run(60);
    for (int i = 0; i < 12; ++i) {
        const float before = PositionOf(car).z;
        const Vector3 spoke = wheels[0]->GetSpaceNode()->GetWorldRotation().GetRow(2);
        Update(kFrame / 4);
        EXPECT_NEAR(PositionOf(car).z - before, -5.f / 240, 0.002f);
        const float turned = std::acos(spoke.Dot(wheels[0]->GetSpaceNode()->GetWorldRotation().GetRow(2)));
        EXPECT_NEAR(turned, 5.f / 240 / kWheel.radius, 0.005f);
    }
}

TEST_P(Vehicles, WheelAnglesStaySmall) {
    btSphereShape ball(1);
    btRigidBody chassis(1, nullptr, &ball);
    collision::RaycastVehicle bare(chassis, static_cast<collision::SceneCol &>(*physics).GetDynamicsWorld());
    btWheelInfo &wheel = bare.addWheel({0, 99, 0}, {0, -1, 0}, {-1, 0, 0}, 1, 1, {}, false);
    wheel.m_rotation = 3e6f;
    bare.updateVehicle(1);
    EXPECT_LT(wheel.m_rotation, SIMD_2_PI);
}

TEST_P(Vehicles, PausesWhileAnotherSceneIsActive) {
    SetAll(&IVehicle::ApplyEngineForce, 1000);
    Run(60);
    Scene &garage = *NewScene();
    garage.CreateCamera(true);
    world.SetActiveScene(&garage);
    Run(1); // the physics thread may have been in the middle of a step
    const Vector3 before = PositionOf(car);
    Run(60);
    EXPECT_EQ(PositionOf(car), before);
    for (int i = 0; i < 30; ++i) scene->Update(kFrame), Run(1);
    EXPECT_LT(PositionOf(car).z, before.z - 1);
    garage.Release();
}

TEST_P(Vehicles, CarriedObjectsDoNotPushIt) {
    ModelSkeletal &driver = AddHero();
    const common::Held<IColObject> box(system.CreateBox({2, 1, 2}));
    box->SetFlags(collision::ColFlag::kKinematic);
    scene->RemoveObject(&driver);
    car->GetSpaceNode()->AddChild(&driver, false);
    driver.BindColObj(*box, "root");
    Run(180);
    EXPECT_THAT(PositionOf(car), IsNear({0, 1.975f, 0}, 0.02f));
}

TEST_P(Vehicles, LogsInvalidWheelsAndAxes) {
    vehicle->ApplyEngineForce(1, 4);
    vehicle->SetBrake(1, -1);
    vehicle->SetSteeringValue(1, 4);
    EXPECT_EQ(vehicle->GetSteeringValue(4), 0);
    vehicle->SetCoordinate({1, 1, 0});
    const std::string errors = TakeWarnings();
    for (const char *operation : {"ApplyEngineForce", "SetBrake", "SetSteeringValue", "GetSteeringValue"})
        EXPECT_THAT(errors, HasSubstr(operation + std::string("() error! invalid idx!")));
    EXPECT_THAT(errors, HasSubstr("SetCoordinate() error! invalid up axis vector!"));
    EXPECT_FALSE(vehicle->AddWheel(nullptr, {}, {0, 1}) || vehicle->AddWheelAtBone(nullptr, "hand", kWheel));

    file.physics.AddChassis("Sphere", {1, 0, 0});
    ModelSkeletal &hero = AddHero();
    hero.SetPhysicsEnable(true);
    EXPECT_FALSE(collision::IRagdoll::Of(hero));
    EXPECT_TRUE(hero.GetPhysicsListener()->AsVehicle()->AddWheelAtBone(wheels[0], "hand", kWheel));
    Run(1);
    EXPECT_NEAR(PositionOf(wheels[0]).x, Cell(1).x + 4, 0.01);
}

TEST_P(Vehicles, WheelsCarAndScenesMayBeDeletedInAnyOrder) {
    StartStep(*physics);
    SafeReleaseWithChildren(*wheels[0]);
    wheels[1]->GetSpaceNode()->RemoveFromParent();
    car->GetSpaceNode()->AddChild(wheels[1], true);
    Run(60);
    EXPECT_THAT(PositionOf(wheels[1]), IsNear({1, 0.5f, -1.5f}, 0.05f));

    Scene *other = NewScene();
    other->GetColScene(true);
    scene->RemoveObject(car);
    other->AddObject(car);
    EXPECT_TRUE(physics->GetRigidBodyCount() == 1 && other->GetColScene(false)->GetRigidBodyCount() == 1);
    EXPECT_EQ(vehicle->GetNumWheels(), 0);
    vehicle->AddWheel(wheels[2], {}, kWheel);
    const std::weak_ptr<IVehicle> link = vehicle->GetWeakLink();
    StartStep(*other->GetColScene(false));
    other->Release();
    EXPECT_TRUE(link.expired());
    Run(1);
}

} // namespace
} // namespace kivo::tests
