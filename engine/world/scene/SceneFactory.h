#pragma once

#include "engine/math3d/Forward.h"

#include <vector>

namespace kivo::world {

class IScene;
class Scene;

// Owns all scenes, and knows the active one.
class SceneFactory {
public:
    static SceneFactory &Instance();

    Scene *CreateScene(const math3d::Vector3 &halfSize);
    int GetSceneCount() const { return int(scenes_.size()); }
    Scene *FindScene(int serial) const;
    // False for a scene that is not here. The old one is released if only the world held its wrapper.
    bool SetActiveScene(IScene *scene);
    Scene *GetActiveScene() const { return active_; }

    // For a scene that is being released.
    void RemoveScene(Scene &scene);
    void ReleaseAll();

private:
    std::vector<Scene *> scenes_;
    Scene *active_ = nullptr;
};

} // namespace kivo::world
