#pragma once

#include "engine/world/scene/SceneEnvironment.h"

namespace kivo::utils {
class XmlDoc;
}

// What loading an environment element shares with blending towards one.

namespace kivo::world {

class ILight;
class Scene;

SceneEnvironment::Four ReadWeather(const utils::XmlDoc &environment);
// From the element "Fog".
void LoadFog(const utils::XmlDoc &element, SceneEnvironment &environment);
// From the element "PBR". Unless that names another picture, the old one stays.
void ReadReflection(const utils::XmlDoc &pbr, SceneEnvironment &environment);
// What the element has misspelt, in the log, once it has been read: by LoadEnv, or for a blend, which needs less.
void WarnOfEnvironmentSlips(const utils::XmlDoc &element, const char *path, bool isForBlend);
ILight *FindLight(const Scene &scene, const std::string &name);

} // namespace kivo::world
