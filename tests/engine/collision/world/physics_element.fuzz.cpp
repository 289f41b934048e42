#include "engine/collision/ColSystem.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/IRagdoll.h"
#include "engine/collision/ISceneCol.h"
#include "engine/collision/IVehicle.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/model/IPhysicsBones.h"
#include "engine/world/scene/Scene.h"
#include "tests/support/Fuzz.h"
#include "tests/support/PhysicsElement.h"
#include "tests/support/world/FakeModel.h"

using namespace kivo;
using math3d::Matrix;

namespace {

// Bones "a", "b" and "c", one above the other.
struct ThreeBones final : tests::FakeModel, world::IPhysicsBones {
    IPhysicsBones *GetPhysicsBones() override { return this; }
    int GetBoneIndex(const char *name) const override { return *name >= 'a' && *name <= 'c' ? *name - 'a' : -1; }
    Matrix GetBoneMatrix(uint8_t bone, world::BoundsSpace) const override {
        Matrix matrix;
        matrix.MakeTranslation(0, 2.f * bone, 0);
        return matrix;
    }
    void AcquireBones(std::span<const uint8_t>) override {}
    void ReleaseBones() override {}
    void SetBones(std::span<const Pose>) override {}
    void ResetBones() override {}
};

} // namespace

std::vector<std::string> FuzzSeeds() {
    const std::vector<float> turn = {0, 1, 0, -1, 0, 0, 0, 0, 1}, three = {1, 2, 0.5f};
    tests::PhysicsElement ragdoll, car;
    ragdoll.AddBody("a", "Box", {1, 1, 1}, {{"Static", true}, {"Rotation", turn}})
        .AddBody("b", "Capsule", {0.5f, 1, 0},
                 {{"Mass", 2.f}, {"Scale", three}, {"Friction", 1.f}, {"Restitution", 1.f}})
        .AddBody("c", "Sphere", {1, 0, 0}, {{"Position", three}})
        .AddBody("", "Sphere", {1, 0, 0})
        .AddJoint("HingeConstraint", 0, {0, 1, 0}, 1, {0, -1, 0}, {{"Limit", three}, {"LocalRotationB", turn}})
        .AddJoint("ConeConstraint", 1, {0, 1, 0}, 2, {0, -1, 0}, {{"Limit", three}, {"LocalRotationA", turn}})
        .AddJoint("PointConstraint", 2, {}, 3, {});
    car.AddChassis("Box", {1, 0.5f, 2}).AddChassis("Capsule", {1, 1, 0}, {0, 1, 0}).chassis.attributes = {
        {"Mass", 50.f}};
    return {tests::EncodeTextXml(ragdoll.ToNode()), EncodeBinaryXml(ragdoll.ToNode()), EncodeBinaryXml(car.ToNode())};
}

void FuzzOne(std::span<const uint8_t> input) {
    utils::XmlDoc element;
    if (!element.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    collision::IColSystem &system = *(common::g_interfaces.collision = &collision::GetColSystem());
    static world::IScene &scene = *new world::Scene({});
    collision::ISceneCol &physics = *scene.GetColScene(true);
    if (physics.GetColObjectCount() == 0)
        physics.AddColObject(common::Held<collision::IColObject>(system.CreateBox({50, 0.5f, 50})).get());

    auto *model = new ThreeBones;
    scene.AddObject(model)->SetPosition({0, 1, 0});
    collision::IVehicle *vehicle = element.FindChild("ChasisBodys") ? system.CreateVehicle(model, element) : nullptr;
    collision::IRagdoll *ragdoll = vehicle ? nullptr : system.CreateRagdoll(model, element);
    if (vehicle) model->SetPhysicsListener(vehicle), vehicle->AddWheel(nullptr, {1, 0, 1}, {0.5f, 0.5f});
    if (ragdoll) model->SetPhysicsListener(ragdoll), ragdoll->Explode({1, 0, 0}, 5, 100);
    model->SetPhysicsEnable(true);
    physics.Explode({1, 0, 0}, 5, 100);
    for (int step = 0; step < 3; ++step) physics.Update(0.04f);
    world::SafeReleaseWithChildren(*model);
}
