// Rays, steps, loading, ragdolls and cars, each compared with Bullet without the engine, in the same world.

#include "bench/Compare.h"
#include "engine/collision/ColSystem.h"
#include "engine/collision/IVehicle.h"
#include "engine/collision/objects/ColMesh.h"
#include "engine/collision/scene/SceneCol.h"
#include "tests/support/CollisionFile.h"
#include "tests/support/world/ModelStage.h"

#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <random>

namespace {

using namespace kivo;
using namespace kivo::bench;
using namespace kivo::collision;
using common::Held;
using tests::Shape;

constexpr float kFrame = 1.f / 60;

// A test fixture used as an ordinary object. The empty TestBody lets it be created outside a test,
// and the using-declaration opens the inherited helpers to the benchmarks.
struct Stage : tests::ModelStage {
    Stage() {
        // The initializer of system has already run at this point, although the member is declared
        // further down. The interface is set before the scene is asked for its collision scene.
        common::g_interfaces.collision = &system;
        physics = static_cast<SceneCol *>(scene->GetColScene(true));
    }
    void TestBody() override {}
    using ModelStage::Add, ModelStage::rig, ModelStage::Save;

    // Holds the new object while it is set up and handed to the scene. The default mass of 0 is
    // Bullet's mark for a static body.
    void AddBody(IColObject *made, const Vector3 &position, float mass = 0) {
        const Held<IColObject> object(made);
        object->SetPosition(position);
        object->SetMass(mass);
        physics->AddColObject(made);
    }
    void AddGround() { AddBody(system.CreateBox({2000, 10, 2000}), {0, -10, 0}); }
    // A mesh of 100,352 triangles.
    std::string SaveHills(const std::string &name, bool hasHierarchy) {
        // 224 by 224 cells of two triangles each make 100,352. The heights stay between -10 and
        // 10, which the rays of ThousandRays rely on to cross the surface.
        const Shape hills = Shape::Quad({}, {500, 0, 0}, {0, 0, 500}, 224).With([](tests::ShapeVertex &vertex) {
            vertex.position.y = 10 * std::sin(vertex.position.x / 30) * std::cos(vertex.position.z / 40);
        });
        // The stream is a temporary, so the file is flushed and closed at the end of this
        // statement, before anyone loads it by the returned name.
        std::ofstream(rig.folder.Path() / name)
            << tests::CollisionFile{{{.shape = hills, .hasHierarchy = hasHierarchy}}}.Bytes();
        return name;
    }

    ColSystem &system = GetColSystem();
    SceneCol *physics;
};

// Copies of all bodies and joints of a world, in a Bullet world that the engine does not use.
struct Bare {
    // The copies share the collision shapes of the model's bodies, so the model has to outlive
    // this object. The benchmarks therefore declare their Stage first. Bodies are copied before
    // joints, which look up their two copies in the map.
    explicit Bare(btDiscreteDynamicsWorld &model, bool maySleep = false) {
        world.setLatencyMotionStateInterpolation(false);
        std::map<const btCollisionObject *, btRigidBody *> copies;
        for (int i = 0; i < model.getNumCollisionObjects(); ++i) {
            // The model may contain rigid bodies only, since upcast gives null for other objects.
            btRigidBody &from = *btRigidBody::upcast(model.getCollisionObjectArray()[i]);
            // A motion state is added just where the original has one, so that both worlds write
            // back the same number of transforms.
            btMotionState *state = from.getMotionState() ? &states.emplace_back(from.getWorldTransform()) : nullptr;
            btRigidBody &body =
                bodies.emplace_back(from.getMass(), state, from.getCollisionShape(), from.getLocalInertia());
            // Without a motion state the constructor leaves the body at the identity, so the
            // transform is set explicitly.
            body.setCenterOfMassTransform(from.getWorldTransform());
            body.setDamping(from.getLinearDamping(), from.getAngularDamping());
            body.setFriction(from.getFriction());
            world.addRigidBody(copies[&from] = &body);
            // Changes the original as well as the copy. If bodies could fall asleep, the two
            // worlds might do so at different times and the ratio would compare unequal work.
            if (!maySleep && !from.isStaticObject())
                from.forceActivationState(DISABLE_DEACTIVATION), body.forceActivationState(DISABLE_DEACTIVATION);
        }
        for (int i = 0; i < model.getNumConstraints(); ++i) {
            // The cast is unchecked: every joint must be a cone twist. The ragdolls below, the
            // scene here that adds joints, use no other kind.
            auto &from = static_cast<btConeTwistConstraint &>(*model.getConstraint(i));
            btConeTwistConstraint &joint = joints.emplace_back(
                *copies[&from.getRigidBodyA()], *copies[&from.getRigidBodyB()], from.getAFrame(), from.getBFrame());
            joint.setLimit(from.getSwingSpan1(), from.getSwingSpan2(), from.getTwistSpan());
            // The second argument turns off collisions between the two bodies that the joint
            // links.
            world.addConstraint(&joint, true);
        }
    }
    // The time passed equals the fixed step, so each call makes exactly one step. The limit of 8
    // is not reached.
    void Step() { world.stepSimulation(kFrame, 8, kFrame); }

    // Bullet keeps plain pointers to these objects, and a deque does not move its elements when it
    // grows. The world is declared last and so destroyed first, while the bodies that its
    // destructor visits still exist.
    std::deque<btDefaultMotionState> states;
    std::deque<btRigidBody> bodies;
    std::deque<btConeTwistConstraint> joints;
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
};

// Places an index in rows of the given side, centred around zero by whole-number division. With
// side 32 and step 30, index 0 lands at x = z = -480, and index 999, in column 7 of row 31, at x =
// -270 and z = 450.
Vector3 InGrid(int index, int side, float step, float height) {
    return {float(index % side - side / 2) * step, height, float(index / side - side / 2) * step};
}

void ThousandRays(benchmark::State &state) {
    Stage stage;
    stage.physics->Load(stage.SaveHills("hills.col", false).c_str(), {});
    for (int i = 0; i < 1000; ++i) stage.AddBody(stage.system.CreateBox({3, 3, 3}), InGrid(i, 32, 30, 15));
    Bare bare(stage.physics->GetDynamicsWorld());
    // The default seed gives the same rays in every run.
    std::mt19937 random;
    std::uniform_real_distribution<float> across(-450, 450);
    std::vector<Vector3> starts;
    for (int i = 0; i < 1000; ++i) starts.push_back({across(random), 50, across(random)});
    // Rays go from height 50 to -30, past the lowest point of the hills. They end at 490 in x and
    // 480 in z at the most, inside the 500 that the hills are given.
    constexpr Vector3 kWay = {40, -80, 30};
    Compare(
        state,
        [&] {
            for (const Vector3 &start : starts) stage.physics->HitByRay(start, start + kWay, {});
        },
        [&] {
            for (const Vector3 &start : starts) {
                btCollisionWorld::ClosestRayResultCallback hit(ToPhysics(start), ToPhysics(start + kWay));
                bare.world.rayTest(hit.m_rayFromWorld, hit.m_rayToWorld, hit);
            }
        });
}
// A fixed count spares the library its trial runs, which would repeat the whole setup.
BENCHMARK(ThousandRays)->Iterations(200);

void AddThousandBodies(Stage &stage) {
    stage.AddGround();
    // Starting heights run from 4 to 53, so the bodies land spread over many frames instead of all
    // at once.
    for (int i = 0; i < 1000; ++i)
        stage.AddBody(stage.system.CreateBox({3, 3, 3}), InGrid(i, 32, 10, 4.f + float(i % 50)), 1);
}

void ThousandBodies(benchmark::State &state) {
    Stage stage;
    AddThousandBodies(stage);
    Bare bare(stage.physics->GetDynamicsWorld());
    Compare(
        state, [&] { stage.physics->Update(kFrame); }, [&] { bare.Step(); });
}
// The count also decides what is measured: 300 frames are the first five simulated seconds, in
// which the boxes fall and settle.
BENCHMARK(ThousandBodies)->Iterations(300);

void ThousandBodiesAtRest(benchmark::State &state) {
    Stage stage;
    AddThousandBodies(stage);
    // Sleeping stays allowed here, in both worlds, because resting bodies are the point of this
    // benchmark.
    Bare bare(stage.physics->GetDynamicsWorld(), true);
    // Ten simulated seconds, outside the measurement, for the bodies to come to rest.
    for (int frame = 0; frame < 600; ++frame) stage.physics->Update(kFrame), bare.Step();
    Compare(
        state, [&] { stage.physics->Update(kFrame); }, [&] { bare.Step(); });
}
BENCHMARK(ThousandBodiesAtRest)->Iterations(3000);

// What a step on the physics thread costs the main thread, compared with a Bullet step on the main thread.
void ThousandBodiesOnTheThread(benchmark::State &state) {
    Stage stage;
    AddThousandBodies(stage);
    Bare bare(stage.physics->GetDynamicsWorld());
    // Started after the copy, so that Bare reads the world before any step can run on the thread.
    stage.system.StartPhysicsThread();
    Compare(
        state,
        [&] {
            stage.physics->Update(kFrame);
            stage.system.StartSimulation(kFrame);
            stage.system.WaitSimulation();
        },
        [&] { bare.Step(); });
    stage.system.Prerelease();
}
BENCHMARK(ThousandBodiesOnTheThread)->Iterations(300);

// The peer loads a file without a stored hierarchy, and has to build it.
void LoadWithHierarchy(benchmark::State &state) {
    Stage stage;
    const std::string stored = stage.SaveHills("stored.col", true), plain = stage.SaveHills("plain.col", false);
    const auto load = [&](const std::string &name) {
        // Captures the caller's string by reference, so the argument must be a named string that
        // lives until Compare is done. Removing the objects is timed too, and gives the next load
        // an empty scene.
        return [&] { stage.physics->Load(name.c_str(), {}), stage.physics->RemoveAllColObjects(); };
    };
    // Both sides run the engine here, so a ratio below 1 is the gain from the stored hierarchy.
    Compare(state, load(stored), load(plain));
}
BENCHMARK(LoadWithHierarchy)->Iterations(20);

void FiftyRagdolls(benchmark::State &state) {
    Stage stage;
    stage.AddGround();
    tests::ModelFile snake = tests::ModelFile::Of(Shape::Square());
    // Builds a chain of 11 bones, each 2 along x and 0.3 up from the one before. For the first,
    // the parent index wraps to 255, which is no bone of this chain.
    for (int i = 0; i < 11; ++i) {
        const std::string bone = std::to_string(i);
        snake.mesh.bones.push_back(tests::Bone::At(bone, uint8_t(i - 1), {2.f * float(i), 0.3f * float(i), 0}));
        snake.physics.AddBody(bone, i % 2 ? "Capsule" : "Box", {0.6f, 0.6f, 0.6f});
        // Both anchors lie halfway between the bones: bone 0 plus (1, 0.15) and bone 1 at (2, 0.3)
        // minus the same both give (1, 0.15). The joints thus start unstretched.
        if (i > 0) snake.physics.AddJoint("ConeConstraint", i - 1, {1, 0.15f, 0}, i, {-1, -0.15f, 0});
    }
    const std::string path = stage.Save("snake", snake);
    // Gives 550 bodies and 500 joints, switched on before Bare copies them.
    for (int i = 0; i < 50; ++i) stage.Add(path, InGrid(i, 8, 50, 2.f + float(i % 10))).SetPhysicsEnable(true);
    Bare bare(stage.physics->GetDynamicsWorld());
    Compare(
        state, [&] { stage.physics->Update(kFrame); }, [&] { bare.Step(); });
}
BENCHMARK(FiftyRagdolls)->Iterations(300);

// With an argument, the wheels have models that move with them.
void FiftyCars(benchmark::State &state) {
    constexpr Vector3 kWheels[] = {{-1, 0, 1.5f}, {1, 0, 1.5f}, {-1, 0, -1.5f}, {1, 0, -1.5f}};
    Stage stage;
    stage.AddGround();
    tests::ModelFile file = tests::ModelFile::Of(Shape::Square());
    const std::string wheelPath = stage.Save("wheel", file);
    // The wheel was saved from the same object above, before it got a chassis, so the order of
    // these lines matters.
    file.physics.AddChassis("Box", {1, 0.3f, 2});
    const std::string path = stage.Save("car", file);
    for (int i = 0; i < 50; ++i) {
        world::Model &car = stage.Add(path, InGrid(i, 8, 50, 1));
        car.SetPhysicsEnable(true);
        IVehicle &vehicle = *car.GetPhysicsListener()->AsVehicle();
        vehicle.SetCoordinate({0, 1, 0});
        for (const Vector3 &point : kWheels)
            vehicle.AddWheel(state.range(0) ? &stage.Add(wheelPath) : nullptr, point, {0.5f, 0.6f});
        vehicle.ApplyEngineForce(100, 0);
    }
    Bare bare(stage.physics->GetDynamicsWorld());
    // Bare copies bodies and joints but no vehicles, so the cars are rebuilt here with Bullet's
    // own class, casting their wheel rays in the bare world.
    btDefaultVehicleRaycaster raycaster(&bare.world);
    btRaycastVehicle::btVehicleTuning tuning;
    tuning.m_suspensionStiffness = 20, tuning.m_suspensionCompression = 4.4f, tuning.m_suspensionDamping = 2.3f;
    // A deque again, since the world keeps the address of each car.
    std::deque<btRaycastVehicle> cars;
    for (btRigidBody &body : bare.bodies) {
        // Skips the ground. Every other body in this scene is a chassis.
        if (body.isStaticObject()) continue;
        btRaycastVehicle &car = cars.emplace_back(tuning, &body, &raycaster);
        // The axes are x for right, y for up and z for forward.
        car.setCoordinateSystem(0, 1, 2);
        // Bullet takes the rest length of the suspension, 0.6, before the wheel's radius, 0.5.
        for (const Vector3 &point : kWheels)
            car.addWheel(Unconverted(point), {0, -1, 0}, {-1, 0, 0}, 0.6f, 0.5f, tuning, false);
        car.applyEngineForce(100, 0);
        // As an action the car is updated inside each step of the world, so Step covers it.
        bare.world.addAction(&car);
    }
    Compare(
        state, [&] { stage.physics->Update(kFrame); }, [&] { bare.Step(); });
}
BENCHMARK(FiftyCars)->Arg(0)->Arg(1)->Iterations(1000);

} // namespace
