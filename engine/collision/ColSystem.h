#pragma once

#include "engine/collision/IColSystem.h"
#include "engine/collision/PhysicsThread.h"

#include <atomic>
#include <memory>
#include <vector>

class btCollisionConfiguration;

namespace kivo::collision {

class SceneCol;

// Knows all collision scenes, and steps them on the physics thread if there is one. Lives until the process ends.
class ColSystem final : public IColSystem {
public:
    // Atomic because the loader thread reads them, too.
    struct Defaults {
        std::atomic<uint16_t> group = 0, mask = 0;
        std::atomic<uint32_t> triangleColor = 0, removalColor = 0;
        std::atomic<float> margin = 1;
    };

    // --- Called by Module.cpp

    bool StartPhysicsThread() { return thread_.Start(); }
    // Stops the physics thread, and destroys the debug drawers, which use the graphics device.
    void Prerelease();
    // Logs leaked objects, and releases the remaining scenes.
    void Release();

    // --- Called by scenes and objects

    const Defaults &GetDefaults() const { return defaults_; }
    btCollisionConfiguration &GetConfiguration();
    bool RemoveSceneCol(SceneCol &scene);
    // Waits until the physics thread has finished its step. The main thread must call this before it touches anything
    // that a step uses. The results are only applied to the world by WaitSimulation. Hot path.
    void WaitForStep() { thread_.Wait(); }

    // --- IColSystem

    bool IsPhysicsThreadEnabled() const override { return thread_.IsRunning(); }
    void StartSimulation(float seconds) override;
    void WaitSimulation() override;
    ISceneCol *CreateSceneCol() override;
    IColObject *CreateSphere(float radius) override;
    IColObject *CreateBox(const math3d::Vector3 &half) override;
    IColObject *CreateCapsule(float radius, float height) override;
    IColObject *CreateCylinder(float halfHeight, float radius) override;
    IColMesh *CreateColMesh() override;
    IColObject *CreateSurface(std::shared_ptr<const IColSurface> surface) override;
    void SetDefaultGroupAndFilter(uint16_t group, uint16_t mask, uint32_t triangleColor) override;
    void SetDefaultMargin(float margin) override;
    void SetRemoveTriangleColor(uint32_t color) override { defaults_.removalColor = color; }
    IRagdollConstructInfo *CreateRagdollConstructInfo(const utils::XmlDoc &element) override;
    IRagdoll *CreateRagdoll(world::IModel *model, const IRagdollConstructInfo *info) override;
    IRagdoll *CreateRagdoll(world::IModel *model, const utils::XmlDoc &element) override;
    IVehicle *CreateVehicle(world::IModel *model, const utils::XmlDoc &element) override;

private:
    friend ColSystem &GetColSystem();
    ColSystem();
    ~ColSystem();

    void SimulateScenes();

    Defaults defaults_;
    std::unique_ptr<btCollisionConfiguration> configuration_;
    std::vector<SceneCol *> scenes_;
    PhysicsThread thread_;
};

ColSystem &GetColSystem();

} // namespace kivo::collision
