#pragma once

#include "engine/math3d/Color.h"

namespace kivo::render {

class SceneContext;

// Deferred lighting of the main view. It is not there yet, and stays off as on a device that can't do it.
class SceneLightPrepassPipeline {
public:
    static SceneLightPrepassPipeline &Instance() {
        static SceneLightPrepassPipeline pipeline;
        return pipeline;
    }

    void Enable(bool) {}
    bool IsEnabled() const { return false; }
    void ReloadShader() {}

    void RenderGBuffer(SceneContext &) {}
    // Into the target that is bound, over this colour if there is one.
    void RenderLights(SceneContext &, const math3d::Color32 * /*background*/) {}
};

} // namespace kivo::render
