// world.space_object and world.visibleobject: what scripts can do with any object of the world.

#include "engine/common/memory/Held.h"
#include "engine/math3d/Line.h"
#include "engine/script/Errors.h"
#include "engine/script/Flag.h"
#include "engine/script/Mistakes.h"
#include "engine/script/PyCallback.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/IAttribute.h"
#include "engine/world/space/IReachCallback.h"
#include "engine/world/space/SpaceNode.h"

#include <map>

namespace kivo::world {

using namespace python;
using math3d::Matrix;
using math3d::Vector3;

namespace {

// Allocated once and never freed, so it remains usable while static objects are destroyed at exit.
// SetKindWrapper fills it, and PySpaceObject::Wrap reads it.
auto &g_kindWrappers = *new std::map<uint32_t, Ref (*)(ISpaceObject &)>; // by type id

// --- Placement

void SetPlacement(ISpaceNode &node, const Vector3 &position, const Vector3 &forward, const Vector3 &up) {
    // A vector of length 0 has no direction, so no orientation could be derived from it. The test
    // comes before the node is touched, and a refused call leaves the object where it was.
    if (forward.IsZero() || up.IsZero()) Raise(PyExc_TypeError, "forward or up must be a non-zero vector!");
    node.SetWorldOrientation(position, forward, up);
}

// Returns its own argument, so that the check fits into the middle of a call. The reference is
// valid only as long as the vector passed in. Only the zero vector is refused, and the length is
// not corrected: (0, 2, 0) goes on as it is, which is why the help text asks for length 1.
const Vector3 &RequireAxis(const Vector3 &axis) {
    if (axis.IsZero()) Raise(PyExc_TypeError, "axis must be a non-zero vector!");
    return axis;
}
void RotateAxis(ISpaceNode &node, const Vector3 &axis, float angle) { node.RotateAxis(RequireAxis(axis), angle); }
// The point and the checked axis together form the line in the world about which the object turns.
// RotateAxis needs no point, because its axis runs through the object's origin.
void RotateAxisInWorld(ISpaceNode &node, const Vector3 &position, const Vector3 &axis, float angle) {
    node.RotateAxisInWorld({position, RequireAxis(axis)}, angle);
}

// All elements except the rotation are 0, even the last one.
template <auto get>
Matrix GetRotation(const ISpaceNode &node) {
    // One body serves both rotation_matrix and world_rotation_matrix: the template argument is the
    // getter of the node, either relative to the parent or in the world.
    Matrix matrix;
    matrix.SetAxes((node.*get)());
    return matrix;
}
// Uses only the axes of the matrix. A translation in it is dropped, so assigning a full
// transformation to rotation_matrix turns the object without moving it.
template <auto set>
void SetRotation(ISpaceNode &node, const Matrix &matrix) {
    (node.*set)(matrix.GetAxes());
}

// The node writes into an argument, while the transformation attribute needs a getter that returns
// the matrix.
Matrix GetLocalMatrix(const ISpaceNode &node) {
    Matrix matrix;
    node.GetLocalMatrix(matrix);
    return matrix;
}

// Gives the same matrix as world_transformation, but each read also writes a warning to the log. A
// script that reads it in every frame therefore fills the log.
Matrix GetOldWorldMatrix(const ISpaceNode &node) {
    common::LogWarning("please get object.world_transformation instead of object.matrix");
    return node.GetWorldMatrix();
}
// Sets the placement just as world_transformation does, after the warning.
void SetOldWorldMatrix(ISpaceNode &node, const Matrix &matrix) {
    common::LogWarning("please set object.world_transformation instead of object.matrix");
    node.SetWorldMatrix(matrix);
}

// --- Moving

class ReachCallback final : public IReachCallback {
public:
    // The callable is stored without arguments, because the tuple contains the object that
    // arrives, which is known only in Invoke. The user data may be empty.
    ReachCallback(PyObject *callable, Ref userData) : callback_(callable, nullptr), userData_(std::move(userData)) {}

    // The object deletes itself, so it must come from new, as in MoveTo, and must not be used
    // after this call.
    void Release() override { delete this; }
    void Invoke(PyObject *target) override {
        // The script always gets two arguments, with None in place of missing user data, so a
        // callback for move_to needs two parameters even without any. PyTuple_Pack adds references
        // of its own to the items and returns a new tuple, which Take adopts. It returns null with
        // a Python error set if it fails, and that is what the else branch deals with.
        if (const Ref arguments = Ref::Take(PyTuple_Pack(2, target, userData_ ? userData_.Get() : Py_None)))
            callback_.Invoke(arguments.Get());
        else
            CheckScriptError();
    }
    bool IsSame(const void *callable) const override { return callback_.IsSame(callable); }
    // Shows the visitor both members that hold script objects. A new member of that kind must be
    // added here as well.
    void VisitScripts(Visitor &visit) override { visit(callback_), visit(userData_); }

private:
    PyCallback callback_;
    Ref userData_;
};

// Hands the whole request to the node, which carries out the movement over the following frames.
// The call itself returns at once.
void MoveTo(ISpaceNode &node, VectorArg<"Invalid dest which is not a math3d.vector!"> target, float speed,
            Opt<Ref> callback, Opt<Ref> userData, Opt<PyObject *> start, Opt<int> options) {
    // A starting_point that is not a vector, None for example, counts as not given and raises
    // nothing. Otherwise, start points into the script's own vector, which is certain to exist
    // only during this call. Without a callback no ReachCallback is created, and user_data is then
    // ignored. With one, the node receives a raw pointer, and Release is the way to end it.
    node.MoveTo(target, {.speed = speed,
                         .start = Instance<Vector3>::Check(start) ? &Instance<Vector3>::Of(start) : nullptr,
                         .onReach = callback.value ? new ReachCallback(callback.value.Get(), userData) : nullptr,
                         .options = uint32_t(options)});
}

// The argument is accepted so that force_update(True) and force_update(False) are both valid
// calls, but it is not read: the two do the same.
void ForceUpdate(ISpaceNode &node, Opt<bool>) {
    GraphOperation operation;
    node.GetObject()->Update();
}

// Changes no placement itself. It only tells the object that its placement has changed, which
// matters to a script that moves something while a frame is being drawn and cannot wait for the
// next update.
void NotifyMoved(ISpaceObject &self) {
    GraphOperation operation;
    self.OnMoved();
}

// --- The tree

bool Destroy(ISpaceObject &self) {
    // The object and its children may be gone after this line, so nothing below may use self. The
    // Python wrapper can outlive them, and its valid attribute then reads False.
    SafeReleaseWithChildren(self);
    return true;
}

// Takes the wrapper and not the object, so that it can answer with its own message after the
// object has been destroyed. An object without a node is in no scene and has no parent, so there
// is nothing to undo, and the result is still True.
bool RemoveFromParent(PySpaceObject &self) {
    if (!self.IsAlive()) Raise(PyExc_RuntimeError, "Invalid space object which has been destroy");
    if (ISpaceNode *node = self.Get()->GetSpaceNode()) node->RemoveFromParent();
    return true;
}

// Checks in the order in which the steps depend on each other: the wrapper must still have an
// object, that object needs a node, and only then can the node take the child.
bool SetParent(ISpaceObject &self, Arg<PySpaceObject, "invalid parent which is not a space object"> wrapper) {
    ISpaceObject *parent = wrapper.value.Get();
    if (!parent) Raise(PyExc_TypeError, "invalid parent which has been destroyed");
    // An object need not have a node from the start, but only a node can hold children, so one is
    // created on demand. It stays with the parent even if AddChild then refuses the child.
    ISpaceNode *node = EnsureSpaceNode(*parent);
    if (!node) Raise(PyExc_RuntimeError, "Can't create space node for parent");
    // The refusal becomes an exception, so a script cannot go on in the belief that the object is
    // attached.
    if (!node->AddChild(&self, false)) Raise(PyExc_RuntimeError, "set parent failed!");
    return true;
}

// The tree consists of nodes, while scripts deal with objects, hence the step back from the
// parent's node to its object. At the top of the tree the result is null, which a script sees as
// None.
ISpaceObject *GetParent(const ISpaceNode &node) { return node.GetParent() ? node.GetParent()->GetObject() : nullptr; }

// A scene without a wrapper is being destroyed, and must not get a new one.
Ref GetScene(const ISpaceObject &self) {
    // Three cases give None: the object has no node, its node is in no scene, or the scene has no
    // wrapper.
    IScene *scene = self.GetSpaceNode() ? self.GetSpaceNode()->GetScene() : nullptr;
    return Ref::Share(scene ? scene->GetScriptObject() : nullptr);
}

// --- Attributes and flags

Ref GetAttributeList(ISpaceNode &node) {
    // Names and values are copied into strings, so they do not depend on the iterator, which Held
    // releases when the loop ends. Only then is the Python tuple built. An object without
    // attributes gives an empty tuple.
    std::vector<std::pair<std::string, std::string>> pairs;
    for (const common::Held<IAttributeIter> next(node.GetAttribute().CreateIterator()); !next->IsEnd(); next->Next())
        pairs.emplace_back(next->GetName(), next->GetValue());
    return TupleOf(pairs);
}
void SetAttribute(ISpaceNode &node, const char *key, const char *value) { node.GetAttribute().SetValue(key, value); }
// An unknown key is no error: the script gets None and can test for it.
const char *GetAttribute(ISpaceNode &node, const char *key) { return node.GetAttribute().GetValue(key); }
void RemoveAttribute(ISpaceNode &node, const char *key) { node.GetAttribute().Remove(key); }

// In scripts, flags are signed numbers.
template <auto get>
int32_t GetFlags(const ISpaceNode &node) {
    // A mask with its highest bit set reads as a negative number: 0x80000001 becomes -2147483647.
    // Scripts should therefore test single bits with & and not compare sizes.
    return int32_t((node.*get)());
}

Long GetBillboardType(const ISpaceNode &node) { return {uint32_t(node.GetBillboardType())}; }
void SetBillboardType(ISpaceNode &node, Bits type) {
    // An unknown number only leads to a warning and is still passed to the node. The test takes
    // Facing as the highest type, so an enumerator added after it must also change this line.
    if (type.value > uint32_t(BillboardType::Facing))
        WarnAuthor("unknown billboard type %u: use a world.BILLBOARD_TYPE_... constant", type.value);
    node.SetBillboardType(BillboardType(type.value));
}

// Returns a copy, so the text stays valid whatever becomes of the string that GetResName returned.
std::string GetFileName(const ISpaceObject &self) { return self.GetResName().c_str(); }
const char *GetName(const ISpaceObject &self) { return self.GetName().c_str(); }
void SetName(ISpaceObject &self, const char *name) {
    // The object itself decides whether it may still be renamed. Its refusal is raised as an
    // error, so that a script does not go on to look for the object under a name it never got.
    if (!self.SetName(name)) Raise(PyExc_RuntimeError, "SpaceObject can not be renamed after added to scene!");
}

// The first parameter of each function decides what the method works on: the node for placement
// and movement, the object for its life and name, or the wrapper where a destroyed object needs an
// answer of its own.
constexpr Methods<PySpaceObject> kMethods = {
    Method<SetPlacement>("set_placement", "set_placement(pos, forward, up)\n"
                                          "Places the object in the world, and turns it to look in a direction."),
    Method<&ISpaceNode::Slide>("slide", "slide(offset)\n"
                                        "Moves the object along its own axes. Its scale multiplies the offset."),
    Method<&ISpaceNode::RotateX>("rotate_x", "rotate_x(radians)\n"
                                             "Rotates the object about its x axis."),
    Method<&ISpaceNode::RotateY>("rotate_y", "rotate_y(radians)\n"
                                             "Rotates the object about its y axis."),
    Method<&ISpaceNode::RotateZ>("rotate_z", "rotate_z(radians)\n"
                                             "Rotates the object about its z axis."),
    Method<RotateAxis>("rotate_axis", "rotate_axis(axis, radians)\n"
                                      "Rotates the object about an axis of length 1 through its origin."),
    Method<RotateAxisInWorld>("rotate_axis_in_world",
                              "rotate_axis_in_world(pos, axis, radians)\n"
                              "Rotates the object about an axis of length 1 through a point in the world."),
    Method<GetAttributeList>("get_attr_list", "get_attr_list() -> ((key, value), ...)\n"
                                              "Returns all attributes of the object."),
    Method<SetAttribute>("set_attr", "set_attr(key, value)\n"
                                     "Stores a string on the object, under a name."),
    Method<GetAttribute>("get_attr", "get_attr(key) -> str or None\n"
                                     "Returns an attribute of the object."),
    Method<RemoveAttribute>("remove_attr", "remove_attr(key)\n"
                                           "Removes an attribute of the object."),
    Method<Destroy>("destroy", "destroy() -> True\n"
                               "Destroys the object with all its children."),
    Method<RemoveFromParent>("remove_from_parent",
                             "remove_from_parent() -> True\n"
                             "Takes the object out of its scene, or from the object that carries it."),
    Method<SetParent>("set_parent", "set_parent(parent) -> True\n"
                                    "Attaches the object to another one, which then carries it. Raises RuntimeError if "
                                    "the object is in a scene or has a parent: call remove_from_parent first."),
    Method<GetParent>("get_parent", "get_parent() -> object or None\n"
                                    "Returns the object that carries this one."),
    Method<GetScene>("get_scene", "get_scene() -> scene or None\n"
                                  "Returns the scene that the object is in."),
    Method<NotifyMoved>(
        "notify_moved",
        "notify_moved()\n"
        "Updates immediately what depends on the placement, if you have changed it while a frame is drawn."),
    Method<MoveTo>("move_to",
                   "move_to(dest, speed, callback = None, user_data = None, starting_point = None, flag = 0)\n"
                   "Moves the object in a straight line to a point in the world, and then calls callback(object, "
                   "user_data). The object must not be attached to another one. The speed is in units per millisecond. "
                   "It does not stop in a pause. With the flag "
                   "MOVE_WITH_DETOUR_HEIGHT, the object follows the height of the navigation mesh."),
    Method<&ISpaceNode::StopMoving>("stop_move_to", "stop_move_to()\n"
                                                    "Ends move_to."),
    Method<ForceUpdate>("force_update", "force_update(update_children = True)\n"
                                        "Updates the object at once, instead of in the next frame."),
};

constexpr char kNoVector[] = "math3d.vector is needed!", kNoMatrix[] = "math3d.matrix is needed!";
constexpr char kNoFlag[] = "Invalid value for user_flag";

// A fast path for valid values, because scripts move thousands of objects per frame. Otherwise, the usual setter raises
// the matching error.
constexpr AttributeOf<PySpaceObject> kPosition =
    Property<&ISpaceNode::GetPosition, &ISpaceNode::SetPosition>("position", kNoVector);
int SetPosition(PyObject *self, PyObject *value, void *error) {
    // Needs no check of self, because Python's attribute descriptor has already refused objects of
    // other types. The wrapper may have lost its object, though, so the result can be null.
    const ISpaceObject *object = Instance<PySpaceObject>::Of(self).Get();
    ISpaceNode *node = object ? object->GetSpaceNode() : nullptr;
    // Whatever the short way cannot handle goes to the full setter: a destroyed object, one
    // without a node, a call from another thread, and a value that is not a vector. The type must
    // be tested before the next line, which reads the value as a Vector3 without looking.
    if (!node || !python::IsMainThread() || !Instance<Vector3>::Check(value)) return kPosition.set(self, value, error);
    node->SetPosition(Instance<Vector3>::Of(value));
    // Python takes 0 from a setter as success and -1 as a raised exception.
    return 0;
}

// position is bound to the fast SetPosition above, and the other attributes use the general way.
// Most placements come in pairs, one relative to the parent and one in the world, which agree only
// while the parent adds nothing of its own. valid is read from the wrapper, so it still works when
// the object is gone.
constexpr Attributes<PySpaceObject> kAttributes = {
    Property<&ISpaceNode::GetPosition, &SetPosition>("position", kNoVector,
                                                     "vector: The position, relative to the parent."),
    Property<&ISpaceNode::GetWorldPosition, &ISpaceNode::SetWorldPosition>("world_position", kNoVector,
                                                                           "vector: The position in the world."),
    Property<GetRotation<&ISpaceNode::GetRotation>, SetRotation<&ISpaceNode::SetRotation>>(
        "rotation_matrix", kNoMatrix, "matrix: The rotation, relative to the parent."),
    Property<GetRotation<&ISpaceNode::GetWorldRotation>, SetRotation<&ISpaceNode::SetWorldRotation>>(
        "world_rotation_matrix", kNoMatrix, "matrix: The rotation in the world."),
    Property<&ISpaceNode::GetScale, &ISpaceNode::SetScale>(
        "scale", kNoVector, "vector: The factors along the three axes, relative to the parent."),
    Property<&ISpaceNode::GetWorldScale, &ISpaceNode::SetWorldScale>(
        "world_scale", kNoVector, "vector: The factors along the three axes in the world."),
    Property<GetLocalMatrix, &ISpaceNode::SetLocalMatrix>(
        "transformation", kNoMatrix, "matrix: Position, rotation, and scale, relative to the parent."),
    Property<&ISpaceNode::GetWorldMatrix, &ISpaceNode::SetWorldMatrix>(
        "world_transformation", kNoMatrix, "matrix: Position, rotation, and scale in the world."),
    Property<GetOldWorldMatrix, SetOldWorldMatrix>("world_matrix", kNoMatrix,
                                                   "matrix: For older games. Use world_transformation."),
    Property<GetBillboardType, SetBillboardType>(
        "billboard_type", nullptr, "int: Whether the object turns to the camera: a BILLBOARD_TYPE_ constant."),
    Property<GetFlags<&ISpaceNode::GetInheritFlags>, &ISpaceNode::SetInheritFlags, FlagWord>(
        "inherit_flag", "invalid value for inherit_flag",
        "int: What the object takes over from its parent: INHERIT_ constants added up. They count from the next move "
        "on."),
    Property<&ISpaceNode::GetUserFlag, &ISpaceNode::SetUserFlag, FlagWord>("user_flag", kNoFlag,
                                                                           "int: A number for your own use."),
    Property<GetFlags<&ISpaceNode::GetFlag>, &ISpaceNode::SetFlag, FlagWord>(
        "scene_flag", kNoFlag, "int: Bits that the engine uses, for example SCENE_FLAG_DISABLE_CAMERA_SHAKE."),
    ReadOnly<&PySpaceObject::IsAlive>(
        "valid",
        "bool, read-only: Whether the object still exists. After destroy(), every other use raises an exception."),
    ReadOnly<&ISpaceNode::IsMoving>("is_auto_moving", "bool, read-only: Whether move_to moves the object."),
    ReadOnly<GetFileName>("filename", "str, read-only: The path of the object's file."),
    Property<GetName, SetName>("name", "Invalid value for space object name",
                               "str: The name of the object. Set it before you add the object to a scene."),
};

// An example for bias_offset: an object at a distance of 10 sorts by 100. With a bias of -50 it
// sorts by 50, and so is drawn after an object at a distance of 8, which sorts by 64.
// enable_postprocess has no getter, so a script that needs the value later must remember it.
constexpr Attributes<PyVisibleObject> kVisibleAttributes = {
    Property<&IVisibleObject::GetRenderLevel, &IVisibleObject::SetRenderLevel, Loose<int>>(
        "render_level", nullptr,
        "int: Transparent objects with a higher level are drawn later, and so over the others. From -8 to 7."),
    Property<&IVisibleObject::GetSortBias, &IVisibleObject::SetSortBias, Loose<float>>(
        "bias_offset", nullptr,
        "float: Is added to the square of the distance by which transparent objects are sorted. Lower values are drawn "
        "later."),
    Property<&IVisibleObject::IsSetVisible, &IVisibleObject::SetVisible, Flag>("visible", nullptr,
                                                                               "bool: Whether the object is shown."),
    WriteOnly<&IVisibleObject::SetPostProcessEnable, Flag>(
        "enable_postprocess", nullptr,
        "bool, write-only: If False, the object is drawn after the post-processing, and so stays sharp."),
    Property<&IVisibleObject::IsAffectByCamera, &IVisibleObject::SetAffectByCamera, Flag>(
        "affect_by_camera", nullptr,
        "bool: Whether the shaking and the zoom of the camera move the object on the screen."),
};

// The message is a template argument, so each type gets a plain function of its own that fits
// Python's init slot, which has no room for further data.
template <Literal error>
int RefuseInit(PyObject *, PyObject *, PyObject *) {
    PyErr_SetString(PyExc_RuntimeError, error.text);
    // With the exception set, -1 tells Python that the initialisation failed, so the script's call
    // raises and yields no object.
    return -1;
}

} // namespace

// A second call for the same type id replaces the first function. A kind has to be registered
// before its first object reaches Wrap.
void SetKindWrapper(uint32_t typeId, Ref (*wrap)(ISpaceObject &)) { g_kindWrappers[typeId] = wrap; }

Ref PySpaceObject::Wrap(ISpaceObject &object) {
    // An object that already has a wrapper gets the same one again. Scripts can therefore compare
    // objects with "is", and what they stored on a wrapper is found again.
    if (PyObject *known = object.GetScriptObject()) return Ref::Share(known);
    // Only the function for the kind knows which Python type fits. For an unregistered kind the
    // result is an empty Ref and no exception, so callers must be ready for it.
    const auto kind = g_kindWrappers.find(object.GetTypeId());
    return kind == g_kindWrappers.end() ? Ref() : kind->second(object);
}

// Neither type is a member of the module.
bool AddSpaceObjectTypes(PyObject *) {
    // The order matters: world.visibleobject names PySpaceObject as its base, which must therefore
    // be registered first. If that fails, the second registration is not tried. Both types refuse
    // direct construction with a message of their own.
    return RegisterType<PySpaceObject>({.name = "world.space_object",
                                        .doc = "Anything that has a place in the world.",
                                        .methods = kMethods,
                                        .attributes = kAttributes,
                                        .init = RefuseInit<"you can not use world.space_object directly!">,
                                        .text = "world.space_object"}) &&
           RegisterType<PyVisibleObject, PySpaceObject>(
               {.name = "world.visibleobject",
                .doc = "A space object that can be shown and hidden.",
                .attributes = kVisibleAttributes,
                .init = RefuseInit<"You can not use world.visible_object directly!">,
                .text = "world.visible_object"});
}

} // namespace kivo::world
