#pragma once

#include "engine/math3d/Forward.h"

#include <vector>

namespace kivo::world {

class IScene;
class Scene;

// Owns all scenes, and stores which one is active.
class SceneFactory {
public:
    static SceneFactory &Instance();

    Scene *CreateScene(const math3d::Vector3 &halfSize);
    int GetSceneCount() const { return int(scenes_.size()); }
    Scene *FindScene(int serial) const;
    // Returns false if the scene is unknown. Releases the old active scene if only the world has kept its script
    // wrapper alive.
    bool SetActiveScene(IScene *scene);
    Scene *GetActiveScene() const { return active_; }

    // Called by a scene that is being released.
    void RemoveScene(Scene &scene);
    void ReleaseAll();

private:
    std::vector<Scene *> scenes_;
    Scene *active_ = nullptr;
};

} // namespace kivo::world
