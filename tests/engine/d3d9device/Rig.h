/*
 * Gives the device tests a headless device, a captured log and short ways to draw quads and read
 * the window back. A test usually passes a function to Show, which resets the states, runs it and
 * returns the picture as letters. Inside, the drawing functions compile a small effect with Fill,
 * build a strip of four vertices with MakeDraw and submit it. The same expressions run as HLSL or
 * GLSL, so a test can compare Direct3D with OpenGL.
 */
#pragma once

#include "engine/device/IVertexFormat.h"
#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "platform/d3d9/Device.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/headless/HeadlessDevice.h"

#include <gmock/gmock.h>

#include <cstring>

namespace kivo::device {

using Drawing = tests::HeadlessDevice::Drawing;
using Resource = std::shared_ptr<rm::KVResource>;
using tests::Picture;
using tests::Rgb;

// In ARGB order. MakeDraw converts them to the order that the device wants in its vertices.
inline constexpr uint32_t kRed = 0xffff0000, kGreen = 0xff00ff00, kBlue = 0xff0000ff, kWhite = 0xffffffff;

// A device with a window of 16 x 8 pixels, and functions that draw rectangles. Each test must take all warnings and
// errors from the log.
class Rig {
public:
    // The vertex shader below has these sizes built in. Clip space is 2 units wide and high, so
    // half a pixel is 1 / 16 across and 1 / 8 down. Change them together.
    static constexpr uint32_t kWidth = 16, kHeight = 8;

    // Goes to the buffer as it is, so the order and sizes of the fields must match the stream
    // layout used in MakeDraw. A vertex has 24 bytes.
    struct Vertex {
        float x, y, z;
        uint32_t color;
        float u, v;
    };
    // From -1, -1 at the bottom left. It runs counter-clockwise, unless its edges are swapped.
    struct Quad {
        // Swapping left with right, or top with bottom, makes it clockwise. Swapping both pairs
        // makes it counter-clockwise again.
        float left = -1, top = 1, right = 1, bottom = -1;
        // In Direct3D's range from 0 to 1. The OpenGL shader in Fill converts it.
        float depth = 0.5f;
        uint32_t color = kWhite;
    };

    // Drops what was logged while the device started, so tests only see their own messages.
    explicit Rig(Drawing drawing = Drawing::Direct3D9) : gpu(kWidth, kHeight, drawing) { log.Clear(); }
    // A warning that no test expected fails the test here.
    ~Rig() { EXPECT_EQ(TakeWarnings(), ""); }

    static rm::ResourceManager &Resources() { return rm::ResourceManager::Instance(); }

    // Empties the whole log, including the lines it does not return. A second call in a row
    // returns an empty string.
    std::string TakeWarnings() {
        std::string text;
        for (const auto &line : log.Lines())
            if (line.text.starts_with("[ERROR]") || line.text.starts_with("[WARNING]")) text += line.text + "\n";
        log.Clear();
        return text;
    }

    // Moves all by half a pixel of the window, as 2D code does.
    static constexpr char kVertexShader[] =
        "struct Vertex { float4 position : POSITION; float4 color : COLOR0; float2 uv : TEXCOORD0; };"
        "Vertex main(Vertex v) { v.position.xy += float2(-1.0 / 16, 1.0 / 8); return v; }";

    // Fills an area with an HLSL expression that can use `color`, `uv`, and the globals. On OpenGL, the expression may
    // only use what both languages have in common.
    std::shared_ptr<fx::Effect> Fill(const std::string &expression, const std::string &globals = "",
                                     const std::string &declarations = "", const std::string &states = "") {
        if (gpu->GetDeviceKind() == DeviceKind::Direct3D9)
            return gpu.Compile({kVertexShader,
                                globals +
                                    "\nfloat4 main(float2 uv : TEXCOORD0, float4 color : COLOR0) : COLOR { return " +
                                    expression + "; }",
                                declarations, states});
        // OpenGL clips depth from -1 to 1, so 0.5 has to become 0. The macro lets expressions
        // written with tex2D compile as GLSL. The globals are put directly before the next
        // declaration, so they need their own semicolons.
        return gpu.Compile({"in vec3 position; in vec4 diffuse; in vec2 texcoord0; out vec4 color; out vec2 uv;"
                            "void main() { gl_Position = vec4(position.xy, position.z * 2 - 1, 1);"
                            "              color = diffuse; uv = texcoord0; }",
                            "#define tex2D texture\n" + globals +
                                "in vec4 color; in vec2 uv; out vec4 result; void main() { result = " + expression +
                                "; }",
                            declarations, states});
    }

    template <class Param = DrawVerticeParam>
    std::shared_ptr<Param> MakeDraw(const Quad &quad) {
        const uint32_t color = gpu->ConvertColor(quad.color);
        // The strip's triangles use vertices 0, 1, 2 and 1, 2, 3. Texture coordinates belong to
        // the named edges, so a quad with swapped edges shows its texture mirrored.
        const Vertex vertices[] = {{quad.left, quad.top, quad.depth, color, 0, 0},
                                   {quad.left, quad.bottom, quad.depth, color, 0, 1},
                                   {quad.right, quad.top, quad.depth, color, 1, 0},
                                   {quad.right, quad.bottom, quad.depth, color, 1, 1}};
        // The format and the slots are made from the same layout, so they cannot disagree.
        const SharedAssignment layout = GetPosColorTexStreamAssignment();
        auto draw = std::make_shared<Param>();
        draw->format = gpu->CreateVertexFormat(*layout);
        draw->slots = std::make_shared<BufferSlots>(*layout);
        draw->slots->SetBuffer(0, Resources().CreateResource(rm::VertexBufferDesc{sizeof vertices, vertices}));
        draw->primitiveType = PrimitiveType::TriangleStrip;
        draw->primitiveCount = 2;
        return draw;
    }

    void Draw(fx::Effect &effect, const Quad &quad) {
        gpu.Use(effect);
        gpu->Draw(MakeDraw(quad));
    }
    void Draw(fx::Effect &effect) { Draw(effect, {}); }
    // Draws the quad in its color, with the current states of the device.
    void Draw(const Quad &quad) {
        UsePlain();
        gpu->Draw(MakeDraw(quad));
    }
    void UsePlain() {
        // Compiled at the first use and kept for the rest of the test.
        if (!plain_) plain_ = Fill("color");
        gpu->SetPipeline(plain_->GetPass(1, 1)->GetPipeline());
    }

    // Draws the texture over the whole window, one texel per pixel.
    void DrawTexture(const Resource &texture, const std::string &expression = "tex2D(picture, uv)",
                     const std::string &type = "sampler2D") {
        // Without the depth test, the texture covers whatever was drawn before. The nearest filter
        // keeps texels from mixing at their borders, so the letters stay clear.
        const auto effect = Fill(expression, "uniform " + type + " picture;", "texture picture;",
                                 "RS_ZTest = false; SamplerTexture[0] = picture; SS_MinFilter[0] = FilterNearest;"
                                 "SS_MagFilter[0] = FilterNearest;");
        effect->SetParamData(1, texture);
        Draw(*effect);
    }
    // Further arguments are the expression and the sampler type. Those left out keep the defaults
    // of DrawTexture.
    template <class... More>
    std::string ShowTexture(const Resource &texture, More... more) {
        return Show([&] { DrawTexture(texture, more...); });
    }

    // Returns the window's content as 4 x 2 letters.
    std::string Show(const std::function<void()> &draw) {
        // Keeps the states of an earlier picture out of this one. Code that calls gpu.Show
        // directly has to do this itself.
        gpu->ResetStates();
        // Each letter stands for a square of 4 x 4 pixels.
        return gpu.Show(draw).Letters(4, 2);
    }

    static std::shared_ptr<image::Surface> MakeSurface(uint32_t width, uint32_t height, std::vector<uint32_t> pixels) {
        auto surface = std::make_shared<image::Surface>(width, height, image::PF_A8R8G8B8, 2);
        // Repeats the last color up to the full size, so {kRed} gives a plain red surface. The
        // list must not be empty.
        pixels.resize(width * height, pixels.back());
        std::memcpy(surface->GetData()->GetData(), pixels.data(), pixels.size() * 4);
        return surface;
    }
    static Resource MakeTexture(std::vector<std::shared_ptr<image::Mipmap>> levels) {
        return Resources().CreateResource(rm::TextureDesc{.levels = image::Pyramid::Create(std::move(levels), false)});
    }
    static Resource MakeTargetTexture(image::PixelFormat format = image::PF_A8R8G8B8, uint32_t width = kWidth,
                                      uint32_t height = kHeight) {
        return Resources().CreateResource(
            rm::TextureDesc{.width = width, .height = height, .format = format, .renderable = true});
    }
    static Resource SurfaceOf(const Resource &texture) { return Resources().CreateTextureSurface(texture, 0, 0); }
    static std::shared_ptr<rm::KVRenderTarget> TargetOf(const Resource &texture) {
        return Resources().CreateRenderTarget(SurfaceOf(texture), {}, {});
    }

    // Declared before the device, so it exists before the device starts and until the device is
    // gone.
    tests::CapturedLog log;
    tests::HeadlessDevice gpu;

private:
    // Declared after the device, so the effect is released first.
    std::shared_ptr<fx::Effect> plain_;
};

// Every test gets a new device, Direct3D 9 by default, and calls the functions of Rig as its own.
class RigTest : public testing::Test, public Rig {};

} // namespace kivo::device
