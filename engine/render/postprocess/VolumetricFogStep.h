#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/target/OwnedTarget.h"

#include <vector>

namespace kivo::render {

struct StepView;

// Draws where fog volumes begin and end, before the main view. The volumes are closed meshes, the collected contexts of
// the view. A stage of the class "VolumetricFog" then draws the fog over the picture. Shaders get the results as
// TexVFogFront, TexVFogBack and TexVFogColor. Main thread only.
class VolumetricFogStep {
public:
    static VolumetricFogStep &Instance();

    // `scale` is the size of the textures relative to the window, at most 1. Does nothing if already enabled. Logs an
    // error and returns false if the device fails.
    bool Enable(float scale);
    void Disable();
    bool IsEnabled() const { return enabled_; }
    // Call when the device is lost, and after its reset.
    void ReleaseBuffers();
    bool CreateBuffers();

    // Draws the front faces with their own techniques, then back faces and colors with the technique "BacksideTech" of
    // the same effects. Any target may be bound afterwards.
    void Render(const StepView &view);
    // Counts the volumes of the view that was drawn last in this frame.
    int32_t GetVolumeCount() const;
    bool IsDrawing() const { return drawing_; }

private:
    struct Backside {
        TechniquePtr front;
        TechniquePtr back; // null: the effect has none
    };

    ITechnique *GetBacksideTechnique(ITechnique &front);

    bool enabled_ = false;
    bool drawing_ = false;
    float scale_ = 1;
    OwnedTarget frontTarget_, backTarget_; // share one color texture
    int32_t volumeCount_ = 0;
    uint64_t countedFrame_ = 0;
    std::vector<Backside> backsideTechniques_;
};

} // namespace kivo::render
