// What an object costs in each render pass, compared with drawing it in the forward pass. The OpenGL commands only
// count calls. Shadows are also measured on the real driver, compared with hand-written OpenGL that makes the same
// calls.

#include "bench/NoDriver.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "tests/engine/render/Yard.h"
#include "tests/support/heap/HeapCalls.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

using namespace kivo;
using namespace kivo::render;

// Runs whole frames over a crowd of 10,000 tiny squares and reports the time per draw call, the
// heap allocations and the OpenGL calls of a frame. main builds one shared Crowd and registers its
// frame methods; Measure warms each one up, replaces the driver with counting commands unless told
// otherwise, and times it. Since the benchmarks share the Crowd, one that changes its lighting
// mode, sort layer or stage sets it back afterwards.
constexpr int kObjects = 10000, kMaterials = 200, kFewCasters = 1000;

// The objects are too small to cover a pixel.
struct Crowd : Yard {
    Crowd() : Yard("EnableShadowMap='true' EnableDepthShadow='true'") {
        std::vector<MaterialPtr> materials;
        for (uint32_t i = 0; i < kMaterials; ++i) materials.push_back(Surface(i));
        std::mt19937 random(1);
        for (int i = 0; i < kObjects; ++i) {
            // With a random one of 200 materials, neighbours seldom share theirs, so drawing in
            // the order of adding has to switch often. The fixed seed gives the same crowd in each
            // run.
            IRenderContext &context = Square(materials[random() % kMaterials], 0);
            context.SetWorldMatrix(places.emplace_back(Place(float(i) / kObjects, 0, 1e-5f)));
            context.SetLightUsage(&scene->GetLightUsage());
            objects.push_back(&context);
        }
        sun.SetShadowQuality(0);
        sun.EnableShadow(true);
    }

    // fill runs after Reset and before Render, so what it adds is drawn in this same frame.
    void RunFrame(const auto &fill) {
        renderer.BeginFrame();
        scene->Reset();
        renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
        fill();
        renderer.Render();
        renderer.FinishFrame();
        renderer.EndRender();
    }
    void Forward(std::span<IRenderContext *const> some) {
        RunFrame([&] {
            for (IRenderContext *object : some) scene->AddRenderContext(*object);
        });
    }
    void Cast(std::span<IRenderContext *const> some) {
        RunFrame([&] { OfferCasters(sun, some); });
    }

    // Runs inside a frame, right after one caster was drawn, so that the shadow map, the program and the vertices are
    // still bound.
    void CastByHand(std::span<IRenderContext *const> some) {
        struct Step : ICustomStep {
            void Render() override { run(); }
            std::function<void()> run;
        };
        // run captures locals by reference, while the step is static and outlives them. So run may
        // be called only during the RunFrame below, and each call of CastByHand has to set it
        // anew.
        static const auto step = std::make_shared<Step>();
        step->run = [&] {
            OfferCasters(sun, some.first(1));
            ShadowMapMgr::Instance().RenderShadowMaps();
            gl::GLint program = 0;
            gl::glGetIntegerv(gl::GL_CURRENT_PROGRAM, &program);
            const gl::GLint world = gl::glGetUniformLocation(gl::GLuint(program), "world");
            const gl::GLint toClip = gl::glGetUniformLocation(gl::GLuint(program), "wvp");
            const Matrix &toMap = static_cast<LightBase &>(sun).GetLightMatrix0();
            // The engine has drawn the first caster, so 1000 casters leave 999 for this loop. At
            // least one caster is needed, because size() - 1 would wrap around for an empty span.
            for (const Matrix &transform : std::span(places).subspan(1, some.size() - 1)) {
                Matrix product;
                Multiply(transform, toMap, product);
                gl::glUniformMatrix4fv(world, 1, false, transform.m[0]);
                gl::glUniformMatrix4fv(toClip, 1, false, product.m[0]);
                // Six indices are the two triangles of a square, read from the start of the index
                // buffer that is still bound.
                gl::glDrawElements(gl::GL_TRIANGLES, 6, gl::GL_UNSIGNED_SHORT, nullptr);
            }
        };
        RunFrame([&] { renderer.AddCustomStep(step); });
    }

    // Gives each object its own parameter table, as models have.
    void Register(ext::Kind kind, std::span<IRenderContext *const> some) {
        IExtTechnique *technique = renderer.GetExtTechnique(kind, CapsCheck::None);
        // Tables are cloned until there is one per object, and then kept by kind. So the warm-up
        // frames in Measure pay for the clones, and the timed frames reuse them.
        std::vector<ParamTablePtr> &own = tables[kind];
        while (own.size() < some.size()) own.push_back(technique->GetParamTable()->Clone());
        RunFrame([&] {
            scene->SetExtTechnique(technique);
            for (size_t i = 0; i < some.size(); ++i) {
                scene->SetTransform(places[i]);
                scene->SetExtObject(own[i].get());
                scene->AddExtRenderContext(*some[i], nullptr, true);
            }
        });
    }

    // Changes the renderer's mode first and then gives each object a newly created technique.
    // Going back therefore takes a second call with false, which renews the techniques again.
    void SetDeferred(bool on) {
        renderer.EnableDeferredLighting(on);
        for (IRenderContext *object : objects)
            object->SetEffectTechnique(renderer.CreateDeferredTechnique(*object->GetMaterial()).get());
    }

    ILightBase &sun = AddSun({0, -1, 1});
    std::vector<IRenderContext *> objects;
    // places[i] is the transform of objects[i]. The constructor fills both together, and Register
    // and CastByHand rely on equal indices, with their span starting at the first object.
    std::vector<Matrix> places;
    std::map<ext::Kind, std::vector<ParamTablePtr>> tables;
};

std::unique_ptr<Crowd> g_crowd;
using Frame = std::function<void(std::span<IRenderContext *const>)>;

void Measure(benchmark::State &state, const Frame &frame, bool withDriver) {
    const std::span some = std::span(g_crowd->objects).first(size_t(state.range()));
    // Two untimed frames on the real driver come first, so that work done on first use stays out
    // of the result.
    for (int warming = 0; warming < 2; ++warming) frame(some);
    std::optional<bench::NoDriver> commands;
    if (!withDriver) commands.emplace();
    // Read after NoDriver is set up, so that allocations made by that are left out.
    const size_t heapCalls = tests::heapCalls;
    bench::t_calls = 0;
    for (auto _ : state) frame(some);
    const auto allocations = double(tests::heapCalls - heapCalls);
    using Counter = benchmark::Counter;
    state.counters["allocations"] = Counter(allocations, Counter::kAvgIterations);
    state.counters["calls"] = Counter(double(bench::t_calls), Counter::kAvgIterations);
    // Turns the draw calls of the last frame into a time per call: 10,000 calls in 2 ms give 200
    // ns. This assumes that each timed frame draws the same number.
    state.counters["draw"] = Counter(g_frameCounters.drawCalls, Counter::kIsIterationInvariantRate | Counter::kInvert);
}

auto *Register(const std::string &name, Frame frame, bool withDriver = false) {
    return benchmark::RegisterBenchmark(name.c_str(), Measure, frame, withDriver)->Unit(benchmark::kMicrosecond);
}

void Deferred(benchmark::State &state) {
    g_crowd->SetDeferred(true);
    Measure(state, std::bind_front(&Crowd::Forward, g_crowd.get()), false);
    g_crowd->SetDeferred(false);
}

// Draws objects in the order in which they were added, as records are drawn. So the material changes almost every time.
void ForwardUnsorted(benchmark::State &state) {
    for (IRenderContext *object : g_crowd->objects) object->SetSortLayer(layer::AlphaTest);
    Measure(state, std::bind_front(&Crowd::Forward, g_crowd.get()), false);
    for (IRenderContext *object : g_crowd->objects) object->SetSortLayer(layer::Opaque);
}

struct Technique {
    const char *name;
    ext::Kind kind;
    const char *stage = "";
};
constexpr Technique kTechniques[] = {{"Outline", ext::Outline},
                                     {"SmoothOutline", ext::SmoothOutline, "smooth_outline"},
                                     {"Glow", ext::Glow, "glow"},
                                     {"XRay", ext::XRay},
                                     {"Emphasize", ext::Emphasize},
                                     {"Bloom", ext::Bloom, "bloom"},
                                     {"Reflect", ext::Reflect},
                                     {"ShadowOnPlane", ext::ShadowOnPlane},
                                     {"ShadowOnPlaneShader", ext::ShadowOnPlaneShader}};

// The counter "draw" is the time per draw call. A record may have several: an outline has five.
void Records(benchmark::State &state, const Technique &technique) {
    // Comes before Measure, so that the warm-up frames already run with the stage switched on.
    g_crowd->Switch(technique.stage);
    Measure(state, std::bind_front(&Crowd::Register, g_crowd.get(), technique.kind), false);
    g_crowd->Switch(technique.stage, false);
}

} // namespace

int main(int argc, char **argv) {
    benchmark::Initialize(&argc, argv);
    // The crowd must exist before the lines below, which bind its raw pointer into the frames.
    g_crowd = std::make_unique<Crowd>();
    Crowd *crowd = g_crowd.get();
    Register("OneDraw", std::bind_front(&Crowd::Forward, crowd))->Arg(1);
    Register("Forward", std::bind_front(&Crowd::Forward, crowd))->Arg(kObjects);
    benchmark::RegisterBenchmark("ForwardUnsorted", ForwardUnsorted)->Arg(kObjects)->Unit(benchmark::kMicrosecond);
    Register("Casters", std::bind_front(&Crowd::Cast, crowd))->Arg(kObjects);
    benchmark::RegisterBenchmark("Deferred", Deferred)->Arg(kObjects / 4)->Arg(kObjects)->Unit(benchmark::kMicrosecond);
    Register("CastersOnDriver", std::bind_front(&Crowd::Cast, crowd), true)->Arg(kFewCasters);
    Register("CastersByHand", std::bind_front(&Crowd::CastByHand, crowd), true)->Arg(kFewCasters);
    for (const Technique &technique : kTechniques)
        benchmark::RegisterBenchmark(technique.name, Records, technique)->Arg(kObjects)->Unit(benchmark::kMicrosecond);
    // Registered after the techniques and so run after them. The difference from OneDraw shows
    // what they cost a frame that no longer uses them.
    Register("OneDrawAmongIdleTechniques", std::bind_front(&Crowd::Forward, crowd))->Arg(1); // makes the same calls
    benchmark::RunSpecifiedBenchmarks();
    // Destroys the crowd while main still runs, and not among the static objects after it.
    g_crowd.reset();
}
