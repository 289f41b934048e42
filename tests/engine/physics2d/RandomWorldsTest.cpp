// Small worlds with all kinds of bodies and joints. Their settings change between the steps, and in callbacks.
#include "engine/physics2d/IColSys2D.h"
#include "tests/support/CapturedLog.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace kivo::physics2d;

namespace {

class World final : IPhyScene2D::IColCallback {
public:
    explicit World(uint32_t seed) : random_(seed) {
        scene_->SetContactListenerCallback(this);
        scene_->SetGravity({0, Flag() ? -10.0f : 0.0f});
        for (Thing &thing : things_) {
            thing.object = Flag() ? GetSystem().CreateCircle(Number(0.1f, 1))
                                  : GetSystem().CreateBox({Number(0.1f, 2), Number(0.1f, 2)});
            thing.object->SetDensity(Number(0, 3));
            SetRandomPosition(thing);
            SetType(thing);
            scene_->AddObject(thing.object);
        }
        for (auto &joint : joints_) joint = MakeJoint();
    }
    ~World() {
        scene_->SetContactListenerCallback(nullptr); // the callbacks would use deleted objects
        for (auto &joint : joints_) joint.reset();
        scene_->Release();
    }

    void Step() {
        if (Number(0, 1) < 0.3f) Change();
        if (Number(0, 1) < 0.05f) joints_[Index(std::size(joints_))] = MakeJoint();
        constexpr float kSeconds[] = {1 / 60.f, 1 / 60.f, 1 / 30.f, 1 / 20.f, 0, 1 / 144.f, 0.3f};
        ASSERT_TRUE(scene_->Step(kSeconds[Index(std::size(kSeconds))]));
        for (const Thing &thing : things_) {
            const Vector2 position = thing.object->GetPosition(), velocity = thing.object->GetLinearVelocity();
            const float turn = thing.object->GetRotation() + thing.object->GetAngularVelocity();
            ASSERT_TRUE(std::abs(position.x) <= 1e6f && std::abs(position.y) <= 1e6f);
            ASSERT_TRUE(std::isfinite(velocity.x + velocity.y + turn));
            ASSERT_EQ(thing.object->GetBodyType(), thing.type);
            ASSERT_EQ(thing.object->IsActive(), thing.isActive);
            if (thing.type != BodyType::Static) continue;
            ASSERT_TRUE(!thing.isPlaced || (position.x == thing.position.x && position.y == thing.position.y))
                << position.x << ' ' << position.y << " in place of " << thing.position.x << ' ' << thing.position.y;
        }
        for (Thing &thing : things_) {
            thing.position = thing.object->GetPosition();
            thing.isPlaced = true;
        }
    }

private:
    struct Thing {
        IPhyObject2D *object;
        BodyType type;
        bool isActive = true;
        Vector2 position;
        bool isPlaced = false; // if the object is static, it must still be at `position` after the step
    };

    float Number(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random_); }
    size_t Index(size_t count) { return random_() % count; }
    bool Flag() { return Index(2); }
    Vector2 Point(float reach) { return {Number(-reach, reach), Number(-reach, reach)}; }
    Thing &Any() { return things_[Index(std::size(things_))]; }

    void SetRandomPosition(Thing &thing) {
        thing.position = Point(5);
        thing.isPlaced = true;
        thing.object->SetPosition(thing.position);
    }
    void SetType(Thing &thing) {
        if (thing.type != BodyType::Static) thing.isPlaced = false;
        thing.object->SetBodyType(thing.type = BodyType(Index(3)));
    }

    void Change() {
        Thing &thing = Any();
        IPhyObject2D &object = *thing.object;
        switch (Index(11)) {
        case 0:
            return SetType(thing);
        case 1:
            return SetRandomPosition(thing);
        case 2:
            return object.SetActive(thing.isActive = Flag());
        case 3:
            return void(object.SetFriction(Number(0, 1)));
        case 4:
            return void(object.SetRestitution(Number(0, 1)));
        case 5:
            return void(object.SetDensity(Number(0, 3)));
        case 6:
            return object.SetSensor(Flag());
        case 7:
            return object.SetFixedRotation(Flag());
        case 8:
            return void(object.SetLinearVelocity(Point(10)));
        case 9:
            return void(object.SetAngularVelocity(Number(-10, 10)));
        case 10:
            return object.SetCollideMask(uint16_t(Index(4)));
        }
    }

    std::unique_ptr<IPhyJoint2D> MakeJoint() {
        JointDef def{Any().object, Any().object, Flag(), Point(1), Point(1)};
        const float low = Number(-3, 3);
        const JointLimit limit{Flag(), low, low + Number(0, 3)};
        const JointMotor motor{Flag(), Number(-5, 5), Number(0, 100)};
        switch (Index(4)) {
        case 0:
            def.kind = DistanceJoint{Number(0, 5), Flag() ? Number(0, 10) : 0, Number(0, 1)};
            break;
        case 1:
            def.kind = RevoluteJoint{Number(-3, 3), limit, motor};
            break;
        case 2:
            def.kind = FrictionJoint{Number(0, 100), Number(0, 100)};
            break;
        case 3:
            def.kind = PrismaticJoint{Point(1), Number(-3, 3), limit, motor};
        }
        return scene_->CreateJoint(def);
    }

    void ChangeWorld() {
        if (Number(0, 1) < 0.1f) Change();
        if (Number(0, 1) < 0.02f) joints_[Index(std::size(joints_))].reset();
    }
    bool ShouldCollide(IPhyObject2D &, IPhyObject2D &) override { return true; }
    void OnBeginContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }
    void OnContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }
    void OnEndContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }

    std::mt19937 random_;
    IPhyScene2D *scene_ = GetSystem().CreateScene();
    Thing things_[6];
    std::unique_ptr<IPhyJoint2D> joints_[6];
};

} // namespace

// Use --gtest_random_seed=N to test other worlds.
TEST(RandomWorlds, PositionsStayFiniteAndStaticBodiesDoNotMove) {
    constexpr uint32_t worlds = 300, steps = 300;
    const uint32_t first = uint32_t(GTEST_FLAG_GET(random_seed)) * worlds;
    for (uint32_t seed = first; seed < first + worlds && !HasFatalFailure(); ++seed) {
        World world(seed);
        for (uint32_t step = 0; step < steps && !HasFatalFailure(); ++step) {
            SCOPED_TRACE(testing::Message() << "world " << seed << ", step " << step);
            world.Step();
        }
    }
}
