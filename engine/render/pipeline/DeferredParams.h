#pragma once

namespace kivo::render {

class IParamTable;
class ISceneContext;

// Sets the parameters of the light pass for a scene, which must have a camera: the last directional light of light set
// 0, its point and spot lights up to "MaxPointLight" (at most 20), and the fog. All values are in camera space.
void SetDeferredParams(IParamTable &values, ISceneContext &scene);

} // namespace kivo::render
