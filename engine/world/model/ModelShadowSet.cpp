#include "engine/world/model/ModelShadowSet.h"

#include "engine/render/IRenderer.h"
#include "engine/render/extended/IExtTechnique.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

void ModelShadowSet::AddShadow(const math3d::Plane &plane, int32_t lightId, uint32_t mode) {
    constexpr float kSame = 1e-4f;
    if (shadows_.size() >= kMaxShadows) return;
    const auto found = std::ranges::find_if(planes_, [&](const Plane &known) {
        return known.mode == mode && known.plane.normal.IsEqual(plane.normal, kSame) &&
               std::abs(known.plane.distance - plane.distance) <= kSame;
    });
    const auto index = size_t(found - planes_.begin());
    if (found == planes_.end()) planes_.push_back({plane, mode});

    const render::IExtTechnique *technique =
        common::g_interfaces.renderer->GetExtTechnique(render::ext::ShadowOnPlane, render::CapsCheck::Refuse);
    const render::IParamTable *defaults = technique ? technique->GetParamTable() : nullptr;
    shadows_.push_back({index, lightId, defaults ? defaults->Clone() : nullptr, isShown_});
}

void ModelShadowSet::Clear() {
    shadows_.clear();
    planes_.clear();
}

void ModelShadowSet::SetAlpha(int32_t lightId, uint8_t alpha) {
    for (const ModelShadow &shadow : shadows_)
        if (shadow.lightId == lightId && shadow.values) shadow.values->SetFloat("Alpha", float(alpha) / 255);
}

void ModelShadowSet::SetFlag(bool isShown) {
    isShown_ = isShown;
    for (ModelShadow &shadow : shadows_) shadow.isShown = isShown;
}

} // namespace kivo::world
