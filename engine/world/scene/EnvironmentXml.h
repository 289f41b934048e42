#pragma once

#include "engine/world/scene/SceneEnvironment.h"

namespace kivo::render {
class IParamTable;
}
namespace kivo::utils {
class XmlDoc;
}

// Functions that are used both for loading an environment element, and for blending to one.

namespace kivo::world {

class ILight;
class Scene;

SceneEnvironment::Four ReadWeather(const utils::XmlDoc &environment);
// Reads the element "Fog".
void LoadFog(const utils::XmlDoc &element, SceneEnvironment &environment);
// Reads the element "PBR". If it does not name a texture, the old one stays.
void ReadReflection(const utils::XmlDoc &pbr, SceneEnvironment &environment);
// Logs entries that nothing has read, which are probably misspelled. Call after LoadEnv or a blend has read the
// element. A blend needs fewer entries.
void LogEnvironmentDiagnostics(const utils::XmlDoc &element, const char *path, bool isForBlend);
ILight *FindLight(const Scene &scene, const std::string &name);
// Rejects lights in the element that the scene does not have.
void RejectMissingLights(const Scene &scene, const utils::XmlDoc &element);

// The one parameter of the sky that a blend changes.
inline constexpr const char *kSkyTint = "SkyboxTintColor";
utils::XmlDoc FindSkyTint(const utils::XmlDoc &sky);
render::IParamTable *GetSkyParams(const Scene &scene); // null without a sky

} // namespace kivo::world
