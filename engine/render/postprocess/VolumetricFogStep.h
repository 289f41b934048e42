#pragma once

namespace kivo::render {

class SceneContext;

// Draws the depths and colours of a scene's fog volumes into textures, before the main view. It draws nothing yet.
class VolumetricFogStep {
public:
    static VolumetricFogStep &Instance() {
        static VolumetricFogStep step;
        return step;
    }

    // With the scene's own depth first, where it has volumes.
    void Render(SceneContext &) {}
    bool IsDrawing() const { return false; }
    void OnDeviceLost() {}
    bool OnDeviceReset() { return true; }
    void Release() {}
};

} // namespace kivo::render
