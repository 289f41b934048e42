/*
 * Ties ICamera to its script wrapper, which adds only its own error message for destroyed cameras
 * to PyKind.
 */
#pragma once

#include "engine/world/objects/ICamera.h"
#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {

// world.camera
struct PyCamera : PyKind<PyCamera, ICamera, PySpaceObject, "Invalid camera which has been destroy!"> {};

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::ICamera> : NativeValue<world::PyCamera> {};
