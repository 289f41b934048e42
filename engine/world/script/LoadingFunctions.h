#pragma once

#include "engine/script/Ref.h"
#include "engine/world/script/SpaceObjectCreationTask.h"

namespace kivo::world {

// The body of create_model_async and its kin; the kind's maker is set with SpaceObjectCreationTask::SetMaker. Gives the
// game3d.async_task, and later calls callback(object or None, user data or None, that task), unless it is cancelled.
// Raises for a priority of 0 and for what cannot be called.
python::Ref CreateObjectAsync(CreationRequest request, int priority, PyObject *callback, python::Ref userData);

// For initialisers, whose object is there at once. Null when that fails.
common::Held<SharedObject> LoadNow(const char *path, ResType type);

} // namespace kivo::world
