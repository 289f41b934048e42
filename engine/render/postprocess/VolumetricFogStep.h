#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/target/OwnedTarget.h"

#include <vector>

namespace kivo::render {

struct StepView;

// Before the main view: draws where the view's collected contexts, closed meshes of fog, begin and end, for a stage of
// the class "VolumetricFog" to lay them over the picture. Shaders get the results as TexVFogFront, TexVFogBack and
// TexVFogColor. Main thread.
class VolumetricFogStep {
public:
    static VolumetricFogStep &Instance();

    // With textures of this share of the window's size, 1 at most. While it is on, nothing changes. False, with an
    // error in the log, when the device refuses.
    bool Enable(float scale);
    void Disable();
    bool IsEnabled() const { return enabled_; }
    // For the device's loss and its reset.
    void ReleaseBuffers();
    bool CreateBuffers();

    // Front faces with their own techniques; then back faces, and the colours, with their effects' "BacksideTech".
    // Leaves any target bound.
    void Render(const StepView &view);
    // Of the view that was drawn last.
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
    OwnedTarget frontTarget_, backTarget_; // over one colour texture
    int32_t volumeCount_ = 0;
    uint64_t countedFrame_ = 0;
    std::vector<Backside> backsideTechniques_;
};

} // namespace kivo::render
