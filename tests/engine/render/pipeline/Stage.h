#pragma once

#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/rm/ResourceManager.h"
#include "tests/engine/render/RendererRig.h"

namespace kivo::render {

using tests::Picture;
using tests::Rgb;

inline constexpr uint32_t kRed = 0xffff0000, kGreen = 0xff00ff00, kBlue = 0xff0000ff, kWhite = 0xffffffff;

// A square whose lower left corner is at x, 0, z. It is `width` wide and 1 high.
inline math3d::Matrix Place(float x, float z = 10, float width = 1) {
    return {{{width, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, 0, z, 1}}};
}

// A scene whose camera shows four squares side by side, from x = 0 to 4 and z = 1 to 100. Letters(4, 1) returns their
// colors.
class Stage : public RendererRig {
public:
    explicit Stage(const std::string &settings = {}, int32_t width = 64, int32_t height = 16,
                   Renderer &used = Renderer::Instance(), int32_t samples = 0)
        : RendererRig(width, height, settings, used, samples), square_(MakeSquare()) {
        math3d::Matrix transform;
        transform.MakeTranslation(2, 0.5f, 0);
        camera->SetOrtho(4, 1, 1, 100);
        camera->SetWorldMatrix(transform);
        scene->SetCamera(camera.get());
    }

    // The stage owns the square.
    IRenderContext &Square(uint32_t color, float x, float z = 10, float width = 1) {
        IRenderContext &context = *contexts.emplace_back(renderer.CreateRenderContext());
        context.SetSource(square_.get());
        context.SetRange({.primitiveCount = 2});
        context.SetTechnique(renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Constant).get());
        context.SetColor(color);
        context.SetWorldMatrix(Place(x, z, width));
        return context;
    }
    IRenderContext &Square(const MaterialPtr &material, float x, float z = 10, float width = 1) {
        IRenderContext &context = Square(kWhite, x, z, width);
        context.SetMaterial(material.get());
        return context;
    }

    // A material with the engine's lit surface.
    MaterialPtr Surface(uint32_t color, std::initializer_list<std::pair<const char *, const char *>> macros = {}) {
        const ShaderMacroPtr set = renderer.CreateShaderMacro();
        for (auto [name, value] : macros) set->AddMacro(name, value);
        MaterialPtr material = renderer.CreateMaterialFromTechnique(
            *renderer.CreateTechniqueByName("common\\shader\\model.fx::TShader", set.get()));
        const float channels[] = {float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255,
                                  float(color & 255) / 255, 1};
        material->GetParamTable()->SetVector4(ShaderSemantic::DiffuseMtl, channels);
        return material;
    }

    // Adds a render step with all squares, in the order of their creation.
    void Queue(StepType type = StepType::Forward, TargetId target = kBackBuffer,
               const IRenderCommand *commands = nullptr) {
        scene->Reset();
        renderer.AddRenderStep(type, target, scene.get(), commands);
        for (const auto &context : contexts) renderer.SubmitRenderContext(*context);
    }
    // Draws a frame without reading its pixels.
    void DrawFrame() {
        renderer.BeginFrame();
        Queue();
        renderer.Render();
        renderer.FinishFrame();
        renderer.EndRender();
    }
    std::string Letters(StepType type = StepType::Forward) {
        return Show([&] { Queue(type); }).Letters(4, 1);
    }

    const std::unique_ptr<ICameraBase> camera = renderer.CreateCamera();
    const std::unique_ptr<ISceneContext> scene = renderer.CreateSceneContext();
    std::vector<std::unique_ptr<IRenderContext>> contexts;

protected:
    // The vertices have a position, a normal, two sets of texture coordinates, four weights, and four bones.
    common::Held<IVertexBuffer> MakeVertexBuffer(std::vector<float> vertices, std::vector<uint16_t> indices) {
        using enum device::Semantic;
        device::VertexElements elements;
        for (auto [semantic, count] : {std::pair(Position, 3u),
                                       {Normal, 3},
                                       {TexCoord0, 2},
                                       {device::Semantic(uint32_t(TexCoord0) + 1), 2},
                                       {BlendWeight, 4},
                                       {BlendIndices, 4}})
            elements.Add({semantic, device::ComponentType::Float, count, false, false});
        // As large as the buffers of a normal mesh. The device keeps smaller ones in main memory.
        vertices.resize(std::max<size_t>(vertices.size(), 1024));
        indices.resize(std::max<size_t>(indices.size(), 1024));

        rm::ResourceManager &resources = rm::ResourceManager::Instance();
        common::Held<IVertexBuffer> buffer(
            renderer.CreateVertexBuffer({std::make_shared<device::StreamAssignment>(elements), true}, "square"));
        buffer->SetPrimitiveType(device::PrimitiveType::TriangleList);
        buffer->SetStream(0, resources.CreateResource(
                                 rm::VertexBufferDesc{uint32_t(vertices.size() * sizeof(float)), vertices.data()}));
        buffer->SetIndexBuffer(resources.CreateResource(
            rm::IndexBufferDesc{rm::IndexType::Bits16, uint32_t(indices.size() * sizeof(uint16_t)), indices.data()}));
        return buffer;
    }

private:
    // The vertices are clockwise, and face -z. Both sets of texture coordinates start at the top left. All vertices are
    // bound to bone 1. Vertex 4 begins a second square, two units to the right.
    common::Held<IVertexBuffer> MakeSquare() {
        std::vector<float> vertices;
        for (float x : {0, 2})
            for (auto [u, v] : {std::pair(0.f, 0.f), {1, 0}, {1, 1}, {0, 1}})
                vertices.insert(vertices.end(), {x + u, 1 - v, 0, 0, 0, -1, u, v, u, v, 1, 0, 0, 0, 1, 0, 0, 0});
        return MakeVertexBuffer(std::move(vertices), {0, 1, 2, 0, 2, 3});
    }

    const common::Held<IVertexBuffer> square_;
};

} // namespace kivo::render
