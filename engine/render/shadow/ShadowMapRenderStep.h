#pragma once

namespace kivo::render {

class EffectVariants;
class IParamTable;
class RenderTarget;
class SceneContext;

// One run over one target of a shadow map: BeginTarget, then Render. Main thread.
class ShadowMapRenderStep {
public:
    // `needsClear` is the map's, and tells whether the target shows anything.
    ShadowMapRenderStep(RenderTarget &target, bool &needsClear) : target_(target), needsClear_(needsClear) {}

    // Clears it to the farthest depth, unless it is clear: a map without casters costs nothing.
    void BeginTarget();
    // All layers, but for what is nearly invisible. False when there were no casters. Hot.
    bool Render(const SceneContext &casters, EffectVariants &effect, const IParamTable &values);

private:
    RenderTarget &target_;
    bool &needsClear_;
};

} // namespace kivo::render
