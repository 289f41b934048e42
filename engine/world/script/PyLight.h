/*
 * Ties ILight to its script wrapper, which has no state beyond PyKind and its own error message.
 */
#pragma once

#include "engine/world/objects/ILight.h"
#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {

// world.light
struct PyLight : PyKind<PyLight, ILight, PySpaceObject, "Invalid light which has been destroyed!"> {};

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::ILight> : NativeValue<world::PyLight> {};
