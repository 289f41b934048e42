/*
 * Draws a cube around the decal's volume and lets the depth and stencil tests select the pixels
 * that the shader may color. The constructor builds the mesh, the material and a render context
 * with the fixed states. The setters then change single values in the material or the context, and
 * Render submits the context with the node's current matrix.
 */
#include "engine/world/decal/PixelDecalObject.h"

#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/model/ModelStates.h"
#include "engine/world/sfx/draw/SfxSharedRes.h"

namespace kivo::world {

using namespace render;

namespace {

// Six faces with two triangles each. The mesh and the range of the render context must agree on
// it.
constexpr int32_t kTriangleCount = 12;

PrimitivesPtr CreateCube() {
    // Indices into kBoxCorners, in order around each face.
    constexpr uint8_t kFaces[6][4] = {{0, 1, 2, 3}, {5, 4, 7, 6}, {4, 0, 3, 7},
                                      {1, 5, 6, 2}, {1, 0, 4, 5}, {6, 7, 3, 2}};
    PrimitivesPtr cube = CreatePrimitives(PrimitiveKind::TriangleList, MaskPosition | MaskColor);
    if (!cube || !cube->Create(kTriangleCount, -1)) return nullptr;
    const auto at = [](uint8_t corner) { return kBoxCorners[corner] * 0.5f; };
    for (int32_t triangle = 0; const auto &[a, b, c, d] : kFaces) {
        // Splits the face along the diagonal from a to c: {0, 1, 2, 3} becomes 0, 1, 2 and 0, 2,
        // 3.
        cube->SetTriangle(triangle++, at(a), at(b), at(c), 0xFFFFFFFF);
        cube->SetTriangle(triangle++, at(a), at(c), at(d), 0xFFFFFFFF);
    }
    cube->UnlockStreamVertices(0);
    return cube;
}

} // namespace

PixelDecalObject::PixelDecalObject(ITexture *texture) : cube_(CreateCube()) {
    IRenderer &renderer = *common::g_interfaces.renderer;
    material_ = renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByFile("shader\\decal.fx", "TShader"));
    context_ = renderer.CreateRenderContext();
    // Without a cube there is no source, but Render returns early then and does not submit the
    // context.
    context_->SetSource(cube_ ? cube_->GetVertexBuffer() : nullptr);
    context_->SetRange({.primitiveCount = kTriangleCount});
    context_->SetMaterial(material_.get());
    context_->SetSortLayer(layer::Transparent);
    // These setters write to material_ and context_, so both must exist by now.
    SetTexture(texture);
    SetUV({0, 0}, {1, 1});
    SetBlendMode(0);

    // Wherever the camera is, only the far side of the cube is behind a surface in the cube.
    constexpr DepthDesc kBehind{.func = fx::CmpGreater, .write = false};
    // Mask and reference value are both kNoDecals, so a pixel passes if that bit is not set in the
    // stencil buffer. Other bits have no influence.
    constexpr StencilDesc kUnmarked{
        .front = {.readMask = ModelStencil::kNoDecals, .test = true, .func = fx::CmpNotEqual}};
    // Both sides of the cube are rasterized, because the depth test makes the choice between them.
    context_->SetCullMode(fx::CullNone);
    context_->SetDepthStates(&kBehind);
    context_->SetStencilStates(&kUnmarked);
    context_->SetStencilRef(ModelStencil::kNoDecals);
}

void PixelDecalObject::SetDrawnColor(math3d::Color32 color) {
    material_->GetParamTable()->SetVector4("DecalColor", math3d::ToChannels(color).data());
}

void PixelDecalObject::SetUV(const math3d::Vector2 &uv1, const math3d::Vector2 &uv2) {
    uv1_ = uv1;
    uv2_ = uv2;
    // Packed by axis, not by corner: (0, 0.5) and (0.25, 1) are sent as 0, 0.25, 0.5, 1.
    material_->GetParamTable()->SetVector4("TextureTransform0", std::array{uv1.x, uv2.x, uv1.y, uv2.y}.data());
}

void PixelDecalObject::SetBlendMode(uint32_t mode) { ApplySfxBlendMode(mode, *context_, *material_); }

void PixelDecalObject::Render(ISceneContext &context, RenderPass pass) {
    if (!isEnabled_ || pass != RenderPass::Transparent || !cube_) return;
    RenderDebugBox();
    // Read at each draw, so this kind of decal does not need to react to moves of its node.
    context_->SetWorldMatrix(GetSpaceNode()->GetWorldMatrix());
    context.AddRenderContext(*context_);
}

} // namespace kivo::world
