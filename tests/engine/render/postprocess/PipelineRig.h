#pragma once

#include "engine/render/FrameCounters.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "platform/Window.h"
#include "tests/engine/render/pipeline/Stage.h"
#include "tests/support/PipelineFile.h"

namespace kivo::render {

using tests::PipelineFile;

// The stage with four squares, and the engine's post-process pipeline or a custom one.
class PipelineRig : public Stage {
public:
    static constexpr const char *kCopy = "common/pipeline/copy.fx::TShader";

    explicit PipelineRig(const std::string &settings = {}, int32_t width = 64, int32_t height = 16, int32_t samples = 0)
        : Stage(settings, width, height, Renderer::Instance(), samples) {}

    void LoadShipped() { renderer.InitPostProcess(); }
    bool Load(const PipelineFile &file) { return Load(file.Text()); }
    bool Load(const std::string &text) {
        folder.Write(PipelineFile::kPath, text);
        return renderer.ReloadPostProcess();
    }
    void Switch(std::string_view stage, bool on = true) {
        for (int32_t index : {0, 1}) renderer.SetPostProcessActive(stage, on, index);
    }
    IParamTable &Values(std::string_view stage, int32_t command = 0) {
        return *renderer.GetPostProcessMaterial(stage, command)->GetParamTable();
    }

    // Writes an effect for both shader languages, and returns the name of its technique. `color` is a GLSL expression
    // that can use the two input textures `a` and `b`. `place` computes the clip-space position from `p`.
    std::string Effect(const std::string &name, const std::string &color, const std::string &parameters = {},
                       const std::string &uniforms = {}, const std::string &place = "p") {
        folder.Write(name + ".kfx", parameters + "technique T { pass { VertexShader = \"" + name +
                                        ".vs\" vs_3_0 main; PixelShader = \"" + name + ".ps\" ps_3_0 main; } }\n");
        folder.Write(name + "_gl.vs", "#define mul(a, b) (b * a)\n" + uniforms +
                                          "in vec3 position; in vec2 texcoord0; out vec2 uv; void main() {" +
                                          "vec4 p = vec4(position, 1); uv = texcoord0; gl_Position = " + place + "; }");
        folder.Write(name + "_gl.ps", uniforms +
                                          "uniform sampler2D s0, s1; in vec2 uv; out vec4 result; void main() {" +
                                          "vec4 a = texture(s0, uv), b = texture(s1, uv); result = " + color + "; }");
        const std::string asHlsl = "#define vec2 float2\n#define vec4 float4\n#define mat4 float4x4\n" + uniforms;
        folder.Write(name + ".vs", asHlsl + "void main(inout vec4 p : POSITION, inout float2 uv : TEXCOORD0) {" +
                                       "p = vec4(p.xyz, 1); p = " + place + "; }");
        folder.Write(
            name + ".ps",
            asHlsl + "sampler2D s0 : register(s0); sampler2D s1 : register(s1);" +
                "vec4 main(float2 uv : TEXCOORD0) : COLOR { vec4 a = tex2D(s0, uv), b = tex2D(s1, uv); return " +
                color + "; }");
        return name + ".fx::T";
    }

    // A square of which only the upper half is visible.
    IRenderContext &Upper(uint32_t color, float x, float z = 10) {
        math3d::Matrix transform = Place(x, z);
        transform.m[3][1] = 0.5f;
        IRenderContext &square = Square(color, x);
        square.SetWorldMatrix(transform);
        return square;
    }
    // A square with slanted edges.
    IRenderContext &Slanted(uint32_t color, float x, float z = 10) {
        IRenderContext &square = Square(color, x);
        square.SetWorldMatrix({{{0.6f, 0.2f, 0, 0}, {-0.2f, 0.6f, 0, 0}, {0, 0, 1, 0}, {x + 0.3f, 0.1f, z, 1}}});
        return square;
    }

    Picture Frame() {
        return Show([&] { Queue(); });
    }
    void SetMode(const DeviceMode &mode) {
        platform::ResizeWindow(GetWindow(), {mode.width, mode.height});
        ASSERT_EQ(renderer.SetRenderMode(mode), 0);
    }

    PipelineTargetDesc *Find(std::string_view name) { return pipeline.FindTarget(name); }
    // Returns 0 x 0 if the target is not on the device.
    TextureSize SizeOf(std::string_view name) {
        return Find(name)->target ? Find(name)->target->GetSize() : TextureSize();
    }
    // Returns the number of render targets and textures.
    std::pair<int, size_t> CountObjects() const {
        int targets = 0;
        for (int id = 1; id < kBackBuffer; ++id) targets += renderer.HasRenderTarget(TargetId(id));
        return {targets, renderer.GetTextureNames().size()};
    }

    PostProcessPipeline &pipeline = PostProcessPipeline::Instance();
};

// Counts the pixels in which a channel differs by more than the tolerance.
inline int CountDifferences(const Picture &a, const Picture &b, int tolerance = 0) {
    int count = 0;
    for (uint32_t y = 0; y < a.GetHeight(); ++y)
        for (uint32_t x = 0; x < a.GetWidth(); ++x) count += a.At(x, y) != Rgb(b.Argb(x, y), tolerance);
    return count;
}

inline int Red(const Picture &picture, uint32_t x, uint32_t y) { return int(picture.Argb(x, y) >> 16 & 255); }

} // namespace kivo::render
