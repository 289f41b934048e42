#include "engine/framework/Event.h"
#include "tests/engine/collision/CollisionFixture.h"

#include <BulletDynamics/Dynamics/btActionInterface.h>

namespace kivo::collision {
namespace {

// Runs without and with the physics thread.
class Steps : public CollisionTest, public testing::WithParamInterface<bool> {
protected:
    Steps() {
        if (GetParam()) system.StartPhysicsThread();
    }
    void Run(int frames, float seconds = 1.f / 60) {
        while (frames-- > 0) {
            GetParam() ? system.StartSimulation(seconds) : scene->Update(seconds);
            system.WaitSimulation();
        }
    }
};
INSTANTIATE_TEST_SUITE_P(Thread, Steps, testing::Bool());

TEST_P(Steps, BodiesFallStackAndComeToRest) {
    AddMesh(Floor(20));
    IColObject &lower = AddBox({0, 3, 0}, 1), &upper = AddBox({0.2f, 6, 0}, 1), &late = AddBox({5, 5, 0});
    late.SetMass(1);
    Run(30);
    EXPECT_NEAR(upper.GetPosition().y, 6 - 10 * 0.25 / 2, 0.1);
    Run(300);
    EXPECT_THAT(lower.GetPosition(), IsNear({0, 1, 0}, 0.1f));
    EXPECT_THAT(upper.GetPosition(), IsNear({0.2f, 3, 0}, 0.1f));
    EXPECT_FALSE(static_cast<ColObject &>(upper).isActive());
    EXPECT_NEAR(late.GetPosition().y, 1, 0.1) << "it got its mass in the scene";

    // An impulse wakes a resting box. It has no effect on the ground.
    scene->ApplyImpulse({0, 3.5f, 0}, {0.1f, 0.1f, 0.1f}, {0, 8, 3});
    scene->ApplyImpulse({}, {50, 0.1f, 50}, {});
    Run(30);
    EXPECT_THAT(upper.GetPosition(), IsNear({0.2f, 3 + 4 - 1.25f, 1.5f}, 0.15f));
}

TEST_P(Steps, BodiesMoveEvenlyWithAnyFrameLength) {
    scene->SetGravity({});
    IColObject &crate = AddBox({}, 1);
    scene->ApplyImpulse({}, {1, 1, 1}, {0, 0, 12});
    float place = 0;
    for (const float length : {1.f / 40, 1.f / 120, 1.f / 250}) {
        for (int frame = 0; frame < 20; ++frame) {
            Run(1, length);
            EXPECT_NEAR(crate.GetPosition().z, place += 12 * length, 1e-3) << length;
            EXPECT_NEAR(scene->HitByRay({0, 0, place + 9}, {0, 0, place}, {})->GetPoint().z, place + 1, 2e-3) << length;
        }
    }
    const std::pair<const char *, void (*)(IColObject &)> cases[] = {
        {"still", [](IColObject &body) { body.SetMass(0); }},
        {"pushing", [](IColObject &body) { body.SetFlags(ColFlag::kKinematic); }},
    };
    for (const auto &[what, stop] : cases) {
        crate.SetFlags(0);
        crate.SetMass(1);
        static_cast<ColObject &>(crate).setLinearVelocity({12, 0, 0});
        Run(3, 1.f / 40);
        stop(crate);
        place = crate.GetPosition().x;
        Run(3, 1.f / 40);
        EXPECT_EQ(crate.GetPosition().x, place) << what;
        EXPECT_TRUE(CastDown(place + 0.95f, crate.GetPosition().z).IsHit()) << what;
        EXPECT_FALSE(CastDown(place + 1.05f, crate.GetPosition().z).IsHit()) << what;
    }
}

TEST_P(Steps, AMovedSceneKeepsRestingAndFallingBodies) {
    const Vector3 offset = {100.5f, 8, -30};
    AddMesh(Floor(20));
    IColObject &crate = AddBox({0, 1.1f, 0}, 1);
    Run(300);
    IColObject &falling = AddBox({8, 9, 0}, 1);
    Run(20);
    const Vector3 rest = crate.GetPosition(), place = falling.GetPosition(), speed = VelocityOf(falling);
    ASSERT_FALSE(static_cast<ColObject &>(crate).isActive());

    scene->ApplyImpulse(place, {0.1f, 0.1f, 0.1f}, {0, 0, 3}); // applied in the next step
    scene->MoveWithScene(offset);
    EXPECT_THAT(falling.GetPosition(), IsNear(place + offset));
    EXPECT_EQ(VelocityOf(falling), speed);
    EXPECT_TRUE(CastDown(offset.x, offset.z).IsHit() && !CastDown(0, 0).IsHit());
    Run(1);
    EXPECT_NEAR(VelocityOf(falling).z, 3, 0.01f);
    Run(300);
    EXPECT_NEAR(falling.GetPosition().y, offset.y + 1, 0.1f);
    EXPECT_THAT(crate.GetPosition(), IsNear(rest + offset));
    EXPECT_FALSE(static_cast<ColObject &>(crate).isActive());
}

TEST_P(Steps, ChangesOfTheSurroundingsWakeABody) {
    struct Stage {
        ISceneCol &scene;
        IColObject &ground, &crate;
    };
    const struct {
        const char *what;
        void (*change)(Stage);
        Vector3 direction; // in which the crate has moved after a second
    } cases[] = {
        {"it is put elsewhere",
         [](Stage s) {
             s.crate.SetPosition({9, 9, 0});
         },
         {9, 3, 0}},
        {"the ground has gone", [](Stage s) { s.scene.RemoveColObject(&s.ground); }, {0, -1, 0}},
        {"all objects but it have gone",
         [](Stage s) {
             const Held<IColObject> held = common::Hold(&s.crate);
             s.scene.RemoveAllColObjects();
             s.scene.AddColObject(held.get());
         },
         {0, -1, 0}},
        {"the ground sinks",
         [](Stage s) {
             s.ground.SetPosition({0, -3, 0});
         },
         {0, -1, 0}},
        {"the ground tilts",
         [](Stage s) {
             s.ground.SetRotation({{{0.8f, -0.6f, 0}, {0.6f, 0.8f, 0}, {0, 0, 1}}});
         },
         {1, 0, 0}},
        {"the ground lets through", [](Stage s) { s.ground.SetFlags(ColFlag::kStatic | 4); }, {0, -1, 0}},
        {"gravity turns",
         [](Stage s) {
             s.scene.SetGravity({0, 10, 0});
         },
         {0, 1, 0}},
    };
    for (const auto &[what, change, direction] : cases) {
        scene->SetGravity({0, -10, 0});
        IColObject &ground = Add(system.CreateBox({4, 0.5f, 4}), {0, -0.5f, 0}), &crate = AddBox({0, 1.1f, 0}, 1);
        Run(200);
        const Vector3 before = crate.GetPosition();
        ASSERT_FALSE(static_cast<ColObject &>(crate).isActive()) << what;
        change({*scene, ground, crate});
        Run(60);
        EXPECT_GT((crate.GetPosition() - before).Dot(direction.Normalized()), 0.7f) << what;
        scene->RemoveAllColObjects();
    }
}

TEST_P(Steps, ARestingBodyYieldsToATeleportedOne) {
    AddMesh(Floor(20));
    IColObject &crate = AddBox({0, 1, 0}, 1), &other = AddBox({9, 1, 0}, 1);
    Run(200);
    ASSERT_FALSE(static_cast<ColObject &>(crate).isActive() || static_cast<ColObject &>(other).isActive());
    IColObject &hand = Add(system.CreateSphere(1), {-1.9f, 1, 0});
    for (int i = 0; i < 40; ++i) hand.SetPosition({-1.9f + 0.05f * float(i), 1, 0}), Run(1);
    EXPECT_GT(crate.GetPosition().x, 1.5f);
    EXPECT_FALSE(static_cast<ColObject &>(other).isActive()) << "it is far away";
    // Setting the same position again must not wake other bodies.
    for (int i = 0; i < 300; ++i) hand.SetPosition(hand.GetPosition()), Run(1);
    EXPECT_FALSE(static_cast<ColObject &>(crate).isActive());
}

TEST_P(Steps, ARestedKinematicBodyStillPushes) {
    AddMesh(Floor(20));
    IColObject &box = AddBox({3, 1, 0}, 1), &pusher = AddBox({0, 1.1f, 0});
    pusher.SetFlags(ColFlag::kKinematic);
    Run(300);
    EXPECT_FALSE(static_cast<ColObject &>(box).isActive());
    for (float x = 0; x < 3; x += 0.05f) {
        pusher.SetPosition({x, 1.1f, 0});
        Run(1);
    }
    EXPECT_GT(box.GetPosition().x, 4.9f);
}

TEST_P(Steps, ARaftCarriesItsLoadWithAnyFrameLength) {
    scene->SetGravity({0, -10, 0});
    IColObject &raft = Add(system.CreateBox({50, 1, 50}), {0, -1, 0}), &crate = AddBox({0, 1, 0}, 1);
    raft.SetFlags(ColFlag::kKinematic);
    for (const float length : {1.f / 30, 1.f / 50, 1.f / 60, 1.f / 144}) {
        const auto drive = [&](float seconds) {
            for (float time = 0; time < seconds; time += length)
                raft.SetPosition(raft.GetPosition() + Vector3{2 * length, 0, 0}), Run(1, length);
            return crate.GetPosition().x - raft.GetPosition().x;
        };
        const float onBoard = drive(2);
        EXPECT_NEAR(drive(1), onBoard, 0.01f) << length;
    }
}

TEST_P(Steps, ThinWallsStopFastBodies) {
    scene->SetGravity({});
    const struct {
        const char *what;
        float halfThickness, mass;
        int flags;
    } walls[] = {{"still", 0.05f, 0, ColFlag::kStatic},
                 {"paper", 0.001f, 0, ColFlag::kStatic},
                 {"moved by a script", 0.05f, 0, ColFlag::kKinematic},
                 {"heavy", 0.05f, 1000, 0}};
    for (const auto &[what, halfThickness, mass, flags] : walls)
        for (const float speed : {15.f, 20.f, 60.f, 200.f})
            for (const bool isBox : {false, true}) {
                IColObject &wall = Add(system.CreateBox({halfThickness, 2, 2}), {5.3f, 0, 0}, mass);
                wall.SetFlags(flags);
                IColObject *made = isBox ? system.CreateBox({0.1f, 0.1f, 0.1f}) : system.CreateSphere(0.1f);
                IColObject &thrown = Add(made, {}, 0.1f);
                scene->ApplyImpulse({}, {0.1f, 0.1f, 0.1f}, {speed / 10, 0, 0});
                Run(60);
                EXPECT_LT(thrown.GetPosition().x, wall.GetPosition().x) << what << ", " << speed << ", " << isBox;
                scene->RemoveAllColObjects();
            }
}

TEST_P(Steps, BodiesNeverAppearBehindTheWallThatStopsThem) {
    scene->SetGravity({});
    Add(system.CreateBox({0.05f, 2, 2}), {5.3f, 0, 0});
    IColObject &ball = Add(system.CreateSphere(0.1f), {}, 1);
    static_cast<ColObject &>(ball).setLinearVelocity({40, 0, 0});
    float farthest = 0;
    for (int frame = 0; frame < 200; ++frame) {
        Run(1, 1.f / 400);
        farthest = std::max(farthest, ball.GetPosition().x);
    }
    EXPECT_GT(farthest, 5.1f);
    EXPECT_LT(farthest, 5.25f);
}

TEST_P(Steps, BodiesWithTheSameSpeedKeepTheirDistance) {
    scene->SetGravity({});
    const auto throwOne = [&](float x) -> IColObject & {
        IColObject &ball = Add(system.CreateSphere(0.1f), {x, 0, 0}, 1);
        static_cast<ColObject &>(ball).setLinearVelocity({40, 0, 0});
        return ball;
    };
    IColObject &first = throwOne(0.3f), &second = throwOne(0);
    for (int frame = 0; frame < 150; ++frame) {
        Run(1, 1.f / 150);
        EXPECT_NEAR(first.GetPosition().x - second.GetPosition().x, 0.3f, 0.01f);
    }
    EXPECT_NEAR(second.GetPosition().x, 40, 0.1f);
}

TEST_P(Steps, ATeleportedBodyLosesItsSpeed) {
    scene->SetGravity({});
    IColObject &crate = AddBox({}, 1);
    const Held<IColObject> held = common::Hold(&crate);
    scene->ApplyImpulse({}, {1, 1, 1}, {12, 0, 0});
    Run(10);
    scene->RemoveColObject(&crate);
    scene->AddColObject(&crate);
    EXPECT_EQ(VelocityOf(crate).x, 12);
    scene->RemoveColObject(&crate);
    crate.SetPosition({0, 5, 0});
    scene->AddColObject(&crate);
    Run(10);
    EXPECT_EQ(crate.GetPosition(), (Vector3{0, 5, 0}));
}

TEST_P(Steps, MasksDecideWhichBodiesCollide) {
    AddBox({});
    AddBox({5, 0, 0});
    IColObject &held = AddBox({0, 3, 0}, 1), &ghost = AddBox({5, 3, 0}, 1);
    ghost.SetMask(0);
    scene->SetGravity({0, -20, 0.01f});
    Run(60);
    EXPECT_EQ(scene->GetGravity(), (Vector3{0, -20, 0.01f}));
    EXPECT_NEAR(held.GetPosition().y, 2, 0.1);
    EXPECT_LT(ghost.GetPosition().y, -5);
}

TEST_P(Steps, ExplosionsPushEquallyAndNeverDown) {
    scene->SetGravity({});
    const std::pair<Vector3, Vector3> cases[] = {
        {{0, 3, 0}, {0, 5, 0}}, {{-9, 0, 0}, {-5, 0, 0}}, {{0, -6, 8}, {0, 0, 5}}, {{3, 0, -4}, {3, 0, -4}},
        {{0, 0, 0}, {}},        {{0, -5, 0}, {}},         {{12, 0, 0}, {}},        {{10.5f, 10.5f, 10.5f}, {}},
    };
    std::vector<IColObject *> boxes;
    for (const auto &[place, velocity] : cases) boxes.push_back(&AddBox(place, 2));
    scene->Explode({}, 10, 10);
    scene->Explode({}, 10, NAN);
    EXPECT_EQ(VelocityOf(*boxes[0]), Vector3{});
    Run(2);
    for (size_t i = 0; i < boxes.size(); ++i) EXPECT_THAT(VelocityOf(*boxes[i]), IsNear(cases[i].second)) << i;
}

TEST_P(Steps, ADeletedSceneStillRunsItsCommands) {
    const Held<IColObject> box = common::Hold(&AddBox({}, 1));
    scene->ApplyImpulse({}, {1, 1, 1}, {1, 2, 3});
    scene.reset();
    EXPECT_TRUE(VelocityOf(*box) == (Vector3{1, 2, 3}) && !box->GetSceneCol());
}

using PhysicsThreadTest = CollisionTest;

TEST_F(PhysicsThreadTest, AScenePausesWithoutUpdates) {
    IColObject &box = AddBox({}, 1);
    scene->WaitForUpdates();
    system.StartPhysicsThread();
    const auto step = [&] { system.StartSimulation(0.1f), system.WaitSimulation(); };
    step();
    EXPECT_EQ(box.GetPosition().y, 0);
    scene->Update(0.02f);
    EXPECT_EQ(box.GetPosition().y, 0);
    step();
    const float fallen = box.GetPosition().y;
    EXPECT_LT(fallen, 0);
    step();
    EXPECT_EQ(box.GetPosition().y, fallen);
}

TEST_F(PhysicsThreadTest, AccumulatesShortFrames) {
    IColObject &box = AddBox({}, 1);
    system.StartPhysicsThread();
    system.StartSimulation(0.01f);
    system.WaitSimulation();
    EXPECT_EQ(box.GetPosition().y, 0);
    system.StartSimulation(0.01f);
    EXPECT_LT(box.GetPosition().y, 0); // this call waits for the end of the step
    system.Prerelease();
    EXPECT_FALSE(system.IsPhysicsThreadEnabled());
}

TEST_F(PhysicsThreadTest, DuringAStepTheSceneQueuesImpulses) {
    struct Pause : btActionInterface {
        void updateAction(btCollisionWorld *, btScalar) override { reached.Set(), goOn.Wait(); }
        void debugDraw(btIDebugDraw *) override {}
        sys::Event reached, goOn;
    } pause;
    btDiscreteDynamicsWorld &world = static_cast<SceneCol &>(*scene).GetDynamicsWorld();
    world.addAction(&pause);
    IColObject &box = AddBox({}, 1);
    system.StartPhysicsThread();
    system.StartSimulation(0.02f);
    pause.reached.Wait();

    EXPECT_FALSE(CastDown(0, 0).IsHit() || scene->RemoveColObject(&box));
    EXPECT_TRUE(log.Has("Physics is updating! can not do any query!") && log.Has("Physics is simulating!"));
    scene->ApplyImpulse({}, {1, 1, 1}, {3, 0, 0});
    pause.goOn.Set();
    system.WaitSimulation();
    EXPECT_EQ(VelocityOf(box).x, 0);

    world.removeAction(&pause);
    system.StartSimulation(0.02f);
    system.WaitSimulation();
    EXPECT_EQ(VelocityOf(box).x, 3);
    system.StartSimulation(0.02f); // the scene is deleted during this step
}

} // namespace
} // namespace kivo::collision
