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

// What several files of this folder use.
namespace kivo::python::render_module {

using namespace render;

inline IRenderer &Renderer() { return Service<IRenderer>::Get(); }

// What a script object holds; null for one of another type, and for one that holds nothing.
template <class T>
T *Find(PyObject *object) {
    return Instance<Counted<T>>::Check(object) ? Instance<Counted<T>>::Of(object).Get() : nullptr;
}

// Gives a script object what the renderer has made, in place of what it had.
template <class T>
void Adopt(Counted<T> &self, common::Held<T> made, const char *failure) {
    if (!made) Raise(PyExc_ValueError, "%s", failure);
    self = Counted<T>::Take(made.release());
}

// Starts the task and lets go of it when it is done, which the callable, unless it is null or None, hears on the main
// thread.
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
