// Draws through the OpenGL device. Measures the device's own cost, with OpenGL commands that only count calls, and the
// cost on the real driver, compared with hand-written OpenGL that makes the same calls. Also measures what a render
// thread costs the main thread and what it gains, and the same draws through Direct3D 9.

#include "bench/NoDriver.h"
#include "engine/d3d9device/D3D9Device.h"
#include "engine/device/IVertexFormat.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/Pass.h"
#include "engine/fx/PipelineContext.h"
#include "engine/gl/StateTracking.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2DeviceWrapper.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "platform/Window.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdlib>
#include <thread>

namespace {
// Each thread has its own count, so a difference taken on the main thread leaves out what a render
// thread allocates.
thread_local uint64_t t_allocations = 0;
}
// The standard array form of new forwards to this one, so arrays are counted too. Over-aligned
// types use another form and are not.
[[gnu::noinline]] void *operator new(size_t size) {
    ++t_allocations;
    return std::malloc(size);
}
// The memory came from malloc above, so both forms of delete have to give it back with free.
[[gnu::noinline]] void operator delete(void *memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void *memory, size_t) noexcept { std::free(memory); }

namespace {

using namespace kivo;
using namespace kivo::bench;
using namespace kivo::device;

constexpr int kDraws = 10000;
// Draw i uses texture i % 16, so neighbouring draws never share one, and a round of 10,000 draws
// binds each texture 625 times.
constexpr uint32_t kTextures = 16;

class Shaders : public fx::IncludeOpener {
public:
    // Accepts every name and returns it as the path, so Open() receives the names "vs" and "ps"
    // just as the effect text spells them.
    bool Locate(const std::string &, const std::string &name, std::string &path) override {
        path = name;
        return true;
    }
    bool Open(const std::string &path, std::string &text) override {
        // The language follows the current device, so one effect text compiles on all of them. The
        // device must therefore exist before anything calls this.
        if (KivoDevice::Current()->GetDeviceKind() == DeviceKind::Direct3D9) {
            text = path == "vs" ? "float4x4 world; void main(inout float4 position : POSITION, float3 normal : NORMAL,"
                                  "inout float2 uv : TEXCOORD0) { position = mul(position, world); uv += normal.xy; }"
                                : "sampler2D picture; float4 tint;"
                                  "float4 main(float2 uv : TEXCOORD0) : COLOR { return tex2D(picture, uv) * tint; }";
            return true;
        }
        // The input names must match the attribute list in Scene. Adding the normal to uv keeps
        // that input in use, as a GLSL compiler may drop an unused one. The scene's normals are
        // zero, so uv stays the same.
        text = path == "vs" ? "uniform mat4 world; in vec3 position; in vec3 normal; in vec2 texcoord0; out vec2 uv;"
                              "void main() { gl_Position = world * vec4(position, 1); uv = texcoord0 + normal.xy; }"
                            : "uniform sampler2D picture; uniform vec4 tint; in vec2 uv; out vec4 colour;"
                              "void main() { colour = texture(picture, uv) * tint; }";
        return true;
    }
};

enum class Way { AtOnce, Recorded, Direct3D9 };

std::unique_ptr<KivoDevice> MakeDevice(Way way) {
    if (way == Way::Direct3D9) return std::make_unique<D3D9Device>();
    if (way == Way::Recorded) return std::make_unique<GLES2DeviceWrapper>();
    return std::make_unique<GLES2Device>();
}

// A small triangle with a texture, a matrix and a color.
struct Scene {
    // The device has to be initialized before the effect, textures and buffers are created,
    // because all of them belong to it. The first frame is begun here too.
    explicit Scene(Way way) : way(way), owned(MakeDevice(way)) {
        // The last argument 0 keeps a video driver that the environment already names.
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        platform::RegisterWindowClass({.name = "Bench", .procedure = platform::DefaultWindowProc});
        SwapChainParam param{.window = platform::CreateWindow("Bench", "", 0, {0, 0, 16, 16}), .depthBits = 24};
        if (!device.Initialize(param)) std::abort();
        device.SetupThreads({});

        auto names = std::make_shared<fx::PipelineContext>();
        names->attributes = {{0, "position"}, {2, "normal"}, {11, "texcoord0"}};
        fx::EffectCompiler compiler;
        compiler.SetOpener(std::make_shared<Shaders>());
        // Techniques, passes and parameters are addressed by numbers from 1. DrawOne() sets the
        // texture as parameter 1, so `picture` must remain the first one declared.
        effect = compiler.Compile("texture picture; matrix4 world; float4 tint; SamplerTexture[0] = picture;"
                                  "technique { pass { RS_ZTest = true; RS_ZWritable = true; RS_Blend = false; "
                                  "SS_MinFilter[0] = FilterLinear; SS_MagFilter[0] = FilterLinear;"
                                  "VertexShader = \"vs\" vs main; PixelShader = \"ps\" ps main; } }",
                                  0, &device, names);
        // DrawOne() writes the matrix straight through this pointer, so it is valid only while the
        // effect lives.
        world = effect->GetParamFloatData(effect->FindParam("world"));

        rm::ResourceManager &resources = rm::ResourceManager::Instance();
        for (auto &texture : textures)
            texture = resources.CreateResource(rm::TextureDesc{.width = 4, .height = 4, .format = image::PF_A8R8G8B8});
        // A row is a position, a normal and a texture coordinate: 3 + 3 + 2 = 8 floats. The
        // indices use only the first three rows, and the others stay zero.
        const float vertices[64][8] = {{0, 0, 0}, {.01f, 0, 0}, {0, .01f, 0}};
        const uint16_t indices[] = {0, 1, 2};
        // The vertex format and the buffer slots must come from the same layout, or the shader
        // would read its inputs from the wrong places.
        const SharedAssignment layout = GetPosNormalTexStreamAssignment();
        draw = std::make_shared<DrawIndiceParam>();
        draw->format = device.CreateVertexFormat(*layout);
        draw->slots = std::make_shared<BufferSlots>(*layout);
        draw->slots->SetBuffer(0, resources.CreateResource(rm::VertexBufferDesc{sizeof vertices, vertices}));
        draw->indexBuffer =
            resources.CreateResource(rm::IndexBufferDesc{rm::IndexType::Bits16, sizeof indices, indices});
        draw->primitiveCount = 1;
        device.BeginRender();
        // Draws once with the real commands, so work that is done only at the first draw falls
        // outside the measurements.
        DrawOne(0);
    }

    // The number decides all that changes: DrawOne(17) writes 17 into the matrix and picks texture
    // 17 % 16 = 1. Repeating a number sets the same values again, which UnchangedPassAndDraw
    // relies on.
    void DrawOne(int number) {
        world[0] = float(number);
        effect->SetParamData(1, textures[uint32_t(number) % kTextures]);
        effect->ApplyPass(1, 1, &device);
        device.Draw(draw);
    }

    const Way way;
    // Must stay above `device`, which is bound to it during construction. Being declared before
    // the effect, textures and draw, it is also destroyed after them.
    const std::unique_ptr<KivoDevice> owned;
    KivoDevice &device = *owned;
    std::shared_ptr<fx::Effect> effect;
    float *world;
    std::array<std::shared_ptr<rm::KVResource>, kTextures> textures;
    std::shared_ptr<DrawIndiceParam> draw;
};

// Returns the scene for `way`. Only one device can exist at a time, so this replaces the last one.
Scene &GetScene(Way way = Way::AtOnce) {
    // The optional is allocated and never deleted, so no scene is torn down during static
    // destruction, when things it needs may already be gone.
    static std::optional<Scene> &scene = *new std::optional<Scene>;
    // emplace() destroys the old scene before it builds the new one, so two devices never overlap.
    // References from earlier calls are invalid after a change of `way`.
    if (!scene || scene->way != way) scene.emplace(way);
    return *scene;
}

// Divides the count by the number of iterations: 3,000 calls in 1,000 iterations give 3. The
// caller must set t_calls to zero just before its loop.
void ReportCalls(benchmark::State &state) {
    state.counters["calls"] = benchmark::Counter(double(t_calls), benchmark::Counter::kAvgIterations);
}

void UnchangedDraw(benchmark::State &state) {
    Scene &scene = GetScene();
    // Comes after GetScene(), because building a scene compiles shaders and creates textures with
    // the real commands.
    NoDriver commands;
    // Brings the device into the state of draw 0, so the loop starts with nothing left to change.
    // Its calls are dropped by the reset below.
    scene.DrawOne(0);
    t_calls = 0;
    for (auto _ : state) scene.device.Draw(scene.draw);
    ReportCalls(state);
}
BENCHMARK(UnchangedDraw);

void UnchangedPassAndDraw(benchmark::State &state) {
    Scene &scene = GetScene();
    NoDriver commands;
    scene.DrawOne(0);
    t_calls = 0;
    // Compared with UnchangedDraw, this adds setting equal parameters and applying the same pass
    // again.
    for (auto _ : state) scene.DrawOne(0);
    ReportCalls(state);
}
BENCHMARK(UnchangedPassAndDraw);

// A frame of draws that each use a different matrix and texture. The CPU time is only that of the main thread.
void OwnCostOfChangingDraws(benchmark::State &state, Way way) {
    Scene &scene = GetScene(way);
    NoDriver commands;
    const uint64_t allocations = t_allocations;
    for (auto _ : state) {
        for (int i = 0; i < kDraws; ++i) scene.DrawOne(i);
        FlushRenderCommands();
    }
    // This is the total for the whole run, not an average, so even one allocation in a million
    // draws shows up.
    state.counters["allocations"] = double(t_allocations - allocations);
    // The flags multiply kDraws by the iterations, divide by the time and invert the result, which
    // gives the time per draw. A round of 2 ms shows as 200 ns.
    state.counters["draw"] =
        benchmark::Counter(kDraws, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK_CAPTURE(OwnCostOfChangingDraws, AtOnce, Way::AtOnce)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OwnCostOfChangingDraws, Recorded, Way::Recorded)->Unit(benchmark::kMillisecond);

// Spins instead of sleeping, so the thread keeps its processor busy as real work would.
void Work(std::chrono::microseconds time) {
    for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;) {
    }
}

// Whole frames, in which the driver and the game take 10 ms each.
void FramesWithASlowDriver(benchmark::State &state, Way way) {
    constexpr int kSlowDraws = 2000;
    // Static, because the lambda below must capture nothing in order to become a plain function
    // pointer.
    constexpr static std::chrono::microseconds kDrawTime(5);
    Scene &scene = GetScene(way);
    NoDriver commands;
    // Each draw call now takes 5 µs, so the 2,000 draws of a frame cost the driver 10 ms. The
    // exchange must follow NoDriver, whose own function it saves.
    const auto counted = std::exchange(
        gl::glDrawElements, +[](gl::GLenum, gl::GLsizei, gl::GLenum, const void *) { Work(kDrawTime); });
    for (auto _ : state) {
        // The game's 10 ms. With AtOnce they add to the driver's 10 ms, so a frame takes at least
        // 20 ms. With a render thread the two can overlap and a frame can come close to 10 ms.
        Work(kSlowDraws * kDrawTime);
        scene.device.BeginRender();
        for (int i = 0; i < kSlowDraws; ++i) scene.DrawOne(i);
        scene.device.EndRender();
    }
    FlushRenderCommands();
    // Only after the flush, because until then the render thread may still have draws that should
    // be slow.
    gl::glDrawElements = counted;
}
// Real time is what counts here, since the main thread's CPU time would miss the time it spends
// waiting for the render thread.
BENCHMARK_CAPTURE(FramesWithASlowDriver, AtOnce, Way::AtOnce)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(200);
BENCHMARK_CAPTURE(FramesWithASlowDriver, Recorded, Way::Recorded)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(200);

// The CPU time of all threads in a second without commands.
void IdleRenderThread(benchmark::State &state) {
    GetScene(Way::Recorded);
    // Gets rid of commands left from building the scene or from an earlier benchmark, which would
    // count as idle cost.
    FlushRenderCommands();
    for (auto _ : state) std::this_thread::sleep_for(std::chrono::seconds(1));
}
BENCHMARK(IdleRenderThread)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(1);

// Whole frames on the real driver.
void ChangingDraws(benchmark::State &state, Way way) {
    Scene &scene = GetScene(way);
    for (auto _ : state) {
        for (int i = 0; i < kDraws; ++i) scene.DrawOne(i);
        // The scene's constructor has already begun a frame, so a round ends that one and begins
        // the next.
        scene.device.EndRender();
        scene.device.BeginRender();
    }
}
BENCHMARK_CAPTURE(ChangingDraws, OpenGL, Way::AtOnce)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ChangingDraws, Direct3D9, Way::Direct3D9)->Unit(benchmark::kMillisecond);

// Creates the scene's pipeline from HLSL, or from the bytes of a .pipe file.
void Direct3DPipeline(benchmark::State &state, bool isCached) {
    // Must come before the sources are opened, because Shaders returns HLSL only while the
    // Direct3D 9 device is the current one.
    Scene &scene = GetScene(Way::Direct3D9);
    Shaders shaders;
    auto open = [&](const char *name) {
        auto source = std::make_shared<fx::ShaderSource>(fx::ShaderSource{.entryPoint = "main"});
        shaders.Open(name, source->text);
        return source;
    };
    const auto vertex = open("vs"), pixel = open("ps");
    uint32_t size = 0;
    // Takes the bytes from the pipeline that the scene already compiled, outside the timed loop.
    const std::shared_ptr<char> file = scene.effect->GetPass(1, 1)->GetPipeline()->ToBinary(&size);
    for (auto _ : state) {
        // A new macro each time, because the compiler would reuse its last result.
        static int number = 0;
        // Both stages share one map, so the macro set below reaches both. The counter is static
        // because the library may call this function several times, and a number must not come
        // back.
        vertex->defines = pixel->defines = std::make_shared<fx::DefineMap>();
        vertex->defines->Set("NUMBER", ++number, true);
        benchmark::DoNotOptimize(isCached ? scene.device.LoadPipeline(file.get(), size, nullptr)
                                          : scene.device.CompilePipeline(vertex, pixel, nullptr));
    }
}
BENCHMARK_CAPTURE(Direct3DPipeline, Translated, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Direct3DPipeline, Cached, true)->Unit(benchmark::kMicrosecond);

void HandWrittenDraws(benchmark::State &state) {
    Scene &scene = GetScene();
    scene.DrawOne(0); // binds everything that does not change
    gl::GLint program = 0;
    // DrawOne() has left its program bound, so OpenGL itself can tell which one to use for the
    // uniform.
    gl::glGetIntegerv(gl::GL_CURRENT_PROGRAM, &program);
    const gl::GLint world = gl::glGetUniformLocation(gl::GLuint(program), "world");
    gl::GLuint names[kTextures];
    for (uint32_t i = 0; i < kTextures; ++i)
        names[i] = static_cast<GLES2Texture &>(scene.textures[i]->GetImpl()).GetName();
    // Passed to glDrawElements as the position of the indices, as they may lie within a larger
    // storage.
    const std::byte *indices =
        static_cast<GLES2IndexBuffer &>(scene.draw->indexBuffer->GetImpl()).GetStorage()->GetBase();
    for (auto _ : state) {
        // Three calls per draw, so 30,000 in a round: the matrix, the texture and the draw.
        // Everything else stays as DrawOne(0) bound it.
        for (int i = 0; i < kDraws; ++i) {
            scene.world[0] = float(i);
            gl::glUniformMatrix4fv(world, 1, false, scene.world);
            gl::glBindTexture(gl::GL_TEXTURE_2D, names[uint32_t(i) % kTextures]);
            gl::glDrawElements(gl::GL_TRIANGLES, 3, gl::GL_UNSIGNED_SHORT, indices);
        }
        // Waits until the driver has finished, so that a round pays for its own draws and leaves
        // none to the next.
        gl::glFinish();
    }
}
BENCHMARK(HandWrittenDraws)->Unit(benchmark::kMillisecond);

} // namespace
