#pragma once

#include "engine/world/scene/SceneEnvironment.h"

namespace kivo::render {
class IParamTable;
}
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
// Those of the element that the scene does not have.
void RejectLostLights(const Scene &scene, const utils::XmlDoc &element);

// The one parameter of the sky that a blend changes.
inline constexpr const char *kSkyTint = "SkyboxTintColor";
utils::XmlDoc FindSkyTint(const utils::XmlDoc &sky);
render::IParamTable *GetSkyParams(const Scene &scene); // null without a sky

} // namespace kivo::world
