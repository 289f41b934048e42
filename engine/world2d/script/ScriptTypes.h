#pragma once

#include "engine/script/Module.h"

// What the files of the script module share.
namespace kivo::world2d {

class World2D;

// Each is false when the interpreter refuses the type. The space object's comes before those that derive from it.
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

// What every initialiser begins with. It raises for an object that has been initialised before, and while the 2D world
// is not open.
World2D &BeginInit(PyObject *self, bool wasInitialised);
// For the members of an object whose class has skipped that.
[[noreturn]] void RaiseUninitialised(PyObject *self);

// Raises for infinities and for what is no number.
float RequireFinite(float value);

} // namespace kivo::world2d
