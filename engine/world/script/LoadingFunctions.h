#pragma once

#include "engine/script/Ref.h"
#include "engine/world/script/SpaceObjectCreationTask.h"

namespace kivo::world {

// Implements create_model_async and similar functions. SpaceObjectCreationTask::SetMaker sets how the object is
// created. Returns the game3d.async_task. When the task is done, calls callback(object or None, userData or None,
// task), unless the task was canceled. Raises an exception if `priority` is 0, or if `callback` cannot be called.
python::Ref CreateObjectAsync(CreationRequest request, int priority, PyObject *callback, python::Ref userData);

// Loads a resource synchronously, for initializers. Null on failure.
common::Held<SharedObject> LoadNow(const char *path, ResType type);

} // namespace kivo::world
