#pragma once

#include "engine/render/extended/EffectVariants.h"
#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

struct VolumeFogContext;

// Draws the depth of the main view's opaque layers before the view itself, packed into colors by shader/zdepth.kfx.
// Volume fog reads it, because the real depth buffer is in use for the depth test at that time. Main thread only.
class ZRenderStep {
public:
    static ZRenderStep &Instance();

    // Does nothing if the scene has no volume fog. Any target may be bound afterwards.
    void Render(const SceneContext &scene);
    // Has the window's size. Null before the first run.
    ITexture *GetTexture() const { return target_ ? target_->GetTexture() : nullptr; }
    void Release();

private:
    EffectVariants depth_;
    OwnedTarget target_;
};

// Draws the fog volumes of a main view. The volumes of a group look like one body. First the far ends of the group are
// drawn into a target of their own, then its front faces with shader/volumefog.kfx. That effect gets the group's
// "VolumeColor" and "VolumeDensity", and the textures "VolumeEnds" and "SceneZ".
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
