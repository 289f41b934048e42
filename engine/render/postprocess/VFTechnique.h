#pragma once

#include "engine/render/extended/EffectVariants.h"
#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

struct VolumeFogContext;

// Before the main view: the depth of its opaque layers, packed into colours by shader/zdepth.kfx, for fog that is drawn
// while the real depth is being tested. Main thread.
class ZRenderStep {
public:
    static ZRenderStep &Instance();

    // Only for a scene that has such fog. Leaves any target bound.
    void Render(const SceneContext &scene);
    // Of the window's size; null before the first run.
    ITexture *GetTexture() const { return target_ ? target_->GetTexture() : nullptr; }
    void Release();

private:
    EffectVariants depth_;
    OwnedTarget target_;
};

// Draws a main view's groups of fog volumes into its picture, each as one body: first where it ends, into a target of
// its own; then its front faces with shader/volumefog.kfx. That effect gets the group's "VolumeColor" and
// "VolumeDensity", and the textures "VolumeEnds" and "SceneZ".
class VFTechnique final : public ExtTechnique {
public:
    static VFTechnique &Instance();

    bool Init() override;
    void Release() override;
    void Render(SceneContext &scene) override;

private:
    VFTechnique() : ExtTechnique(ext::VolumeFog, "<VolumeFog>", "volume fog") {}

    void DrawEnds(const VolumeFogContext &group);
    void DrawFog(const VolumeFogContext &group);

    EffectVariants depth_;
    OwnedTarget target_;
};

} // namespace kivo::render
