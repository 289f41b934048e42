/*
 * Registers world2d.sceneobj2d, a 2D object that shows a world.scene. The script object holds the
 * reference to the scene, while the native object looks it up through its script link each time
 * FindScene is called. Once the script object is gone, FindScene therefore returns null, even if a
 * canvas still holds the native object.
 */
#include "engine/world/script/PyScene.h"
#include "engine/world2d/objects/SceneObj2d.h"
#include "engine/world2d/script/PySpaceObject2D.h"

namespace kivo::world2d {

using namespace python;

namespace {

struct PySceneObject : PyObject2D<SceneObj2d> {
    ~PySceneObject() override { Detach(); } // before the scene is released, which may run script code
    void VisitScripts(Visitor &visit) override {
        PySpaceObject2D::VisitScripts(visit);
        visit.Show(scene.Get()); // not taken away, because the object needs it in every frame
    }

    Ref scene; // a world.scene
};

// Shows the scene that its script object refers to.
class ScriptSceneObject final : public SceneObj2d {
public:
    explicit ScriptSceneObject(const char *name) : SceneObj2d(name) {}

private:
    world::IScene *FindScene() override {
        PyObject *wrapper = GetScriptLink().Get();
        return wrapper ? Instance<world::PyScene>::Of(Instance<PySceneObject>::Of(wrapper).scene.Get()).Get() : nullptr;
    }
};

void Create(PySceneObject &self, PyObject *scene, OptText<""> name) {
    // Raises on a second __init__, before the stored scene could be replaced.
    self.BeginInit();
    if (!Instance<world::PyScene>::Check(scene)) Raise(PyExc_TypeError, "a world.scene is required!");
    // Must come before Adopt. From then on the native object can reach this wrapper through its
    // link, and FindScene uses the scene without checking that one is set.
    self.scene = Ref::Share(scene);
    Adopt(self, new ScriptSceneObject(name));
}

} // namespace

bool AddSceneObjectType(PyObject *module) {
    return AddType<PySceneObject, PySpaceObject2D>(module,
                                                   {.name = "world2d.sceneobj2d",
                                                    .doc = "sceneobj2d(scene[, name])\n"
                                                           "Shows a world.scene in the canvas, over the whole window. "
                                                           "The background color of the scene is not drawn.",
                                                    .init = Init<Create>,
                                                    .text = "world2d.sceneobj2d"});
}

} // namespace kivo::world2d
