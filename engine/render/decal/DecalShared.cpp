#include "engine/render/decal/DecalShared.h"

#include "engine/render/IRenderer.h"
#include "engine/render/resource/PixelRows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kivo::render {

namespace {

constexpr int32_t kFalloffSize = 64;

uint32_t GetFalloffAlpha(int32_t row, int32_t column) {
    constexpr double radius = (kFalloffSize - 1) / 2.0;
    const double inside = std::min((1 - std::hypot(radius - column, radius - row) / radius) * 1.2, 1.0);
    return uint32_t(std::max(std::sin(inside * std::numbers::pi / 2) * 0.5 * 255 - 1, 0.0));
}

} // namespace

DecalShared &DecalShared::Instance() {
    static DecalShared &shared = *new DecalShared;
    return shared;
}

ITechnique *DecalShared::GetTechnique(IRenderer &renderer) {
    if (!technique_) {
        technique_ = renderer.GetSimpleTechnique(SimplePosition::WorldInFog, SimpleColor::ConstantTexture);
        if (technique_) technique_->SetName("Decal");
    }
    return technique_.get();
}

ITexture *DecalShared::GetFalloffTexture(IRenderer &renderer) {
    if (falloff_) return falloff_.get();
    TexturePtr texture = renderer.CreateTextureByFormat(kFalloffSize, kFalloffSize, {}, TextureUsage::Plain);
    std::vector<uint32_t> pixels;
    for (int32_t row = 0; row < kFalloffSize; ++row)
        for (int32_t column = 0; column < kFalloffSize; ++column) pixels.push_back(GetFalloffAlpha(row, column) << 24);
    if (!texture || !WritePixels(*texture, pixels)) return nullptr;
    falloff_ = std::move(texture);
    return falloff_.get();
}

void DecalShared::ReleaseResources() {
    technique_.reset();
    falloff_.reset();
}

} // namespace kivo::render
