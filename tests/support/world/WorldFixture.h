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

// A scene in a world whose game has a real queue of events, whose clock stands until the test moves it, and whose
// renderer has no device. When the test ends, the world shuts down and no node may be left.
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
    // The active one, at the origin and looking along z, 90 degrees wide and high.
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
    world::Scene *scene = NewScene(); // a test that releases it sets this to null
};

} // namespace kivo::tests
