#pragma once

namespace kivo::render {

class IParamTable;
class ISceneContext;

// What the light pass tells its effect of a scene that has a camera: the last directional light of the first light set,
// as many of its point lights as "MaxPointLight" allows, 20 at most, and the fog. All is in the camera's space.
void SetDeferredParams(IParamTable &values, ISceneContext &scene);

} // namespace kivo::render
