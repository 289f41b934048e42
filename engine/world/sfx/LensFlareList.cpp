#include "engine/world/sfx/LensFlareList.h"

#include "engine/render/IRenderer.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/material/IParamTable.h"

namespace kivo::world {

namespace {

constexpr std::string_view kStage = "lens_flare";
constexpr const char *kPositionNames[] = {"sun_pos_proj_0", "sun_pos_proj_1", "sun_pos_proj_2", "sun_pos_proj_3"};
constexpr const char *kColorNames[] = {"sun_color_0", "sun_color_1", "sun_color_2", "sun_color_3"};

} // namespace

LensFlareList &LensFlareList::Instance() {
    static LensFlareList list;
    return list;
}

void LensFlareList::Add(const math3d::Vector3 &position, math3d::Color32 color, float strength) {
    const auto channel = [&](uint8_t value) { return value / 255.f * strength; };
    if (count_ < kShown)
        flares_[size_t(count_)] = {position, {channel(color.Red()), channel(color.Green()), channel(color.Blue()), 1}};
    ++count_;
}

void LensFlareList::Submit() {
    render::IRenderer &renderer = *common::g_interfaces.renderer;
    const int count = std::exchange(count_, 0);
    if (std::exchange(isStageOn_, count > 0) != (count > 0))
        renderer.OverridePostProcess(kStage, render::StageOverride::Effects,
                                     isStageOn_ ? std::optional(true) : std::nullopt);
    if (count == 0) return;

    for (int32_t i = 0, materials = renderer.GetPostProcessMaterialCount(kStage); i < materials; ++i) {
        const render::IMaterial *material = renderer.GetPostProcessMaterial(kStage, i);
        render::IParamTable *table = material ? material->GetParamTable() : nullptr;
        if (!table) continue;
        for (size_t j = 0; j < size_t(std::min(count, kShown)); ++j) {
            table->SetVector3(kPositionNames[j], &flares_[j].position.x);
            table->SetVector4(kColorNames[j], &flares_[j].color.r);
        }
        table->SetFloat("sun_num", float(count));
    }
}

} // namespace kivo::world
