#pragma once

#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world {
class IScene;
}

namespace kivo::world2d {

// A 3D scene in a canvas. It is updated with the canvas, and fills the window at its place in the drawing order. The
// transform of its node has no effect. Updating and drawing a scene may run script code.
class SceneObj2d : public SpaceObject2D {
public:
    // Call once per frame. Each object that is drawn afterwards takes the next slice of the depth range, from far to
    // near.
    static void RestartSlices() { s_nextSlice = 0; }

    void Update() final;
    void Render(RenderQueue2D &queue) final;

protected:
    explicit SceneObj2d(const char *name) : SpaceObject2D(name, ObjectKind::Scene) { ++s_count; }
    ~SceneObj2d() override { --s_count; }

    // Called each time, because scripts may destroy the scene. Then it returns null.
    virtual world::IScene *FindScene() = 0;

private:
    uint32_t updateCount_ = 0; // update count of the scene when this object last updated it

    static inline int32_t s_count = 0, s_nextSlice = 0;
};

} // namespace kivo::world2d
