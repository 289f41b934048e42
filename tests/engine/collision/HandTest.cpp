#include "tests/engine/collision/CollisionFixture.h"

namespace kivo::collision {
namespace {

// Bodies that a script picks up, drops, puts back, and turns into sensors.
class Hands : public CollisionTest {
protected:
    void Run(int frames, float seconds = 1.f / 60) {
        while (frames-- > 0) scene->Update(seconds);
    }
    IColObject &AddGround() { return Add(system.CreateBox({50, 5, 50}), {0, -5, 0}); }
};

TEST_F(Hands, ReleasedBodiesFallAndRest) {
    const struct {
        const char *what;
        float mass;
        int flags; // when it is added
        void (*release)(IColObject &);
    } cases[] = {
        {"held", 1, ColFlag::kKinematic, [](IColObject &body) { body.SetFlags(0); }},
        {"standing", 1, ColFlag::kStatic, [](IColObject &body) { body.SetFlags(0); }},
        {"without a mass", 0, ColFlag::kStatic, [](IColObject &body) { body.SetMass(1); }},
        {"held without a mass", 0, ColFlag::kKinematic, [](IColObject &body) { body.SetFlags(0), body.SetMass(1); }},
        {"free, held and free again", 1, 0,
         [](IColObject &body) { body.SetFlags(ColFlag::kKinematic), body.SetFlags(0); }},
    };
    AddGround();
    for (const auto &[what, mass, flags, release] : cases) {
        const Held<IColObject> body(system.CreateBox({1, 1, 1}));
        body->SetMass(mass);
        body->SetFlags(flags);
        body->SetPosition({0, 4, 0});
        scene->AddColObject(body.get());
        if (flags != 0) {
            Run(30);
            EXPECT_EQ(body->GetPosition().y, 4) << what;
        }
        release(*body);
        EXPECT_EQ(body->GetMass(), 1) << what;
        Run(30);
        EXPECT_NEAR(body->GetPosition().y, 4 - 1.25f, 0.1) << what;
        Run(200);
        EXPECT_NEAR(body->GetPosition().y, 1, 0.05) << what;
        scene->RemoveColObject(body.get());
    }
}

TEST_F(Hands, HeldBodiesCarryAnyLoad) {
    for (const int flags : {ColFlag::kKinematic, ColFlag::kStatic}) {
        IColObject &held = AddBox({}, 1);
        held.SetFlags(flags);
        const IColObject &load = AddBox({0, 2, 0}, 100);
        Run(120);
        EXPECT_NEAR(load.GetPosition().y, 2, 0.05) << flags;
        scene->RemoveAllColObjects();
    }
}

TEST_F(Hands, LoadsOnAHeldBodyComeToRest) {
    Matrix3 askew;
    askew.MakeAxisAngle({0, 1, 0}, 0.7f);
    IColObject &table = Add(system.CreateBox({5, 0.2f, 5}), {});
    table.SetRotation(askew);
    table.SetFlags(ColFlag::kKinematic);
    auto &load = static_cast<ColObject &>(AddBox({3, 1.2f, 0}, 1));
    Run(300);
    EXPECT_FALSE(load.isActive());
    EXPECT_THAT(load.GetPosition(), IsNear({3, 1.2f, 0}, 0.05f));
    for (int i = 0; i < 60; ++i) table.SetPosition(table.GetPosition() + Vector3{0.01f, 0.02f, 0}), Run(1);
    EXPECT_THAT(load.GetPosition(), IsNear({3.6f, 2.4f, 0}, 0.2f));
}

TEST_F(Hands, BodiesWithoutMassDoNotMove) {
    IColObject &body = AddBox({});
    body.SetFlags(ColFlag::kKinematic);
    for (int i = 0; i < 10; ++i) body.SetPosition(body.GetPosition() + Vector3{0.1f, 0, 0}), Run(1);
    const Vector3 position = body.GetPosition();
    body.SetFlags(0);
    body.SetLinearVelocity({1, 0, 0});
    body.SetAngularVelocity({1, 0, 0});
    Run(30);
    EXPECT_EQ(body.GetPosition(), position);
}

TEST_F(Hands, MaskAndGroupChangesAffectTouchingBodies) {
    IColObject &door = AddBox({}), &load = AddBox({0, 2, 0}, 1);
    Run(300);
    ASSERT_FALSE(static_cast<ColObject &>(load).isActive());
    door.SetMask(0);
    Run(30);
    EXPECT_LT(load.GetPosition().y, 1);

    // A group that was set while the body was held must still apply after its release. When the body becomes solid
    // again, it pushes out the bodies inside it.
    scene->SetGravity({});
    IColObject &ghost = AddBox({20, 0, 0}, 1), &inside = AddBox({20.5f, 0, 0}, 1);
    ghost.SetGroup(0);
    ghost.SetFlags(ColFlag::kKinematic);
    Run(10);
    ghost.SetFlags(0);
    Run(60);
    EXPECT_EQ(inside.GetPosition().x, 20.5f);
    ghost.SetGroup(1);
    Run(120);
    EXPECT_GT(inside.GetPosition().x - ghost.GetPosition().x, 1.8f);

    // This sensor overlaps the crate, but becomes a ghost before the next step. So it must not push the crate.
    const IColObject &crate = AddBox({40, 0, 0}, 1);
    IColObject &sensor = AddBox({40.5f, 0, 0});
    sensor.SetMask(0);
    sensor.SetGroup(0);
    Run(30);
    EXPECT_EQ(crate.GetPosition(), (Vector3{40, 0, 0}));
}

TEST_F(Hands, TeleportedBodiesThrowNothing) {
    AddGround();
    for (const float speed : {0.f, 1.f})
        for (const float rise : {0.5f, 4.f, -2.f}) {
            IColObject &lift = Add(system.CreateBox({2, 0.2f, 2}), {0, 5, 0}), &load = AddBox({0, 6.2f, 0}, 1);
            lift.SetFlags(ColFlag::kKinematic);
            for (int i = 0; i < 60; ++i) {
                lift.SetPosition(lift.GetPosition() + Vector3{0, speed / 60, 0});
                Run(1);
            }
            EXPECT_NEAR(load.GetPosition().y, lift.GetPosition().y + 1.2f, 0.1f);
            for (IColObject *body : {&lift, &load}) body->SetPosition(body->GetPosition() + Vector3{0, rise, 0});
            float highest = 0;
            for (int i = 0; i < 60; ++i) {
                Run(1);
                highest = std::max(highest, load.GetPosition().y - lift.GetPosition().y);
                lift.SetPosition(lift.GetPosition() + Vector3{0, speed / 60, 0});
            }
            EXPECT_NEAR(highest, 1.2f, 0.1f) << speed << " " << rise;
            scene->RemoveColObject(&lift);
            scene->RemoveColObject(&load);
        }

    // The hand teleports away, and in the next frame to a position beside the crate. It must not throw the crate.
    const IColObject &crate = AddBox({20, 1, 0}, 1);
    IColObject &hand = AddBox({10, 1, 0});
    hand.SetFlags(ColFlag::kKinematic);
    Run(10);
    for (const float x : {28.f, 21.8f}) hand.SetPosition({x, 1, 0}), Run(1);
    Run(60);
    EXPECT_THAT(crate.GetPosition(), IsNear({19.8f, 1, 0}, 0.3f));

    IColObject &held = AddBox({0, 5, 0}, 1);
    held.SetFlags(ColFlag::kKinematic);
    Run(10);
    held.SetPosition({3, 5, 0});
    Run(1);
    held.SetFlags(0);
    Run(60);
    EXPECT_THAT(held.GetPosition(), IsNear({3, 1, 0}, 0.3f));
}

TEST_F(Hands, MovedBodiesCarryAndThrowTheirLoad) {
    scene->SetGravity({0, -10, 0});
    for (const float frame : {1.f / 30, 1.f / 60, 1.f / 75, 1.f / 144}) {
        IColObject &raft = Add(system.CreateBox({5, 0.2f, 5}), {}), &load = AddBox({0, 1.2f, 0}, 1);
        raft.SetFlags(ColFlag::kKinematic);
        Run(30);
        for (float time = 0; time < 4; time += frame) {
            raft.SetPosition(raft.GetPosition() + Vector3{1, 0.5f, 0} * frame);
            Run(1, frame);
        }
        EXPECT_THAT(load.GetPosition() - raft.GetPosition(), IsNear({0, 1.2f, 0}, 0.2f)) << frame;
        scene->RemoveColObject(&raft);

        load.SetFlags(ColFlag::kKinematic);
        for (int i = 0; i < 10; ++i) load.SetPosition(load.GetPosition() + Vector3{6, 6, 0} * frame), Run(1, frame);
        load.SetFlags(0);
        EXPECT_THAT(VelocityOf(load), IsNear({6, 6, 0}, 2)) << frame;
        scene->RemoveColObject(&load);
    }
}

TEST_F(Hands, MirroredBodiesTiltLikeOthersWhileTheyMove) {
    Vector3 ends[2];
    for (const int isMirrored : {0, 1}) {
        math3d::Matrix3 lean;
        lean.MakeRotationZ(0.4f);
        IColObject &raft = Add(system.CreateBox({4, 0.1f, 2}), {}),
                   &load = Add(system.CreateBox({0.3f, 0.3f, 0.3f}), {}, 1);
        load.SetRotation(lean);
        load.SetPosition(lean.GetRow(1) * 0.4f);
        for (float &x : lean.m[0]) x *= isMirrored ? -1 : 1;
        raft.SetRotation(lean);
        raft.SetFlags(ColFlag::kKinematic);
        for (int i = 0; i < 60; ++i) raft.SetPosition(raft.GetPosition() + Vector3{0, 1.f / 60, 0}), Run(1);
        ends[isMirrored] = load.GetPosition();
        scene->RemoveAllColObjects();
    }
    EXPECT_GT(std::abs(ends[0].x), 0.5f); // it slides down
    EXPECT_THAT(ends[1], IsNear(ends[0], 0.05f));
}

TEST_F(Hands, ManyBodiesContinueTheSameFromASavedState) {
    struct State {
        Vector3 position, speed, spin;
        Matrix3 rotation;
    };
    AddGround();
    std::vector<IColObject *> bodies;
    for (int i = 0; i < 1000; ++i) {
        IColObject &body =
            Add(system.CreateBox({0.3f, 0.2f, 0.4f}), {float(i % 32), 1 + float(i % 7), float(i / 32)}, 1);
        body.SetLinearVelocity({0.1f * float(i % 5), 3, 0});
        body.SetAngularVelocity({1, 0, float(i % 3)});
        bodies.push_back(&body);
    }
    const auto save = [&] {
        std::vector<State> states;
        for (IColObject *body : bodies)
            states.push_back(
                {body->GetPosition(), body->GetLinearVelocity(), body->GetAngularVelocity(), body->GetRotation()});
        return states;
    };
    Run(20);
    const std::vector<State> saved = save();
    Run(25);
    const std::vector<State> expected = save();
    Run(200);
    for (size_t i = 0; i < bodies.size(); ++i) {
        bodies[i]->SetPosition(saved[i].position);
        bodies[i]->SetRotation(saved[i].rotation);
        bodies[i]->SetLinearVelocity(saved[i].speed);
        bodies[i]->SetAngularVelocity(saved[i].spin);
    }
    Run(25);
    const std::vector<State> played = save();
    float furthest = 0;
    for (size_t i = 0; i < bodies.size(); ++i)
        furthest = std::max(furthest, (played[i].position - expected[i].position).Length());
    EXPECT_LT(furthest, 0.05f);
}

TEST_F(Hands, AngularVelocityRotatesABody) {
    scene->SetGravity({});
    for (const Vector3 &axis : {Vector3{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
        IColObject &body = AddBox({}, 1);
        body.SetAngularVelocity(axis);
        Run(30);
        Matrix3 expected;
        expected.MakeAxisAngle(axis, 0.5f);
        for (int i = 0; i < 3; ++i) EXPECT_THAT(body.GetRotation().GetRow(i), IsNear(expected.GetRow(i), 0.01f));
        EXPECT_THAT(body.GetAngularVelocity(), IsNear(axis, 0.01f));
        scene->RemoveAllColObjects();
    }
}

} // namespace
} // namespace kivo::collision
