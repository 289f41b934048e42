// Calls functions in any order, with extreme numbers, and from inside of callbacks. No assertion of the library may
// fail.
#include "engine/common/ByteReader.h"
#include "engine/physics2d/IColSys2D.h"
#include "tests/support/Fuzz.h"

#include <limits>
#include <random>
#include <utility>

using namespace kivo::physics2d;

namespace {

class Player final : IPhyScene2D::IColCallback {
public:
    explicit Player(std::span<const uint8_t> input) : input_(input) {
        for (IPhyScene2D *&scene : scenes_) scene = NewScene();
    }
    void Play() {
        while (input_.Remaining()) Act();
        for (IPhyObject2D *&object : objects_)
            if (object) std::exchange(object, nullptr)->Release();
        for (IPhyScene2D *scene : scenes_) scene->Release();
    }

private:
    uint8_t Byte() { return input_.Read<uint8_t>(); }
    bool Flag() { return Byte() & 1; }
    // Mostly normal numbers, so that the objects collide.
    float Number() {
        constexpr float wild[] = {
            0,    1e-38f, 1e-9f, 1e-6f, 1e-4f, 1e-3f, 1.0f / 60, 1e3f,
            1e4f, 1e5f,   1e6f,  1e7f,  1e10f, 1e15f, 3e38f,     std::numeric_limits<float>::quiet_NaN()};
        const uint8_t byte = Byte();
        return byte < 208 ? float(byte % 52 - 10) / 10 : (byte >= 240 ? -1 : 1) * wild[byte % 16];
    }
    Vector2 Point() { return {Number(), Number()}; }
    std::vector<Vector2> Points() {
        std::vector<Vector2> points(Byte() % 7 + 2);
        for (Vector2 &point : points) point = Point();
        return points;
    }
    IPhyScene2D *NewScene() {
        IPhyScene2D *scene = GetSystem().CreateScene();
        scene->SetContactFilterCallback(this);
        scene->SetContactListenerCallback(this);
        return scene;
    }

    void Act() {
        IPhyScene2D *&scene = scenes_[Byte() < 240];
        IPhyObject2D *&slot = objects_[Byte() % std::size(objects_)], *object = slot;
        if (!object) {
            const uint8_t kind = Byte() % 3;
            slot = kind == 0   ? GetSystem().CreateCircle(Number())
                   : kind == 1 ? GetSystem().CreateBox(Point())
                               : GetSystem().CreatePolygon(Points());
            if (slot) scene->AddObject(slot);
            return;
        }
        switch (Byte() % 36) {
        case 0:
            return std::exchange(slot, nullptr)->Release();
        case 1:
            return void(scene->RemoveObject(object));
        case 2:
            return void(scene->AddObject(object));
        case 3:
            return object->SetBodyType(BodyType(Byte() % 3));
        case 4:
            return void(object->SetPosition(Point()));
        case 5:
            return void(object->SetRotation(Number()));
        case 6:
            return void(object->SetDensity(Number()));
        case 7:
            return void(object->SetFriction(Number()));
        case 8:
            return void(object->SetRestitution(Number()));
        case 9:
            return void(Flag() ? object->SetLinearDamping(Number()) : object->SetAngularDamping(Number()));
        case 10:
            return Flag() ? object->SetSensor(Flag()) : object->SetCategory(Byte());
        case 11:
            return Flag() ? object->SetActive(Flag()) : object->SetSleeping(Flag());
        case 12:
            return object->SetFixedRotation(Flag());
        case 13:
            return void(Flag() ? object->SetLinearVelocity(Point()) : object->SetAngularVelocity(Number()));
        case 14:
            return void(Flag() ? object->ApplyForce(Point(), Point()) : object->ApplyLinearImpulse(Point(), Point()));
        case 15:
            return void(Flag() ? object->ApplyTorque(Number()) : object->ApplyAngularImpulse(Number()));
        case 16:
            return void(object->AddCircleFixture(Number(), Number(), Point()));
        case 17:
            return void(object->AddBoxFixture(Point(), Number(), Point()));
        case 18:
            return void(object->AddPolygonFixture(Points(), Number()));
        case 19:
            return void(object->DestroyFixture(Byte() % 3));
        case 20:
            return void(scene->SetGravity(Point()));
        case 21:
            return void(Flag() ? scene->HitByRay(Point(), Point(), 0xFF) : scene->RayIntersect(Point(), Point(), 0xFF));
        case 22:
            return void(scene->SweepTest(*object, Point(), Point(), 0xFF, 0xFF));
        case 23:
        case 24:
        case 25:
            return Join(*scene, *object);
        case 26:
            return void(scene->Step(Number()));
        case 27:
            return Byte() < 32 ? Replace(scene) : void();
        default:
            scene->Step(1.0f / 60);
        }
    }

    void Join(IPhyScene2D &scene, IPhyObject2D &a) {
        JointDef def{&a, objects_[Byte() % std::size(objects_)], Flag(), Point(), Point()};
        switch (Byte() % 4) {
        case 0:
            def.kind = DistanceJoint{Number(), Number(), Number()};
            break;
        case 1:
            def.kind = RevoluteJoint{Number(), {Flag(), Number(), Number()}, {Flag(), Number(), Number()}};
            break;
        case 2:
            def.kind = FrictionJoint{Number(), Number()};
            break;
        case 3:
            def.kind = PrismaticJoint{Point(), Number(), {Flag(), Number(), Number()}, {Flag(), Number(), Number()}};
        }
        joints_[Byte() % std::size(joints_)] = def.b ? scene.CreateJoint(def) : nullptr;
    }

    // The scene is deleted together with its objects.
    void Replace(IPhyScene2D *&slot) {
        IPhyScene2D *old = std::exchange(slot, NewScene());
        for (IPhyObject2D *&object : objects_)
            if (object && old->Contains(*object)) object = nullptr;
        old->Release();
    }

    void ChangeWorld() {
        if (Byte() >= 64 || !input_.Remaining() || depth_ > 3) return;
        ++depth_;
        Act();
        --depth_;
    }
    bool ShouldCollide(IPhyObject2D &, IPhyObject2D &) override { return ChangeWorld(), true; }
    void OnBeginContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }
    void OnContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }
    void OnEndContact(IPhyObject2D &, IPhyObject2D &) override { ChangeWorld(); }

    kivo::common::ByteReader input_;
    IPhyScene2D *scenes_[2];
    IPhyObject2D *objects_[6] = {};
    std::unique_ptr<IPhyJoint2D> joints_[4];
    int depth_ = 0;
};

} // namespace

std::vector<std::string> FuzzSeeds() {
    std::mt19937 random(1);
    std::vector<std::string> seeds(200, std::string(1500, '\0'));
    for (std::string &seed : seeds)
        for (char &byte : seed) byte = char(random());
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) { Player(input).Play(); }
