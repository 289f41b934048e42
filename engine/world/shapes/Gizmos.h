#pragma once

#include "engine/world/shapes/HandleBase.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/ObjectWatch.h"

#include <memory>

namespace kivo::world {

class Scene;

// A scene's handles for moving, rotating and scaling objects. Each is created on first use, and hidden at first. They
// are aligned with the axes of their node, initially those of the world, and are drawn over everything.
class Gizmos {
public:
    enum Index : int { Move, Turn, Scale, kCount };

    // Length of the axes on the screen, in units of 25 pixels. Shared by all scenes.
    static inline float s_scale = 3.4f;

    explicit Gizmos(Scene &scene) : scene_(scene) {}
    // Null if `index` is not valid.
    HandleBase *Get(int index);

private:
    struct Gizmo {
        std::unique_ptr<HandleBase> handle;
        ObjectWatch<ISpaceObject> lines; // if they are destroyed, Get creates a new handle
    };

    Scene &scene_;
    std::array<Gizmo, kCount> gizmos_;
};

} // namespace kivo::world
