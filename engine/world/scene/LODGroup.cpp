/*
 * Decides when the models of a scene switch between their levels of detail, and keeps the named
 * distances that they use. A full pass over all members remembers the camera position and derives
 * from the members' distances how far the camera may move before the next one. Between full
 * passes, Update only handles models in a waiting set, which holds newly added ones and those that
 * LookFrom had to postpone. Changes to a named level are passed on to the members that use it.
 */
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

// Finds by hash alone, so two names with the same hash count as one level. A null name is treated
// as unknown.
auto FindLevel(auto &levels, const char *name) {
    return name ? levels.find(int32_t(common::HashString(name))) : levels.end();
}

} // namespace

// A tenth of the nearest distance in use: 5 for farAway 50 and invisible 200, or 20 if farAway is
// 0. Without distances it is infinite, so the model never causes an early pass.
float LODGroup::GetTolerance(const LodDistances &distances) {
    const float shorter = distances.farAway > 0 ? distances.farAway : distances.invisible;
    return shorter > 0 ? shorter / 10 : std::numeric_limits<float>::infinity();
}

// Compares squares to avoid a root. With a tolerance of 5, a move by (3, 0, 4) gives 25 > 25,
// which is not yet too far.
bool LODGroup::IsTooFar(const math3d::Vector3 &eye) const {
    const math3d::Vector3 displacement = eye - eye_;
    return displacement.Dot(displacement) > tolerance_ * tolerance_;
}

template <class Choose>
void LODGroup::ChooseAll(const math3d::Vector3 &eye, Choose choose) {
    eye_ = eye;
    // Starts again from infinity, so that the strictest current member decides and removed ones no
    // longer count.
    tolerance_ = std::numeric_limits<float>::infinity();
    models_.ForEach([&](IModel &model) {
        tolerance_ = std::min(tolerance_, GetTolerance(model.GetLodConfig()));
        choose(model);
    });
}

void LODGroup::Update(const ICamera &camera) {
    if (!isEnabled_ || models_.GetCount() == 0) return;
    GraphOperation operation;
    const math3d::Vector3 eye = camera.GetSpaceNode()->GetWorldPosition();
    const auto choose = [&](IModel &model) {
        // Removed before UpdateLod, so that a request made during that call stays for a later
        // update.
        if (waiting_.GetCount() > 0) waiting_.Remove(&model);
        model.UpdateLod(eye);
    };
    if (const bool isTime = --countdown_ <= 0; isTime || IsTooFar(eye)) {
        // A pass caused by movement leaves the countdown running.
        if (isTime) countdown_ = kUpdatesBetweenChoices;
        return ChooseAll(eye, choose);
    }
    // eye_ stays, because the other models were last chosen from there. The tolerance can only
    // shrink here.
    waiting_.ForEach([&](IModel &model) {
        tolerance_ = std::min(tolerance_, GetTolerance(model.GetLodConfig()));
        choose(model);
    });
}

void LODGroup::LookFrom(const ICamera &camera) {
    const math3d::Vector3 eye = camera.GetSpaceNode()->GetWorldPosition();
    if (!isEnabled_ || models_.GetCount() == 0 || !IsTooFar(eye)) return;
    ChooseAll(eye, [&](IModel &model) {
        if (Model::Of(&model)->HasLodCallback())
            ChooseSoon(model); // callbacks must not run during rendering
        else
            model.UpdateLod(eye);
    });
}

void LODGroup::Clear() {
    models_.Clear();
    waiting_.Clear();
    levels_.clear();
}

bool LODGroup::AddModel(IModel *model, const char *level) {
    if (!model) return false;
    if (!level) {
        if (!model->GetSpaceNode() || model->GetSpaceNode()->GetScene() != &scene_) return false;
        const bool isNew = models_.Add(model);
        // Adding a member again returns false, but still requests a new choice.
        waiting_.Add(model);
        return isNew;
    }
    LodDistances distances;
    if (!GetLevelByName(level, distances)) return false;
    model->SetLodConfig(distances.farAway, distances.invisible);
    return true;
}

bool LODGroup::RemoveModel(IModel *model) {
    waiting_.Remove(model);
    return models_.Remove(model);
}

void LODGroup::ChooseSoon(IModel &model) {
    // Others are ignored, since Update would choose levels for them, too.
    if (models_.Has(&model)) waiting_.Add(&model);
}

bool LODGroup::AddLevel(const char *name, const LodDistances &distances) {
    return name && levels_.emplace(int32_t(common::HashString(name)), Level{name, distances}).second;
}

bool LODGroup::SetLevel(const char *name, const LodDistances &distances) {
    const auto found = FindLevel(levels_, name);
    if (found == levels_.end()) return false;
    found->second.distances = distances;
    // A copy, which stays valid even if levels_ changes during the loop.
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
    // Copied because erase destroys the entry, while the loop still needs its name.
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
    // Points into the stored level, so do not keep it after the level is removed.
    return level.name.c_str();
}

// Leaves `out` unchanged if the level is unknown.
bool LODGroup::GetLevelByName(const char *name, LodDistances &out) const {
    const auto found = FindLevel(levels_, name);
    if (found != levels_.end()) out = found->second.distances;
    return found != levels_.end();
}

} // namespace kivo::world
