#include "engine/zidaruz/script/PyCocosSpaceObject.h"

#include "engine/world/IPyWorld.h"
#include "engine/zidaruz/CocosSpaceObject.h"
#include "engine/zidaruz/script/KitObject.h"
#include "uikit/node/Node.h"

namespace kivo::zidaruz {

using namespace python;

namespace {

// The script type's __init__. If it runs again, it destroys the earlier object.
void Create(PyCocosSpaceObject &self, Arguments arguments) {
    arguments.Parse("");
    auto *object = new (std::nothrow) CocosSpaceObject;
    if (!object) Raise(PyExc_ValueError, "Failed to create cocos sp_object !");
    const Ref bound = std::move(self.bound);
    world::ISpaceObject *earlier = self.PySpaceObject::Detach();
    self.PySpaceObject::Attach(*object, &object->GetScriptLink());
    if (earlier) world::SafeReleaseWithChildren(*earlier);
}

Ref GetBound(Self<PyCocosSpaceObject> self) {
    const Ref &bound = self.Held().bound;
    return bound && KitObject::Of(bound.Get()).Get() ? bound : Ref();
}

void SetBound(Self<PyCocosSpaceObject> self, PyObject *node) {
    PyTypeObject *nodeType = g_class<cocos2d::Node>.type;
    if (node != Py_None && !PyObject_TypeCheck(node, nodeType))
        Raise(PyExc_ValueError, "Unrecognized cocos node object!");
    self.Held().bound = ReadValue<Ref>(node);
}

constexpr Methods<PyCocosSpaceObject> kMethods = {
    StaticMethod<CocosSpaceObject::SetScreenOffset>(
        "set_screen_offset",
        "set_screen_offset(x, y)\nMoves the nodes of all these objects by this many pixels to the right and down."),
};

constexpr Attributes<PyCocosSpaceObject> kAttributes = {
    Property<GetBound, SetBound>("bind_object", nullptr,
                                 "cc.Node: The node that follows this object on the screen, or None."),
};

} // namespace

void AddCocosSpaceObjectType(PyObject *module, const world::IPyWorld *worldTypes) {
    if (!worldTypes || !worldTypes->IsValid())
        return common::LogPrint( // normal for a game without a world
            common::LogLevel::Info,
            "Unable to register space movie python class, py_world, py_visible_obj_type is invalid!\n\t\t\t\t hint: "
            "call game3d.load_plugin(\"world.dll\") before game3d.load_plugin(\"movieplay.dll\")");
    if (!g_type<PyCocosSpaceObject>)
        RegisterType<PyCocosSpaceObject, world::PyVisibleObject>({
            .name = "zidaruz.cc_space_object",
            .doc = "cc_space_object()\nA point in the 3D scene that a node of the UI follows. Add it to the scene. The "
                   "type only exists if you load world.dll before zidaruz.dll.",
            .methods = kMethods,
            .attributes = kAttributes,
            .init = Init<Create>,
            .text = Repr<[](const world::ISpaceObject &self) { return self.GetName().c_str(); }>,
        });
    if (!g_type<PyCocosSpaceObject> || !AddType(module, g_type<PyCocosSpaceObject>)) RaisePending();
}

} // namespace kivo::zidaruz
