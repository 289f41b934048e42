// 2D physics, compared with Box2D without the engine in the same world, and a contact callback of a script, compared
// with a plain call.

#include "engine/physics2d/IColSys2D.h"
#include "engine/physics2d/script/ScriptModule.h"
#include "engine/physics2d/script/ScriptTypes.h"

#include <benchmark/benchmark.h>
#include <box2d/box2d.h>

using namespace kivo;
using namespace kivo::physics2d;

// Steps stacks of boxes and a rain of small circles, casts a ray and calls a script function, each
// once through the engine and once without it. MakeOurs and MakeBare must stay alike in places,
// sizes, friction and sleep settings, or their times can't be compared. The loops that build
// bodies start at -1, which stands for the static floor.
constexpr int kColumns = 100, kBodies = 1000, kSteps = 200;
// Makes ten rows of 100 boxes: body 205 is in column 5 and row 2, at (7.5, 2.55). The boxes have a
// side of 1, so stacks are 0.5 apart, and the lowest row starts 0.01 above the floor, whose top is
// at 0.
static Vector2 PlaceOf(int i) { return {float(i % kColumns) * 1.5f, 0.51f + float(i / kColumns) * 1.02f}; }

static IPhyScene2D &MakeOurs() {
    IPhyScene2D &scene = *GetSystem().CreateScene();
    scene.SetGravity({0, -10});
    for (int i = -1; i < kBodies; ++i) {
        IPhyObject2D &box = *GetSystem().CreateBox(i < 0 ? Vector2{500, 1} : Vector2{0.5f, 0.5f});
        box.SetBodyType(i < 0 ? BodyType::Static : BodyType::Dynamic);
        box.SetPosition(i < 0 ? Vector2{0, -1} : PlaceOf(i));
        box.SetDensity(1);
        box.SetFriction(0.5f);
        box.SetRestitution(0);
        // Otherwise stacks that have come to rest could fall asleep, and the later steps would
        // cost much less.
        box.SetSleepingAllowed(false);
        scene.AddObject(&box);
    }
    return scene;
}

static std::unique_ptr<b2World> MakeBare() {
    auto world = std::make_unique<b2World>(b2Vec2(0, -10));
    for (int i = -1; i < kBodies; ++i) {
        b2BodyDef def;
        def.type = i < 0 ? b2_staticBody : b2_dynamicBody;
        def.position = i < 0 ? b2Vec2(0, -1) : b2Vec2(PlaceOf(i).x, PlaceOf(i).y);
        def.allowSleep = false;
        b2PolygonShape box;
        box.SetAsBox(i < 0 ? 500 : 0.5f, i < 0 ? 1 : 0.5f);
        // Box2D copies the shape, so a local one is enough. Restitution keeps its default of 0,
        // the value that MakeOurs sets.
        world->CreateBody(&def)->CreateFixture(&box, 1)->SetFriction(0.5f);
    }
    return world;
}

static void Step(benchmark::State &state) {
    IPhyScene2D &scene = MakeOurs();
    for (auto _ : state) scene.Step(1.0f / 60);
    scene.Release();
}
// The count is fixed because the cost of a step depends on how far the stacks have settled. Both
// sides go through the same 200 steps.
BENCHMARK(Step)->Iterations(kSteps);

static void StepBare(benchmark::State &state) {
    const auto world = MakeBare();
    for (auto _ : state) world->Step(1.0f / 60, 20, 10);
}
BENCHMARK(StepBare)->Iterations(kSteps);

// Thousands of sparks that are fast enough to jump over each other in one step.
constexpr int kSparks = 3000, kRainySteps = 180;
// 3000 sparks make 50 rows; spark 125 is at (5.5, 3.8). A spark is 0.1 wide and covers that in one
// step at a speed of 6, which it reaches after 0.6 s of free fall.
static Vector2 PlaceOfSpark(int i) { return {float(i % 60) * 1.1f, 2 + float(i / 60) * 0.9f}; }

static void Rain(benchmark::State &state) {
    IPhyScene2D &scene = *GetSystem().CreateScene();
    scene.SetGravity({0, -10});
    for (int i = -1; i < kSparks; ++i) {
        IPhyObject2D &spark = i < 0 ? *GetSystem().CreateBox({500, 1}) : *GetSystem().CreateCircle(0.05f);
        spark.SetBodyType(i < 0 ? BodyType::Static : BodyType::Dynamic);
        spark.SetPosition(i < 0 ? Vector2{0, -1} : PlaceOfSpark(i));
        spark.SetDensity(1);
        spark.SetFriction(0.5f);
        spark.SetRestitution(0.2f);
        scene.AddObject(&spark);
    }
    for (auto _ : state) scene.Step(1.0f / 60);
    scene.Release();
}
BENCHMARK(Rain)->Iterations(kRainySteps);

static void RainBare(benchmark::State &state) {
    b2World world({0, -10});
    b2PolygonShape floor;
    floor.SetAsBox(500, 1);
    b2CircleShape spark;
    spark.m_radius = 0.05f;
    for (int i = -1; i < kSparks; ++i) {
        b2BodyDef def;
        def.type = i < 0 ? b2_staticBody : b2_dynamicBody;
        def.position = i < 0 ? b2Vec2(0, -1) : b2Vec2(PlaceOfSpark(i).x, PlaceOfSpark(i).y);
        const b2Shape &shape = i < 0 ? static_cast<const b2Shape &>(floor) : spark;
        b2Fixture *fixture = world.CreateBody(&def)->CreateFixture(&shape, 1);
        fixture->SetFriction(0.5f);
        fixture->SetRestitution(0.2f);
    }
    for (auto _ : state) world.Step(1.0f / 60, 20, 10);
}
BENCHMARK(RainBare)->Iterations(kRainySteps);

// A ray through one column of ten bodies.
static void Ray(benchmark::State &state) {
    IPhyScene2D &scene = MakeOurs();
    // Column 20 stands at x = 30. The ray starts above its top box, which ends at 10.19, and stops
    // at 0.1 inside the lowest one, so it crosses ten bodies but not the floor. This holds because
    // the scene is not stepped first.
    for (auto _ : state) benchmark::DoNotOptimize(scene.HitByRay({30, 20}, {30.1f, 0.1f}, 1));
    scene.Release();
}
BENCHMARK(Ray);

static void RayBare(benchmark::State &state) {
    struct Collector final : b2RayCastCallback {
        float ReportFixture(b2Fixture *fixture, const b2Vec2 &, const b2Vec2 &, float) override {
            hits.push_back(fixture);
            // Tells Box2D to go on without shortening the ray, so that farther bodies are
            // collected too.
            return -1;
        }
        std::vector<b2Fixture *> hits;
    } collector;
    const auto world = MakeBare();
    for (auto _ : state) {
        collector.hits.clear();
        world->RayCast(&collector, {30, 20}, {30.1f, 0.1f});
    }
}
BENCHMARK(RayBare);

static PyObject *Global(const char *name) {
    static PyObject *const globals = [] {
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        CreateScriptModule();
        PyRun_SimpleString("from physics2d import *\ndef hear(a, b): pass\n"
                           "s, a, b = scene(), object(SPHERE, 1), object(SPHERE, 1)\ns.collided_callback = hear");
        return PyModule_GetDict(PyImport_AddModule("__main__"));
    }();
    return PyDict_GetItemString(globals, name);
}

static void Callback(benchmark::State &state) {
    // The pointer is volatile and read again in each round, so the compiler can't resolve the
    // virtual call in advance.
    IPhyScene2D::IColCallback *volatile scene = &python::Instance<PyPhyScene2D>::Of(Global("s"));
    IPhyObject2D &a = *python::Instance<PyPhyObject2D>::Of(Global("a")).Get();
    IPhyObject2D &b = *python::Instance<PyPhyObject2D>::Of(Global("b")).Get();
    for (auto _ : state) scene->OnContact(a, b);
}
BENCHMARK(Callback);

static void CallbackBare(benchmark::State &state) {
    PyObject *function = Global("hear"), *a = Global("a"), *b = Global("b");
    // Take owns the result and releases it in each round, while the borrowed arguments stay alive
    // through the script's globals.
    for (auto _ : state) python::Ref::Take(PyObject_CallFunctionObjArgs(function, a, b, nullptr));
}
BENCHMARK(CallbackBare);
