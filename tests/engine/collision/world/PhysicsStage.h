#pragma once

#include "engine/collision/ColSystem.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/IRagdoll.h"
#include "engine/collision/ISceneCol.h"
#include "tests/engine/world/model/CharacterFixture.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/FakeGame.h"
#include "tests/support/VectorMatchers.h"

namespace kivo::tests {

using math3d::Vector3;

// The character's stage with the collision system, without and with the physics thread. The character also has a finger
// on its hand.
class PhysicsStage : public Character, public testing::WithParamInterface<bool> {
protected:
    static constexpr float kFrame = 1000.f / 60;
    static constexpr uint8_t kRoot = 0, kHand = 1, kFinger = 2;

    PhysicsStage() {
        common::g_interfaces.collision = &system;
        common::g_interfaces.audio = &audio;
        game::SetCurrent(&game);
        system.SetDefaultMargin(1);
        if (GetParam()) system.StartPhysicsThread();
        file.mesh.bones.push_back(Bone::At("finger", kHand, {5, 0, 0}));
        physics = scene->GetColScene(true);
    }
    ~PhysicsStage() override {
        if (scene) std::exchange(scene, nullptr)->Release();
        system.Prerelease();
        system.Release();
        game::SetCurrent(nullptr);
        common::g_interfaces.audio = nullptr;
        common::g_interfaces.collision = nullptr;
    }

    void Update(float milliseconds) {
        SetFrameTime(milliseconds / 1000);
        world.Update(milliseconds);
        system.StartSimulation(milliseconds * 0.001f);
        system.WaitSimulation();
    }
    // With the physics thread, the step is running when this returns.
    void StartStep(collision::ISceneCol &stepped) {
        if (!GetParam()) return;
        stepped.Update(0.1f);
        system.StartSimulation(0.1f);
    }
    void Run(int frames) {
        while (frames-- > 0) Update(kFrame);
    }
    // Adds ground whose top is at this height.
    collision::IColObject &AddGround(float height) {
        const common::Held<collision::IColObject> ground(system.CreateBox({500, 10, 500}));
        ground->SetPosition({0, height - 10, 0});
        physics->AddColObject(ground.get());
        return *ground;
    }
    static Vector3 PositionOf(world::ModelSkeletal &model, uint8_t bone) {
        math3d::Matrix matrix;
        model.GetBoneMatrix(bone, matrix, world::BoundsSpace::World);
        return matrix.GetRow(3);
    }

    FakeGame game;
    FakeAudio audio;
    collision::ColSystem &system = collision::GetColSystem();
    collision::ISceneCol *physics;
};

} // namespace kivo::tests
