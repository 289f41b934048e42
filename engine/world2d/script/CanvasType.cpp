/*
 * Gives scripts a canvas, which is a tree of 2D objects, and gives engine code the native canvas
 * behind a script object. The methods turn script values into native objects, call Canvas, and
 * turn the results into lists, tuples or None. Adding an object from a script also stores a
 * reference to its script object in `held`, and RemoveObject takes out the references of a whole
 * subtree. Releasing such references or creating script objects may run script code, so the order
 * of steps matters in these functions.
 */
#include "engine/scriptmodules/MathValues.h"
#include "engine/world2d/IPyWorld2d.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/script/PySpaceObject2D.h"
#include "engine/world2d/script/ScriptModule.h"
#include "engine/world2d/tree/Canvas.h"

#include <cstring>

namespace kivo::world2d {

using namespace python;
using math3d::Vector2;

namespace {

// The content of a world2d.canvas.
struct PyCanvas {
    Canvas *Get() const { return canvas.get(); }
    void RaiseDestroyed(Use) const { RaiseUninitialised(Instance<PyCanvas>::ObjectOf(*this)); }
    // Shows the references in `held` to Python's garbage collector, which could not find cycles
    // through the canvas without this.
    void VisitScripts(Visitor &visit) { visit(held); }

    using Held = std::map<PyObject *, Ref>;
    // Maps each script object to a counted reference to itself, so a key cannot dangle while its
    // entry exists. Members are destroyed in reverse order of declaration, so this one has to stay
    // above `canvas`.
    Held held; // destroyed after the canvas, because that may run script code
    common::Held<Canvas> canvas;
};

class PyWorld2d final : public IPyWorld2d {
    ICanvas *GetCanvas(PyObject *object) const override {
        // The result is null for an object of another type, and also for a canvas that Create has
        // not filled yet.
        return Instance<PyCanvas>::Check(object) ? Instance<PyCanvas>::Of(object).Get() : nullptr;
    }
};

// Accepts any arguments, and ignores them.
int Create(PyObject *object, PyObject *, PyObject *) try {
    PyCanvas &self = Instance<PyCanvas>::Of(object);
    self.canvas.reset(static_cast<Canvas *>(BeginInit(object, self.Get()).CreateCanvas()));
    return 0;
} catch (const ScriptException &) {
    // Python calls this function directly, so the exception must end here. The result -1 tells
    // Python that initialisation has failed.
    return -1;
}

// --- Objects as arguments

// Returns null if the object has been released.
SpaceObject2D *ReadObject(PyObject *value, const char *error = "Object type was not supported in canvas!") {
    return InstanceValue<PySpaceObject2D>::Read(value, error).Get();
}

// Unlike ReadObject, turns a missing object into an error, so the callers need no check for null.
SpaceObject2D &ReadRelative(PyObject *value) {
    SpaceObject2D *object = FindObject2D(value);
    if (!object) Raise(PyExc_TypeError, "not space object was add to canvas as child!");
    return *object;
}

// Keeps objects of other canvases away from Canvas::GetChildren. A null parent, as ReadObject
// returns it for a released object, gets the same error.
Canvas::Objects ReadChildren(Canvas &canvas, const SpaceObject2D *parent) {
    if (!parent || !canvas.Has(*parent)) Raise(PyExc_TypeError, "get children with obj not in canvas");
    return canvas.GetChildren(*parent);
}

// --- Objects as results

// Creating a script object may start a garbage collection, which runs script code. So keep references to the objects
// until all have their script objects.
Ref ToList(const Canvas::Objects &objects) {
    std::vector<common::Held<SpaceObject2D>> held;
    for (SpaceObject2D *object : objects) held.push_back(common::Hold(object));
    // The list is complete before `held` goes away, because locals are destroyed after the return
    // value is made.
    return ListOf(objects);
}

Ref ToTupleOrNone(const Canvas::Objects &objects) {
    return objects.empty() ? Ref() : Checked(PyList_AsTuple(ToList(objects).Get()));
}

// --- The tree

bool KeepReferenceIf(bool wasAdded, PyCanvas &self, PyObject *value) {
    // Only an object that the canvas has accepted gets a reference. try_emplace leaves an existing
    // entry alone, so there is never a second one for the same object.
    if (wasAdded) self.held.try_emplace(value, Ref::Share(value));
    return wasAdded;
}

// A released object gives False instead of an error. The test before && keeps the null pointer
// from being dereferenced.
bool AddObject(Self<PyCanvas> self, PyObject *value) {
    SpaceObject2D *object = ReadObject(value);
    return KeepReferenceIf(object && self->AddObject(*object), self.Held(), value);
}

bool AddObjectAsChild(Self<PyCanvas> self, PyObject *child, PyObject *parent) {
    return KeepReferenceIf(self->AddObjectAsChild(ReadRelative(child), ReadRelative(parent)), self.Held(), child);
}

bool RemoveObject(Self<PyCanvas> self, Arguments arguments) {
    const char *name = nullptr;
    if (arguments.Count() != 1) Raise(PyExc_TypeError, "remove object type error");
    // A string is looked up as a name, and anything else has to be a space object. An unknown name
    // and a released object both lead to False.
    SpaceObject2D *object = arguments.TryParse("s", &name) ? self->GetObject(name) : ReadObject(arguments[0]);
    if (!object) return false;
    // Collected before the removal, while the nodes still connect the object with its descendants.
    std::vector<PyObject *> leaving = {object->GetScriptLink().Get()}; // also everything below the object
    // The node is used only after this test, since an object outside the canvas may have none. The
    // visitor returns true after each node to go on with the next.
    if (self->Has(*object))
        object->GetNode()->ForEachDescendant(
            [&](SpaceNode2D &node) { return leaving.push_back(node.GetObject().GetScriptLink().Get()), true; });
    if (!self->RemoveObject(*object)) return false;
    std::vector<PyCanvas::Held::node_type> dropped; // released last, when `held` is consistent again
    // extract moves an entry out without releasing its object, and gives an empty handle if there
    // is no entry. An object with two descendants, all added by scripts, yields three handles,
    // which are released together on return.
    for (PyObject *wrapper : leaving) dropped.push_back(self.Held().held.extract(wrapper));
    return true;
}

bool AttachToParent(Canvas &self, PyObject *child, PyObject *parent) {
    return self.AttachToParent(ReadRelative(child), ReadRelative(parent));
}

bool DetachFromParent(Canvas &self, PyObject *object) { return self.DetachFromParent(ReadRelative(object)); }

// One text for both mistakes: a parent of the wrong type, and arguments that do not fit the
// method.
constexpr Literal kChildrenTypeError = "get children type error";

Ref GetChildren(Canvas &self, PyObject *parent) {
    return ToTupleOrNone(ReadChildren(self, ReadObject(parent, kChildrenTypeError.text)));
}

Ref GetChildByName(Canvas &self, PyObject *parent, const char *name) {
    // This is a list of its own, so erasing from it does not touch the tree. With children named
    // "hero" and "tree", asking for "tree" gives a tuple of one object, and asking for "rock"
    // gives None.
    Canvas::Objects children = ReadChildren(self, ReadObject(parent));
    std::erase_if(children, [name](const SpaceObject2D *child) { return std::strcmp(child->GetName(), name) != 0; });
    return ToTupleOrNone(children);
}

// --- Queries

using Mask = Opt<uint32_t, 0xffffffff>;
using SegmentEnd = Arg<Vector2, "math3d.vector2 is required!">;

// The default mask has all 32 bits set. Without a match, the result is an empty list, not None as
// in get_children.
Ref SelectWithRect(Canvas &self, bool inside, float left, float top, float right, float bottom, Mask mask) {
    return ToList(self.SelectWithRect(inside, {left, top, right, bottom}, mask));
}

Ref SelectWithSegment(Canvas &self, SegmentEnd a, SegmentEnd b, Mask mask) {
    return ToList(self.SelectWithSegment(a.value, b.value, mask));
}

Ref Pick(Canvas &self, const Vector2 &point, Opt<bool> hitAlpha, Mask mask) {
    return ToList(self.Pick(point.x, point.y, hitAlpha, mask));
}

constexpr Methods<PyCanvas> kMethods = {
    Method<&Canvas::Clear>("clear", "canvas.clear():\n移除画布中的所有对象。"),
    Method<AddObject>("add_object", "canvas.add_object(obj):\n把对象加到画布的顶层，返回是否成功。名字不能重复。"),
    Method<AddObjectAsChild>(
        "add_object_as_child",
        "canvas.add_object_as_child(obj, parent):\n把对象作为 parent 的子对象加入，返回是否成功。"),
    Method<RemoveObject>("remove_object", "canvas.remove_object(name or obj):\n移除对象及其所有子对象，返回是否成功。"),
    Method<&Canvas::GetObject>("get_object", "canvas.get_object(name):\n按名字查找对象，找不到时返回 None。"),
    Method<DetachFromParent>("detach_from_parent", "canvas.detach_from_parent(obj):\n把子对象移到顶层，返回是否成功。"),
    Method<AttachToParent>("attach_to_parent",
                           "canvas.attach_to_parent(obj, parent):\n把对象挂到 parent 之下，返回是否成功。"),
    Method<GetChildren, BadArguments<kChildrenTypeError>>(
        "get_children", "canvas.get_children(parent):\n返回直接子对象的元组，没有时返回 None。"),
    Method<GetChildByName>("get_child_by_name",
                           "canvas.get_child_by_name(parent, name):\n返回同名的直接子对象的元组，没有时返回 None。"),
    Method<SelectWithRect>("select_with_rect",
                           "canvas.select_with_rect(rc, flag)\n参数为 inside, left, top, right, bottom[, flag]。"
                           "返回在矩形之内或与矩形相交的对象的列表。"),
    Method<SelectWithSegment>("select_with_segment", "canvas.select_obj_with_segment(seg_pt1, seg_pt2, flag)\n"
                                                     "返回包围盒的边与线段相交的对象的列表。"),
    Method<Pick>("pick", "canvas.pick(pt, enable_hit_alpha, flag)\n返回该点上的对象的列表。"),
    Method<&Canvas::ClientToWorld>("client_to_world",
                                   "canvas.client_to_world(pt)\n参数为 x, y。把窗口坐标转换为画布坐标。"),
    Method<&Canvas::WorldToClient>("world_to_client",
                                   "canvas.world_to_client(pt)\n参数为 x, y。把画布坐标转换为窗口坐标。"),
};

// Deleting one of these attributes is the same mistake as setting it to None.
template <auto set, class T>
int Set(PyObject *object, PyObject *value, void *error) try {
    // The canvas is fetched before the value is read, so a canvas without initialisation is
    // reported first, whatever the value is.
    Canvas &canvas = NativeOf(Instance<PyCanvas>::Of(object));
    (canvas.*set)(ReadValue<T>(value ? value : Py_None, static_cast<const char *>(error)));
    return 0;
} catch (const ScriptException &) {
    return -1;
}

constexpr char kWantsBool[] = "Bool is needed!", kWantsVector[] = "a math3d.vector2 is required!";

constexpr Attributes<PyCanvas> kAttributes = {
    Property<&Canvas::IsActive, Set<&Canvas::SetActive, bool>>(
        "active", kWantsBool, "bool: Whether the canvas is shown and its animations play."),
    Property<&Canvas::IsVisible, Set<&Canvas::SetVisible, bool>>("visible", kWantsBool,
                                                                 "bool: Whether the canvas is shown."),
    Property<&Canvas::IsGui, Set<&Canvas::SetGui, bool>>(
        "is_gui", kWantsBool, "bool: Whether the canvas is drawn after the others, and without post-processing."),
    Property<&Canvas::GetViewRegionCenter, Set<&Canvas::SetViewRegionCenter, Vector2>>(
        "view_region_center", kWantsVector, "vector2: The point of the canvas in the middle of the window."),
    Property<&Canvas::GetViewRegionSize, Set<&Canvas::SetViewRegionSize, Vector2>>(
        "view_region_size", kWantsVector, "vector2: How many units of the canvas the window shows."),
};

} // namespace

IPyWorld2d &GetPyWorld2d() {
    static PyWorld2d service;
    return service;
}

// Create is passed without the Init wrapper, because it takes Python's raw arguments and ignores
// them.
bool AddCanvasType(PyObject *module) {
    return AddType<PyCanvas>(module, {.name = "world2d.canvas",
                                      .doc = "world2d.canvas: 场景管理类，无参数",
                                      .methods = kMethods,
                                      .attributes = kAttributes,
                                      .init = Create,
                                      .text = "world2d.canvas"});
}

} // namespace kivo::world2d
