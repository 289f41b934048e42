#include "engine/world/sfx/PostProcessSwitches.h"

#include "engine/render/IRenderer.h"

#include <utility>

namespace kivo::world {

PostProcessSwitches &PostProcessSwitches::Instance() {
    static auto &switches = *new PostProcessSwitches;
    return switches;
}

void PostProcessSwitches::Set(std::string_view stage, IUser &user, bool on) {
    auto entry = stages_.find(stage);
    if (entry == stages_.end()) entry = stages_.emplace(stage, nullptr).first;
    if (on) entry->second = &user;
}

void PostProcessSwitches::LayOver(const IUser &user, render::IMaterial &material, const std::string &name,
                                  const render::IParamTable &values) {
    const render::ParamValue value = values[name];
    if (!value) return;
    const auto shown = std::make_shared<render::RuntimeParamValue>(name, value.GetType(), value.GetCount());
    shown->Assign(value);
    material.GetParamTable()->AttachValue(shown);
    values_.push_back({&user, Hold(&material), shown});
}

void PostProcessSwitches::TakeBack(const IUser *user) {
    std::erase_if(values_, [user](const Value &each) {
        if (user && each.user != user) return false;
        if (render::IParamTable *table = each.material->GetParamTable()) table->DetachValue(each.value.get());
        return true;
    });
}

void PostProcessSwitches::Clear(std::string_view stage, const IUser &user) {
    if (const auto entry = stages_.find(stage); entry != stages_.end() && entry->second == &user)
        entry->second = nullptr;
    TakeBack(&user);
}

void PostProcessSwitches::Apply() {
    TakeBack(nullptr);
    for (auto entry = stages_.begin(); entry != stages_.end();) {
        // A stage that is on stays listed, and so goes off in the first frame in which nobody asks for it.
        IUser *user = std::exchange(entry->second, nullptr);
        common::g_interfaces.renderer->OverridePostProcess(entry->first, render::StageOverride::Effects,
                                                           user ? std::optional(true) : std::nullopt);
        if (user) user->ApplyParameters();
        entry = user ? std::next(entry) : stages_.erase(entry);
    }
}

} // namespace kivo::world
