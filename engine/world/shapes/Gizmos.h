#pragma once

#include "engine/world/shapes/HandleBase.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/ObjectWatch.h"

#include <memory>

namespace kivo::world {

class Scene;

// A scene's handles for placing objects, each made when it is first asked for, and hidden at first. They lie along the
// axes of their node, the world's at first, and are drawn over everything.
class Gizmos {
public:
    enum Index : int { Move, Turn, Scale, kCount };

    // How long their axes look, in units of 25 pixels. For all scenes.
    static inline float s_scale = 3.4f;

    explicit Gizmos(Scene &scene) : scene_(scene) {}
    // Null for any other index.
    HandleBase *Get(int index);

private:
    struct Gizmo {
        std::unique_ptr<HandleBase> handle;
        ObjectWatch<ISpaceObject> lines; // the handle ends with them
    };

    Scene &scene_;
    std::array<Gizmo, kCount> gizmos_;
};

} // namespace kivo::world
