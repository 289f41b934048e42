// Draws through the OpenGL device: what it spends of its own, with commands that only count, and beside hand-written
// OpenGL that makes the same calls, on the real driver.

#include "engine/device/IVertexFormat.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/PipelineContext.h"
#include "engine/gl/StateTracking.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2Device.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "platform/Window.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

namespace {

using namespace kivo;
using namespace kivo::device;

constexpr int kDraws = 10000;
constexpr uint32_t kTextures = 16;

uint64_t g_calls = 0;

template <auto *command>
struct Counted;
template <class Result, class... Arguments, Result (**command)(Arguments...)>
struct Counted<command> {
    static Result Run(Arguments...) {
        ++g_calls;
        return Result();
    }
};

template <auto *...commands>
class CountedCommands {
public:
    // Below the tracking, which stays as it is in a game.
    CountedCommands() { Swap(); }
    ~CountedCommands() { Swap(); }

private:
    void Swap() {
        gl::EnableStateTracking(false);
        std::apply([&](auto &...others) { (std::swap(*commands, others), ...); }, others_);
        gl::EnableStateTracking(true);
    }
    std::tuple<std::remove_pointer_t<decltype(commands)>...> others_{Counted<commands>::Run...};
};
using NoDriver =
    CountedCommands<&gl::glActiveTexture, &gl::glBindTexture, &gl::glBindBuffer, &gl::glBindFramebuffer,
                    &gl::glUseProgram, &gl::glEnableVertexAttribArray, &gl::glDisableVertexAttribArray,
                    &gl::glVertexAttribPointer, &gl::glUniform4fv, &gl::glUniformMatrix4fv, &gl::glTexParameteri,
                    &gl::glTexParameterf, &gl::glTexParameterfv, &gl::glEnable, &gl::glDisable, &gl::glDepthFunc,
                    &gl::glDepthMask, &gl::glColorMask, &gl::glBlendFunc, &gl::glBlendEquation, &gl::glCullFace,
                    &gl::glFrontFace, &gl::glViewport, &gl::glScissor, &gl::glDrawElements>;

class Shaders : public fx::IncludeOpener {
    bool Locate(const std::string &, const std::string &name, std::string &path) override {
        path = name;
        return true;
    }
    bool Open(const std::string &path, std::string &text) override {
        text = path == "vs" ? "uniform mat4 world; in vec3 position; in vec3 normal; in vec2 texcoord0; out vec2 uv;"
                              "void main() { gl_Position = world * vec4(position, 1); uv = texcoord0 + normal.xy; }"
                            : "uniform sampler2D picture; uniform vec4 tint; in vec2 uv; out vec4 colour;"
                              "void main() { colour = texture(picture, uv) * tint; }";
        return true;
    }
};

// A small triangle with a texture, a matrix and a colour.
struct Scene {
    Scene() {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        platform::RegisterWindowClass({.name = "Bench", .procedure = platform::DefaultWindowProc});
        SwapChainParam param{.window = platform::CreateWindow("Bench", "", 0, {0, 0, 16, 16}), .depthBits = 24};
        if (!device.Initialize(param)) std::abort();

        auto names = std::make_shared<fx::PipelineContext>();
        names->attributes = {{0, "position"}, {2, "normal"}, {11, "texcoord0"}};
        fx::EffectCompiler compiler;
        compiler.SetOpener(std::make_shared<Shaders>());
        effect = compiler.Compile("texture picture; matrix4 world; float4 tint; SamplerTexture[0] = picture;"
                                  "technique { pass { RS_ZTest = true; RS_ZWritable = true; RS_Blend = false; "
                                  "SS_MinFilter[0] = FilterLinear; SS_MagFilter[0] = FilterLinear;"
                                  "VertexShader = \"vs\" vs main; PixelShader = \"ps\" ps main; } }",
                                  0, &device, names);
        world = effect->GetParamFloatData(effect->FindParam("world"));

        rm::ResourceManager &resources = rm::ResourceManager::Instance();
        for (auto &texture : textures)
            texture = resources.CreateResource(rm::TextureDesc{.width = 4, .height = 4, .format = image::PF_A8R8G8B8});
        const float vertices[64][8] = {{0, 0, 0}, {.01f, 0, 0}, {0, .01f, 0}};
        const uint16_t indices[] = {0, 1, 2};
        const SharedAssignment layout = GetPosNormalTexStreamAssignment();
        draw = std::make_shared<DrawIndiceParam>();
        draw->format = device.CreateVertexFormat(*layout);
        draw->slots = std::make_shared<BufferSlots>(*layout);
        draw->slots->SetBuffer(0, resources.CreateResource(rm::VertexBufferDesc{sizeof vertices, vertices}));
        draw->indexBuffer =
            resources.CreateResource(rm::IndexBufferDesc{rm::IndexType::Bits16, sizeof indices, indices});
        draw->primitiveCount = 1;
        device.BeginRender();
        DrawOne(0);
    }

    void DrawOne(int number) {
        world[0] = float(number);
        effect->SetParamData(1, textures[uint32_t(number) % kTextures]);
        effect->ApplyPass(1, 1, &device);
        device.Draw(draw);
    }

    GLES2Device device;
    std::shared_ptr<fx::Effect> effect;
    float *world;
    std::array<std::shared_ptr<rm::KVResource>, kTextures> textures;
    std::shared_ptr<DrawIndiceParam> draw;
};

Scene &GetScene() {
    static Scene &scene = *new Scene;
    return scene;
}

void ReportCalls(benchmark::State &state) {
    state.counters["calls"] = benchmark::Counter(double(g_calls), benchmark::Counter::kAvgIterations);
}

void UnchangedDraw(benchmark::State &state) {
    Scene &scene = GetScene();
    NoDriver commands;
    scene.DrawOne(0);
    g_calls = 0;
    for (auto _ : state) scene.device.Draw(scene.draw);
    ReportCalls(state);
}
BENCHMARK(UnchangedDraw);

void UnchangedPassAndDraw(benchmark::State &state) {
    Scene &scene = GetScene();
    NoDriver commands;
    scene.DrawOne(0);
    g_calls = 0;
    for (auto _ : state) scene.DrawOne(0);
    ReportCalls(state);
}
BENCHMARK(UnchangedPassAndDraw);

void ChangingDraws(benchmark::State &state) {
    Scene &scene = GetScene();
    for (auto _ : state) {
        for (int i = 0; i < kDraws; ++i) scene.DrawOne(i);
        gl::glFinish();
    }
}
BENCHMARK(ChangingDraws)->Unit(benchmark::kMillisecond);

void HandWrittenDraws(benchmark::State &state) {
    Scene &scene = GetScene();
    scene.DrawOne(0); // all that does not change is bound
    gl::GLint program = 0;
    gl::glGetIntegerv(gl::GL_CURRENT_PROGRAM, &program);
    const gl::GLint world = gl::glGetUniformLocation(gl::GLuint(program), "world");
    gl::GLuint names[kTextures];
    for (uint32_t i = 0; i < kTextures; ++i)
        names[i] = static_cast<GLES2Texture &>(scene.textures[i]->GetImpl()).GetName();
    const std::byte *indices =
        static_cast<GLES2IndexBuffer &>(scene.draw->indexBuffer->GetImpl()).GetHolder()->GetBase();
    for (auto _ : state) {
        for (int i = 0; i < kDraws; ++i) {
            scene.world[0] = float(i);
            gl::glUniformMatrix4fv(world, 1, false, scene.world);
            gl::glBindTexture(gl::GL_TEXTURE_2D, names[uint32_t(i) % kTextures]);
            gl::glDrawElements(gl::GL_TRIANGLES, 3, gl::GL_UNSIGNED_SHORT, indices);
        }
        gl::glFinish();
    }
}
BENCHMARK(HandWrittenDraws)->Unit(benchmark::kMillisecond);

} // namespace
