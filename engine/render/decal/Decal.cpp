#include "engine/render/decal/Decal.h"

#include "engine/render/IRenderer.h"
#include "engine/render/decal/DecalShared.h"
#include "engine/render/pipeline/ISceneContext.h"

namespace kivo::render {

namespace {

// Moves a decal toward the viewer, to avoid z-fighting with the triangles that it lies on.
constexpr float kDepthBias = -0.000004f;

} // namespace

Decal::Decal(IRenderer &renderer, ITexture *texture) : renderer_(renderer), texture_(Hold(texture)) {
    SetTechnique(nullptr);
}

void Decal::SetUVRect(const math3d::Vector2 &uvMin, const math3d::Vector2 &uvMax) {
    uvMin_ = uvMin;
    uvMax_ = uvMax;
}

void Decal::ComputeTexCoords(std::span<DecalVertex> vertices) const {
    const math3d::Matrix &view = camera_.GetViewMatrix();
    for (DecalVertex &vertex : vertices) {
        const math3d::Vector3 seen = Transformed({vertex.x, vertex.y, vertex.z}, view),
                              clip = Transformed(seen, camera_.GetProjectionMatrix());
        // Clip space goes from -1 to 1 with y up, a texture from 0 to 1 with v down.
        vertex.u = uvMin_.x + (uvMax_.x - uvMin_.x) * (0.5f + clip.x / 2);
        vertex.v = uvMin_.y + (uvMax_.y - uvMin_.y) * (0.5f - clip.y / 2);
    }
}

IRenderGeometry &Decal::AddGeometry(const math3d::Matrix &world, IVertexSource *source) {
    if (used_ == contexts_.size()) contexts_.push_back(renderer_.CreateRenderContext());
    IRenderContext &context = *contexts_[used_++];
    SetDrawState(context, blendPreset_);
    context.SetSortLayer(uint8_t(layer::Transparent + renderLevel_));
    context.SetTexture(0, texture_.get());
    context.SetWorldMatrix(world);
    context.SetSource(source);
    context.SetDepthBias(kDepthBias);
    return context.GetGeometry();
}

void Decal::Draw(ISceneContext &scene) {
    if (!visible_) return;
    for (const auto &context : GetBatch()) {
        context->SetMatrixSlot(0, nullptr);
        context->SetColor(math3d::Color32(uint32_t(drawTag_)));
        scene.AddRenderContext(*context);
    }
}

void Decal::SetTechnique(ITechnique *technique) {
    technique_ = Hold(technique ? technique : DecalShared::Instance().GetTechnique(renderer_));
    material_ = technique_ ? renderer_.CreateMaterialFromTechnique(*technique_) : nullptr;
    if (material_) material_->SetCullBack(false);
    for (const auto &context : GetBatch()) SetDrawState(*context, BlendPreset::Add);
}

void Decal::SetDrawState(IRenderContext &context, BlendPreset blend) const {
    const IStatesCache &states = renderer_.GetStatesCache();
    context.SetMaterial(material_.get());
    context.SetCullMode(fx::CullBack); // has no effect unless culling is switched on in the material
    context.SetDepthStatesShared(states.GetDepthPreset(DepthPreset::Test));
    context.SetBlendStatesShared(states.GetBlendPreset(blend));
    context.SetSamplerStatesShared(0, states.GetSamplerPreset());
}

} // namespace kivo::render
