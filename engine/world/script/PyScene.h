#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/script/Mortal.h"
#include "engine/world/scene/IScene.h"

namespace kivo::world {

// What a world.scene holds. It owns its scene; the active scene keeps its wrapper alive.
struct PyScene : python::Mortal<IScene> {
    ~PyScene() override {
        IScene *scene = Detach();
        if (!scene) return;
        common::LogPrint(common::LogLevel::FrameTrace, "dealloc scene");
        scene->Release();
    }

    static python::Ref Wrap(IScene &scene) { return python::FindOrWrap<PyScene>(scene, scene.GetScriptLink()); }
    void RaiseDead(python::Use) const {
        python::Raise(PyExc_RuntimeError, "Scene has been destroy already! Did you call scene.destroy() before?");
    }

    // For initialisers that take whatever is no scene for "outside any scene".
    static IScene *ReadIfScene(PyObject *value) {
        if (!python::Instance<PyScene>::Check(value)) return nullptr;
        IScene *scene = python::Instance<PyScene>::Of(value).Get();
        if (!scene) python::Raise(PyExc_TypeError, "invalid scene !");
        return scene;
    }
};

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::IScene> : NativeValue<world::PyScene> {};
