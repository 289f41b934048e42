#include "engine/world/scene/LODGroup.h"

#include "engine/common/Hash.h"
#include "engine/math3d/Vector.h"
#include "engine/world/model/Model.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::world {

namespace {

auto FindLevel(auto &levels, const char *name) {
    return name ? levels.find(int32_t(common::HashString(name))) : levels.end();
}

} // namespace

void LODGroup::Update(const ICamera &camera) {
    camera_ = &camera;
    if (!isEnabled_ || models_.GetCount() == 0 || --countdown_ > 0) return;
    countdown_ = kUpdatesBetweenChoices;
    GraphOperation operation;
    const math3d::Vector3 eye = camera.GetSpaceNode()->GetWorldPosition();
    models_.ForEach([&](IModel &model) { model.UpdateLod(eye); });
}

bool LODGroup::LookFrom(const ICamera &camera) {
    if (const ICamera *before = std::exchange(camera_, &camera); !before || before == &camera) return false;
    if (!isEnabled_ || models_.GetCount() == 0) return true;
    const math3d::Vector3 eye = camera.GetSpaceNode()->GetWorldPosition();
    models_.ForEach([&](IModel &model) {
        if (Model &own = *Model::Of(&model); !own.HasLodCallback()) own.UpdateLod(eye); // else the game sees to it
    });
    return true;
}

void LODGroup::Clear() {
    models_.Clear();
    levels_.clear();
}

bool LODGroup::AddModel(IModel *model, const char *level) {
    if (!model) return false;
    if (!level) return model->GetSpaceNode() && model->GetSpaceNode()->GetScene() == &scene_ && models_.Add(model);
    LodDistances distances;
    if (!GetLevelByName(level, distances)) return false;
    model->SetLodConfig(distances.farAway, distances.invisible);
    return true;
}

bool LODGroup::AddLevel(const char *name, const LodDistances &distances) {
    return name && levels_.emplace(int32_t(common::HashString(name)), Level{name, distances}).second;
}

bool LODGroup::SetLevel(const char *name, const LodDistances &distances) {
    const auto found = FindLevel(levels_, name);
    if (found == levels_.end()) return false;
    found->second.distances = distances;
    const Level level = found->second;
    GraphOperation operation;
    models_.ForEach([&](IModel &model) {
        if (level.name != model.GetLodGroup()) return;
        model.SetLodConfig(level.distances.farAway, level.distances.invisible);
        if (const ICamera *camera = scene_.GetActiveCamera())
            model.UpdateLod(camera->GetSpaceNode()->GetWorldPosition());
    });
    return true;
}

bool LODGroup::RemoveLevel(const char *name) {
    const auto found = FindLevel(levels_, name);
    if (found == levels_.end()) return false;
    const Level level = found->second;
    levels_.erase(found);
    GraphOperation operation;
    models_.ForEach([&](IModel &model) {
        if (level.name == model.GetLodGroup()) model.SetLodGroup("");
    });
    return true;
}

const char *LODGroup::GetLevel(int index, LodDistances &out) const {
    if (index < 0 || index >= GetLevelCount()) return nullptr;
    const Level &level = std::next(levels_.begin(), index)->second;
    out = level.distances;
    return level.name.c_str();
}

bool LODGroup::GetLevelByName(const char *name, LodDistances &out) const {
    const auto found = FindLevel(levels_, name);
    if (found != levels_.end()) out = found->second.distances;
    return found != levels_.end();
}

} // namespace kivo::world
