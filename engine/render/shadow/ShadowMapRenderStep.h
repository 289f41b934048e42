#pragma once

namespace kivo::render {

class EffectVariants;
class IParamTable;
class RenderTarget;
class SceneContext;

// Draws one target of a shadow map: call BeginTarget, then Render. Main thread only.
class ShadowMapRenderStep {
public:
    // `needsClear` belongs to the map, and is true while the target contains anything.
    ShadowMapRenderStep(RenderTarget &target, bool &needsClear) : target_(target), needsClear_(needsClear) {}

    // Clears the target to the farthest depth, unless it is clear already. So a map without casters costs nothing.
    void BeginTarget();
    // Draws the casters of all layers, except nearly invisible ones. False if there are none. Hot path.
    bool Render(const SceneContext &casters, EffectVariants &effect, const IParamTable &values);

private:
    RenderTarget &target_;
    bool &needsClear_;
};

} // namespace kivo::render
