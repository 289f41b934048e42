#pragma once

#include "engine/common/memory/Held.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/scriptmodules/render/Contents.h"

// Helpers for several files of this folder.
namespace kivo::python::render_module {

using namespace render;

inline IRenderer &Renderer() { return Service<IRenderer>::Get(); }

// Returns what a script object holds. Null if the object is of another type, or holds nothing.
template <class T>
T *Find(PyObject *object) {
    return Instance<Counted<T>>::Check(object) ? Instance<Counted<T>>::Of(object).Get() : nullptr;
}

// Stores an object from the renderer in a script object, in place of the old one. Raises if `made` is null.
template <class T>
void Adopt(Counted<T> &self, common::Held<T> made, const char *failure) {
    if (!made) Raise(PyExc_ValueError, "%s", failure);
    self = Counted<T>::Take(made.release());
}

// Starts the task, which is released when it is done. Then calls `callable` on the main thread, unless it is null or
// None.
inline void StartTask(common::AsyncData &task, PyObject *callable, PyObject *arguments = nullptr) {
    game::IGame *game = common::g_interfaces.game;
    if (game && callable && callable != Py_None)
        game->RegisterEvent(new common::AsyncEvent<PyCallback>(task, {callable, arguments}));
    else
        task.autoRelease = true;
    task.StartLoad();
}

inline TargetId ToTargetId(int id) { return id >= 0 && id <= kBackBuffer ? TargetId(id) : kNoTarget; }

// For scripts PIXEL_FMT_A8R8G8B8 is the device's own format with alpha, whatever the order of its channels.
inline image::PixelFormat ToColorFormat(int id) {
    constexpr int a8r8g8b8 = 2;
    return id == a8r8g8b8 ? image::PixelFormat() : image::PixelFormatFromId(id);
}

} // namespace kivo::python::render_module
