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
// From the element "PBR", if it names a texture.
void ReadReflection(const utils::XmlDoc &pbr, SceneEnvironment &environment);
ILight *FindLight(const Scene &scene, const std::string &name);

} // namespace kivo::world
