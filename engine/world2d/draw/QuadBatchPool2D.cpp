#include "engine/world2d/draw/QuadBatchPool2D.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::world2d {

using namespace render;

QuadBatchPool2D::QuadBatchPool2D(IRenderer &renderer) : renderer_(renderer) {}

QuadBatchPool2D::~QuadBatchPool2D() = default;

void QuadBatchPool2D::Init() {
    if (!quadTechnique_)
        quadTechnique_ = renderer_.GetSimpleTechnique(SimplePosition::World, SimpleColor::VertexTexture);
}

void QuadBatchPool2D::Shutdown() {
    contexts_.clear();
    used_ = 0;
    quadTechnique_.reset();
    colorTechnique_.reset();
}

IRenderContext &QuadBatchPool2D::Take() {
    if (used_ == contexts_.size()) {
        IRenderContext &context = *contexts_.emplace_back(renderer_.CreateRenderContext());
        context.SetCullMode(fx::CullNone);
        context.SetDepthStatesShared(renderer_.GetStatesCache().GetDepthPreset(DepthPreset::Off));
    }
    return *contexts_[used_++];
}

void QuadBatchPool2D::SetBlending(IRenderContext &context, Blending blending) const {
    constexpr BlendPreset kPresets[] = {BlendPreset::Alpha, BlendPreset::Add, BlendPreset::Off};
    context.SetBlendStatesShared(renderer_.GetStatesCache().GetBlendPreset(kPresets[size_t(blending)]));
}

IRenderContext &QuadBatchPool2D::Acquire(const DrawState &state) {
    constexpr uint32_t kWhite = 0xffffffff;
    IRenderContext &context = Take();
    if (state.material) {
        context.SetMaterial(state.material);
    } else {
        Init();
        context.SetTechnique(quadTechnique_.get());
    }
    context.SetTexture(0, state.texture ? state.texture : renderer_.GetDefaultTexture(kWhite, TextureKind::Normal));
    const SamplerDesc sampler{.addressU = state.repeats & 1 ? fx::AddressWrap : fx::AddressClamp,
                              .addressV = state.repeats & 2 ? fx::AddressWrap : fx::AddressClamp};
    context.SetSamplerStates(0, state.material ? nullptr : &sampler); // a material's shader may move the texture
    context.SetColor(kWhite);
    SetBlending(context, state.material ? Blending::None : state.blending);
    return context;
}

IRenderContext &QuadBatchPool2D::Acquire(math3d::Color32 color) {
    if (!colorTechnique_) {
        colorTechnique_ = renderer_.GetSimpleTechnique(SimplePosition::World, SimpleColor::Constant);
        colorTechnique_->SetName("SpaceLines2D Color");
    }
    IRenderContext &context = Take();
    context.SetTechnique(colorTechnique_.get());
    context.SetColor(color);
    SetBlending(context, Blending::Alpha);
    return context;
}

void QuadBatchPool2D::RecycleAll() {
    for (size_t i = 0; i < used_; ++i) { // idle contexts must not keep textures alive
        contexts_[i]->SetTexture(0, nullptr);
        contexts_[i]->SetMaterial(nullptr);
    }
    if (const size_t idle = contexts_.size() - used_; idle > used_) contexts_.resize(idle);
    used_ = 0;
}

} // namespace kivo::world2d
