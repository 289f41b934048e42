#include "engine/world/sfx/PostProcessSwitches.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"

namespace kivo::world {

PostProcessSwitches &PostProcessSwitches::Instance() {
    static auto &switches = *new PostProcessSwitches;
    return switches;
}

void PostProcessSwitches::Set(std::string_view stage, IUser &user) { stages_[std::string(stage)].push_back(&user); }

void PostProcessSwitches::Clear(std::string_view stage, const IUser &user) {
    if (const auto entry = stages_.find(stage); entry != stages_.end()) std::erase(entry->second, &user);
}

void PostProcessSwitches::ForEachTable(std::string_view stage,
                                       const std::function<void(render::IParamTable &)> &action) {
    const render::IRenderer &renderer = *common::g_interfaces.renderer;
    for (int32_t i = 0, count = renderer.GetPostProcessMaterialCount(stage); i < count; ++i) {
        const render::IMaterial *material = renderer.GetPostProcessMaterial(stage, i);
        if (render::IParamTable *table = material ? material->GetParamTable() : nullptr) action(*table);
    }
}

void PostProcessSwitches::Apply() {
    for (auto entry = stages_.begin(); entry != stages_.end();) {
        // A stage in use keeps its entry, so the first frame in which nobody asks for it switches it off.
        const std::string &stage = entry->first;
        std::vector<IUser *> &users = entry->second;
        const bool isWanted = !users.empty();
        common::g_interfaces.renderer->OverridePostProcess(stage, render::StageOverride::Effects,
                                                           isWanted ? std::optional(true) : std::nullopt);
        ForEachTable(stage, [&users](render::IParamTable &table) {
            table.DetachValues();
            for (IUser *user : users) user->ApplyParameters(table);
        });
        users.clear();
        entry = isWanted ? std::next(entry) : stages_.erase(entry);
    }
}

} // namespace kivo::world
