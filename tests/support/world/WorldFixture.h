#pragma once

#include "engine/game/loop/EventQueue.h"
#include "engine/utils/Utils.h"
#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNode.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/world/Probe.h"

#include <gmock/gmock.h>

namespace kivo::tests {

// A scene in a world with three fakes: a game with a real event queue, a clock that only advances when the test sets
// it, and a renderer without a device. At the end of a test the world shuts down, and no scene node may be left.
class WorldTest : public testing::Test {
protected:
    struct Game : FakeGame {
        uint32_t RegisterEvent(common::IEvent *event) override { return events.Register(event); }
        void RemoveEvent(common::IEvent *event) override { events.Remove(event); }
        game::EventQueue events;
    };
    struct Clock : utils::Utils {
        double GetTimeMs() const override { return now; }
        double now = 0;
    };
    struct Renderer : FakeRenderer {
        void AddRenderStep(render::StepType, render::TargetId, render::ISceneContext *,
                           const render::IRenderCommand *) override {
            ++steps;
        }
        int steps = 0;
    };

    WorldTest() {
        game::SetCurrent(&game);
        common::g_interfaces.utils = &clock;
        common::g_interfaces.renderer = &renderer;
    }
    ~WorldTest() override {
        if (scene) scene->Release();
        world.Shutdown();
        game.events.RemoveAll();
        EXPECT_EQ(world::SpaceNode::GetLiveCount(), 0);
        world::g_worldSettings = {};
        game::SetCurrent(nullptr);
        common::g_interfaces.utils = nullptr;
        common::g_interfaces.renderer = nullptr;
    }

    world::Scene *NewScene() { return world::Scene::Of(world.CreateScene({1000, 1000, 1000})); }
    // Creates the active camera. It is at the origin, looks along z, and has a field of view of 90 degrees.
    world::ICamera &AddCamera() {
        world::ICamera &camera = *scene->CreateCamera(true);
        camera.SetPerspect(90, 1, 1, 1000);
        return camera;
    }

    CapturedLog log;
    Journal journal;
    Game game;
    Clock clock;
    Renderer renderer;
    world::World &world = world::World::Instance();
    world::Scene *scene = NewScene(); // set this to null if the test releases the scene
};

} // namespace kivo::tests
