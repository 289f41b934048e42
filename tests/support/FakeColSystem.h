#pragma once

#include "engine/collision/IColSystem.h"

namespace kivo::tests {

// A collision system that creates nothing. Tests override the functions that they observe.
struct FakeColSystem : collision::IColSystem {
    bool IsPhysicsThreadEnabled() const override { return false; }
    void StartSimulation(float) override {}
    void WaitSimulation() override {}
    collision::ISceneCol *CreateSceneCol() override { return nullptr; }
    collision::IColObject *CreateSphere(float) override { return nullptr; }
    collision::IColObject *CreateBox(const math3d::Vector3 &) override { return nullptr; }
    collision::IColObject *CreateCapsule(float, float) override { return nullptr; }
    collision::IColObject *CreateCylinder(float, float) override { return nullptr; }
    collision::IColMesh *CreateColMesh() override { return nullptr; }
    collision::IColObject *CreateSurface(std::shared_ptr<const collision::IColSurface>) override { return nullptr; }
    void SetDefaultGroupAndFilter(uint16_t, uint16_t, uint32_t) override {}
    void SetDefaultMargin(float) override {}
    void SetRemoveTriangleColor(uint32_t) override {}
    collision::IRagdollConstructInfo *CreateRagdollConstructInfo(const utils::XmlDoc &) override { return nullptr; }
    collision::IRagdoll *CreateRagdoll(world::IModel *, const collision::IRagdollConstructInfo *) override {
        return nullptr;
    }
    collision::IRagdoll *CreateRagdoll(world::IModel *, const utils::XmlDoc &) override { return nullptr; }
    collision::IVehicle *CreateVehicle(world::IModel *, const utils::XmlDoc &) override { return nullptr; }
};

} // namespace kivo::tests
