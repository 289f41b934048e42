#pragma once

#include "engine/device/IVertexFormat.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/PipelineContext.h"
#include "engine/gles2device/GLES2DeviceWrapper.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "platform/Window.h"
#include "tests/engine/fx/support/FxTestSupport.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/headless/HeadlessDevice.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

namespace kivo::device {

// The device with a window of 64 x 32 pixels. Compiles effects from source text.
class DeviceFixture : public testing::Test {
protected:
    static constexpr uint32_t kWidth = 64, kHeight = 32;

    struct Vertex {
        float x, y; // from -1, -1 at the bottom left
        float u, v; // from 0, 0 at the top left
    };
    static constexpr Vertex kQuad[] = {{-1, 1, 0, 0}, {-1, -1, 0, 1}, {1, 1, 1, 0}, {1, -1, 1, 1}}; // a strip

    enum class Drawing { AtOnce, OnRenderThread };

    explicit DeviceFixture(Drawing drawing = Drawing::AtOnce)
        : owned(drawing == Drawing::AtOnce ? std::make_unique<GLES2Device>() : std::make_unique<GLES2DeviceWrapper>()) {
        param.window = window.GetHandle();
        Start();
        log.Clear();
    }
    ~DeviceFixture() override {
        auto check = [] { EXPECT_EQ(gl::glGetError(), gl::GLenum(gl::GL_NO_ERROR)); };
        check();
        EnqueueRenderCommand("Test", check);
        device.Uninitialize();
    }

    void Start() {
        EXPECT_TRUE(device.Initialize(param));
        device.SetupThreads({});
    }

    // Compiles an effect with one pass. `states` are inserted into the pass. The vertex shader can use "position",
    // "texcoord0", and "diffuse".
    std::shared_ptr<fx::Effect> Compile(const std::string &declarations, const std::string &states,
                                        const std::string &vertexShader, const std::string &pixelShader) {
        auto opener = std::make_shared<fx::test::FakeOpener>();
        opener->files["a.vs"] = vertexShader;
        opener->files["a.ps"] = pixelShader;
        auto context = std::make_shared<fx::PipelineContext>();
        context->attributes = {{0, "position"}, {3, "diffuse"}, {11, "texcoord0"}};
        fx::EffectCompiler compiler(*device.GetDefineMap());
        compiler.SetOpener(opener);
        const std::string source = declarations + "technique { pass { RS_CullMode = CullNone; " + states +
                                   " VertexShader = \"a.vs\" vs main; PixelShader = \"a.ps\" ps main; } }";
        auto effect = compiler.Compile(source.c_str(), 0, &device, context);
        EXPECT_TRUE(effect) << Errors();
        return effect;
    }
    // An effect that fills an area. `color` is a GLSL expression that can use `uv` and the given uniforms.
    std::shared_ptr<fx::Effect> CompileFill(const std::string &color, const std::string &uniforms = "",
                                            const std::string &declarations = "", const std::string &states = "") {
        return Compile(declarations, states,
                       "in vec2 position; in vec2 texcoord0; out vec2 uv;"
                       "void main() { gl_Position = vec4(position, 0, 1); uv = texcoord0; }",
                       uniforms + "in vec2 uv; out vec4 result; void main() { result = " + color + "; }");
    }

    static std::shared_ptr<rm::KVResource> MakeVertices(const void *data, size_t size) {
        return rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{uint32_t(size), data});
    }
    static VertexElements GetVertexElements() {
        VertexElements elements;
        elements.Add({Semantic::Position, ComponentType::Float, 2, false, false});
        elements.Add({Semantic::TexCoord0, ComponentType::Float, 2, false, false});
        return elements;
    }
    template <class Param = DrawVerticeParam>
    std::shared_ptr<Param> MakeDraw(std::span<const Vertex> vertices,
                                    PrimitiveType type = PrimitiveType::TriangleStrip) {
        const StreamAssignment layout(GetVertexElements());
        auto draw = std::make_shared<Param>();
        draw->format = device.CreateVertexFormat(layout);
        draw->slots = std::make_shared<BufferSlots>(layout);
        draw->slots->SetBuffer(0, MakeVertices(vertices.data(), vertices.size_bytes()));
        draw->primitiveType = type;
        draw->primitiveCount = uint32_t(vertices.size()) - 2;
        return draw;
    }
    void Draw(fx::Effect &effect, const std::shared_ptr<DrawParam> &draw) {
        effect.ApplyPass(1, 1, &device);
        device.Draw(draw);
    }
    void DrawQuad(fx::Effect &effect) { Draw(effect, MakeDraw(kQuad)); }

    // Draws a frame on a black background, and returns the window's content.
    template <class Work>
    std::string Show(Work draw) {
        device.BeginRender();
        device.Clear(ClearColor | ClearDepth | ClearStencil, math3d::Color32(0xff000000), 1, 0);
        draw();
        const auto picture = tests::Picture::Request(device);
        device.EndRender();
        return picture->Letters(4, 2);
    }

    std::string Errors() const {
        std::string text;
        for (const auto &line : log.Lines()) text += line.text + "\n";
        return text;
    }

    tests::HeadlessWindow window{kWidth, kHeight};
    tests::CapturedLog log;
    SwapChainParam param{.depthBits = 24, .stencilBits = 8};
    const std::unique_ptr<GLES2Device> owned;
    GLES2Device &device = *owned;
};

} // namespace kivo::device
