#pragma once

#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world {
class IScene;
}

namespace kivo::world2d {

// A 3D scene that lives with its canvas and fills the window at its place in the order; its node's place plays no part.
// Updating and drawing a scene may run script code.
class SceneObj2d : public SpaceObject2D {
public:
    // Once a frame. Each one that is drawn after that takes the next slice of the depth range, from far to near.
    static void RestartSlices() { s_nextSlice = 0; }

    void Update() final;
    void Render(RenderQueue2D &queue) final;

protected:
    explicit SceneObj2d(const char *name) : SpaceObject2D(name, ObjectKind::Scene) { ++s_count; }
    ~SceneObj2d() override { --s_count; }

    // Asked for each time, since scripts may destroy it: null then.
    virtual world::IScene *FindScene() = 0;

private:
    uint32_t updateCount_ = 0; // the scene's, when this one has last seen to it

    static inline int32_t s_count = 0, s_nextSlice = 0;
};

} // namespace kivo::world2d
