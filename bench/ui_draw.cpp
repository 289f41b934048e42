// A draw through the UI's render interface, compared with direct calls to the device. The quad has no area, so that the
// driver does as little as possible and the difference is visible.

#include "engine/fx/Effect.h"
#include "engine/fx/States.h"
#include "engine/zidaruz/hal/KivoCocosBuffers.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "engine/zidaruz/hal/KivoCocosShader.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"
#include "tests/support/headless/HeadlessDevice.h"
#include "uikit/base/Mat4.h"
#include "uikit/render/Vertices.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::zidaruz;

// Each draw sets the blending, a matrix and a texture. The argument says whether the matrix and the texture change.
struct Scene {
    // The member gpu is built before this body runs, so the device exists when install is called.
    // install has to come first here, because the next line relies on g_currentRenderer.
    Scene() {
        KivoCocosRenderer::install();
        hal::Renderer &renderer = *hal::g_currentRenderer;
        vertexShader = renderer.createShader(hal::ShaderStage::VERTEX);
        pixelShader = renderer.createShader(hal::ShaderStage::PIXEL);
        vertexShader->setSource("uniform mat4 m; in vec4 position; in vec2 texcoord0; out vec2 uv;"
                                "void main() { gl_Position = m * position; uv = texcoord0; }");
        pixelShader->setSource("uniform sampler2D t0; in vec2 uv; out vec4 c; void main() { c = texture(t0, uv); }");
        if (!renderer.queryShaderConstantInfo(vertexShader, pixelShader, &uniforms)) std::abort();
        for (auto &texture : textures) texture = renderer.createTexture(4, 4, hal::TextureFormat::A8B8G8R8, false);
        const cocos2d::V3F_C4B_T2F_Quad quad{};
        // Two triangles that share the edge between corners 1 and 2. The size passed below is in
        // bytes: 12 for six indices.
        const uint16_t order[] = {0, 1, 2, 3, 2, 1};
        indices = renderer.createIndexBuffer(order, sizeof order);
        slots = renderer.createBufferSlots(hal::VertexLayout::POSITION3_COLOR_TEXCOORD);
        slots->setVertexBuffer(0, renderer.createVertexBuffer(&quad, sizeof quad));
        // The frame is opened once and stays open, so the draws of both benchmarks go into it.
        gpu->BeginRender();
    }

    tests::HeadlessDevice gpu;
    std::shared_ptr<hal::Shader> vertexShader, pixelShader;
    std::vector<hal::Uniform> uniforms;
    std::array<std::shared_ptr<hal::Texture2D>, 2> textures;
    std::shared_ptr<hal::IndexBuffer> indices;
    std::shared_ptr<hal::BufferSlots> slots;
    cocos2d::Mat4 matrix;
};

// Built on first use and shared by both benchmarks, so they draw with the same objects. It is
// never deleted, which keeps its destructors from running at exit, when other statics may already
// be gone.
Scene &GetScene() {
    static Scene &scene = *new Scene;
    return scene;
}

void ThroughTheInterface(benchmark::State &state) {
    Scene &scene = GetScene();
    hal::Renderer &renderer = *hal::g_currentRenderer;
    const hal::BlendState blend{true, hal::BlendFactor::ONE, hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
    size_t turn = 0;
    for (auto _ : state) {
        // With the argument 1 this switches between 1 and 0 in each iteration, with 0 it stays at
        // 0. The value picks the texture and goes into the matrix.
        turn ^= size_t(state.range(0));
        scene.matrix.m[0] = float(turn);
        renderer.getRenderStates()->setBlendState(&blend);
        renderer.setShaderConstant(scene.vertexShader, scene.pixelShader, &scene.uniforms[0], &scene.matrix, 64);
        scene.textures[turn]->bind(0);
        renderer.drawIndexedPrimitives(hal::PrimitiveType::TRIANGLES, scene.slots, scene.indices, 0, 2);
    }
}
BENCHMARK(ThroughTheInterface)->Arg(0)->Arg(1);

// Draws the same quad as ThroughTheInterface, but fetches the effect, the address of the matrix,
// the draw and the sampler states once before the loop. The difference between the two shows what
// the interface adds to each draw.
void Directly(benchmark::State &state) {
    Scene &scene = GetScene();
    device::KivoDevice &device = *scene.gpu;
    fx::Effect &effect = *static_cast<KivoCocosShader &>(*scene.vertexShader)
                              .compile(static_cast<KivoCocosShader &>(*scene.pixelShader));
    void *constant = effect.GetParamData(1);
    // A copy of its own, so that changing primitiveCount doesn't touch the description that the
    // buffer slots returned.
    const auto draw = static_cast<KivoCocosBufferSlots &>(*scene.slots)
                          .describeDraw(static_cast<KivoCocosIndexBuffer &>(*scene.indices), 0)
                          ->Clone();
    draw->primitiveCount = 2;
    const uint32_t ids[] = {fx::SS_MinFilter, fx::SS_MagFilter, fx::SS_MipFilter, fx::SS_AddressU, fx::SS_AddressV};
    const auto sampler = fx::MakeStates(ids, std::size(ids), fx::StateKind::Sampler);
    // Only the first three ids, the filters, become linear; the two address modes keep what
    // MakeStates gave them.
    for (uint32_t id : std::span(ids, 3)) fx::SetState(sampler.get(), id, fx::FilterLinear);
    size_t turn = 0;
    for (auto _ : state) {
        turn ^= size_t(state.range(0));
        scene.matrix.m[0] = float(turn);
        // The device's terms for the blending in ThroughTheInterface: ONE and ONE_MINUS_SRC_ALPHA,
        // added, with no separate factors for alpha.
        device.ApplyRenderState(fx::RS_BlendSeparateAlpha, false);
        device.ApplyRenderState(fx::RS_Blend, true);
        device.ApplyRenderState(fx::RS_BlendSrcFactor, fx::FactorOne);
        device.ApplyRenderState(fx::RS_BlendDstFactor, fx::FactorInvSrcAlpha);
        device.ApplyRenderState(fx::RS_BlendOp, fx::BlendAdd);
        // The matrix has to be in the effect's storage before the pass is applied and the draw is
        // made.
        std::memcpy(constant, &scene.matrix, 64);
        device.SetTexture(0, static_cast<KivoCocosTexture2D &>(*scene.textures[turn]).getResource());
        device.SetSamplerStateBlock(0, sampler.get());
        effect.ApplyPass(1, 1, &device);
        device.Draw(draw);
    }
}
BENCHMARK(Directly)->Arg(0)->Arg(1);

} // namespace
