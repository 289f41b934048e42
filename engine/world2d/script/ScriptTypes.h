#pragma once

#include "engine/script/Module.h"

// Shared by the files of the script module.
namespace kivo::world2d {

class World2D;

// Each returns false if the type cannot be added. Add the space object before the types that derive from it.
bool AddCanvasType(PyObject *module);
bool AddSpaceObjectType(PyObject *module);
bool AddSpaceLinesType(PyObject *module);
bool AddRectangleType(PyObject *module);
bool AddImageType(PyObject *module);
bool AddSpriteType(PyObject *module);
bool AddTrackType(PyObject *module);
bool AddKeyFrameType(PyObject *module);
bool AddSfxColorType(PyObject *module);
bool AddParticleType(PyObject *module);
bool AddSceneObjectType(PyObject *module);

// The first call in each __init__. Raises an error if the object has been initialized before, or if the 2D world is not
// open.
World2D &BeginInit(PyObject *self, bool wasInitialised);
// For members of an object whose class has not called BeginInit.
[[noreturn]] void RaiseUninitialised(PyObject *self);

// Raises an error for infinity and NaN.
float RequireFinite(float value);

} // namespace kivo::world2d
