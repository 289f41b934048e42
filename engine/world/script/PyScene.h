#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/script/WeakWrapper.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

// The data of a world.scene. Owns its scene. The active scene keeps its wrapper alive.
struct PyScene : python::WeakWrapper<IScene> {
    class ILoadingListener {
    public:
        // Clears `loadingListener`. Its script references are released when no GraphOperation is running.
        virtual void Drop() = 0;
        virtual void VisitScripts(python::Visitor &visit) = 0;

    protected:
        ~ILoadingListener() = default;
    };

    ILoadingListener *loadingListener = nullptr;

    ~PyScene() override { End(); }
    void End() override {
        GraphOperation operation;
        IScene *scene = Detach();
        if (!scene) return;
        common::LogPrint(common::LogLevel::FrameTrace, "dealloc scene");
        scene->Release();
    }

    void OnDetach() override {
        if (loadingListener) loadingListener->Drop();
    }
    void VisitScripts(python::Visitor &visit) override {
        if (const IScene *scene = Get()) scene->VisitScripts(visit);
        if (loadingListener) loadingListener->VisitScripts(visit);
    }
    ISceneFiles &Reach(python::View<ISceneFiles>, python::Use) const { return Get()->GetFiles(); }

    static python::Ref Wrap(IScene &scene) { return python::FindOrWrap<PyScene>(scene, scene.GetScriptLink()); }
    void RaiseDestroyed(python::Use) const {
        python::Raise(PyExc_RuntimeError, "Scene has been destroy already! Did you call scene.destroy() before?");
    }

    // `source` is a path or a game3d.shared_object. False for anything else.
    static bool LoadSource(IScene &scene, PyObject *source, int32_t *id, const math3d::Matrix *placement);
    // For initializers that need a scene. Raises an exception if `value` is not a scene, or if the scene has been
    // destroyed.
    static IScene &Require(PyObject *value) {
        IScene *scene = python::Instance<PyScene>::Check(value) ? python::Instance<PyScene>::Of(value).Get() : nullptr;
        if (!scene) python::Raise(PyExc_TypeError, "Invalid scene!");
        return *scene;
    }
    // For initializers that create objects inside or outside a scene. Null if `value` is not a scene.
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
