/*
 * Keeps the list of living scenes and switches the active one. A scene enters the list when it is
 * created and leaves it through RemoveScene, which also clears the active pointer if it was the
 * active scene. Switching either releases the old scene or deactivates it, and then activates the
 * new one.
 */
#include "engine/world/scene/SceneFactory.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/script/ScriptThreads.h"
#include "engine/world/space/GraphOperation.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

SceneFactory &SceneFactory::Instance() {
    static auto &factory = *new SceneFactory;
    return factory;
}

Scene *SceneFactory::CreateScene(const math3d::Vector3 &halfSize) { return scenes_.emplace_back(new Scene(halfSize)); }

Scene *SceneFactory::FindScene(int serial) const {
    const auto found = std::ranges::find(scenes_, serial, &Scene::GetSerial);
    return found == scenes_.end() ? nullptr : *found;
}

bool SceneFactory::SetActiveScene(IScene *scene) {
    if (scene == active_) return true;
    const auto found = std::find(scenes_.begin(), scenes_.end(), scene);
    if (scene && found == scenes_.end()) return false;

    GraphOperation operation;
    // The new scene is stored before the old one is released, so that RemoveScene, when called for
    // the old scene, does not clear the new pointer.
    if (Scene *old = std::exchange(active_, scene ? *found : nullptr)) {
        if (old->GetScriptLink().IsOnlyHolder())
            old->Release();
        else
            old->SetActive(false);
    }
    if (active_) active_->SetActive(true);
    return true;
}

void SceneFactory::RemoveScene(Scene &scene) {
    std::erase(scenes_, &scene);
    if (active_ == &scene) active_ = nullptr;
}

void SceneFactory::ReleaseAll() {
    SetActiveScene(nullptr);
    // Releasing a scene must remove it from the list, or this loop would not end.
    if (!scenes_.empty() && !AreScriptThreadsLeft())
        common::LogError("There're %d scene/scenes in the factory", GetSceneCount());
    while (!scenes_.empty()) scenes_.front()->Release();
}

} // namespace kivo::world
