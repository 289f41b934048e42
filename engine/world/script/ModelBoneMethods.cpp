// The methods of world.model for its bones and sockets, and for the objects that are attached to them.

#include "engine/script/As.h"
#include "engine/script/Extend.h"
#include "engine/world/mesh/SocketData.h"
#include "engine/world/model/BoneLinks.h"
#include "engine/world/script/ModelArguments.h"
#include "engine/world/script/PyIKBone.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using namespace python;
using common::LogWarning;
using math3d::Matrix;
using math3d::Quaternion;
using math3d::Vector3;

namespace {

// Turns a script value into the object behind it. A value of another type raises TypeError with
// `wrongType`, and a wrapper whose object is gone raises RuntimeError with `dead`. The result is a
// reference, so callers need no test for null.
ISpaceObject &RequireObject(PyObject *value, const char *wrongType, const char *dead = "Invalid space object!") {
    const PySpaceObject *wrapper = As<PySpaceObject>(value);
    if (!wrapper) Raise(PyExc_TypeError, "%s", wrongType);
    if (!wrapper->Get()) Raise(PyExc_RuntimeError, "%s", dead);
    return *wrapper->Get();
}

// Does nothing for a model without a skeleton.
template <class Change>
void ChangeBones(IModel &self, Change change) {
    // Runs `change` on the player and reports the new pose afterwards, so that OnPoseChanged sees
    // the result. A function that changed the player without going through here would have to make
    // that report itself.
    ModelSkeletal *character = ModelSkeletal::Of(&self);
    if (!character) return;
    change(character->GetAnimPlayer());
    character->OnPoseChanged();
}

// --- Bones

int RequireBone(IModel &self, PyObject *value) {
    // Refuses only unknown names and negative numbers. An index beyond the last bone passes, so
    // functions that read the bone's data use RequireRealBone. Scripts also call this function
    // directly, as get_bone_by_name.
    const int bone = ResolveBoneArg(self, value);
    if (bone < 0) Raise(PyExc_TypeError, "Invalid bone !");
    return bone;
}
uint32_t RequireRealBone(IModel &self, PyObject *value) {
    // The cast turns -1 into 0xFFFFFFFF, so one comparison catches unknown names and indices that
    // are too high. A model without a skeleton has no bones and fails for every argument, so
    // callers can rely on a skeleton afterwards.
    const auto bone = uint32_t(ResolveBoneArg(self, value));
    if (bone >= GetPlayer(self).GetBoneCount()) Raise(PyExc_TypeError, "Invalid bone !");
    return bone;
}

int GetBoneCount(IModel &self) { return int(GetPlayer(self).GetBoneCount()); }
int GetRootBoneCount(IModel &self) { return int(GetPlayer(self).GetRig().GetRootBones().size()); }
int GetRootBone(IModel &self, Opt<int> index) {
    const std::span roots = GetPlayer(self).GetRig().GetRootBones();
    // A negative index becomes a huge one through the cast. With 2 roots, only 0 and 1 give a
    // bone.
    return size_t(int(index)) < roots.size() ? roots[size_t(int(index))] : -1;
}
int GetParentBone(IModel &self, int bone) {
    const std::span links = GetPlayer(self).GetRig().GetLinks();
    // The rig marks a missing parent with kNoBone, which scripts see as -1. An index outside the
    // rig gives -1 too, so the result does not tell a root from a wrong index.
    return size_t(bone) < links.size() && links[size_t(bone)].parent != kNoBone ? links[size_t(bone)].parent : -1;
}
bool HasBone(IModel &self, Arg<const char *, "invalid parameter!"> name) {
    return GetPlayer(self).FindBone(name.value) != kNoBone;
}
std::string GetBoneName(IModel &self, PyObject *bone) {
    return GetPlayer(self).GetBoneName(RequireRealBone(self, bone));
}
std::tuple<Vector3, Quaternion, Vector3> GetBonePrs(IModel &self, PyObject *bone) {
    // Copies the placement, so that the tuple is built from one state. The pointer is used without
    // a test because RequireRealBone lets only existing bones through.
    const TransInfo local = *GetPlayer(self).GetBonePrs(RequireRealBone(self, bone));
    return {local.position, local.GetQuaternion(), local.scale};
}
void SetBonePrs(IModel &self, PyObject *value, float weight, Opt<PyObject *> position, Opt<PyObject *> rotation,
                Opt<PyObject *> scale) {
    const uint32_t bone = RequireRealBone(self, value);
    ChangeBones(self, [&](SkeletalAnim &player) {
        // As returns null for a part that is left out, for None and for a value of another type,
        // so none of these raises an error here. set_bone_matrix is stricter.
        player.SetBonePrs(bone, weight, As<Vector3>(position), As<Quaternion>(rotation), As<Vector3>(scale));
    });
}
std::optional<Matrix> GetBoneMatrix(IModel &self, PyObject *bone, Opt<int> space, Opt<float, -1.f> time) {
    ModelSkeletal *character = ModelSkeletal::Of(&self);
    Matrix matrix;
    // An unknown bone does not raise here. It becomes 0xFFFFFFFF and goes to the skeleton, and the
    // script gets None where GetBoneMatrix returns false.
    const auto index = uint32_t(ResolveBoneArg(self, bone));
    if (character && character->GetBoneMatrix(index, matrix, BoundsSpace(int(space)), time)) return matrix;
    return {};
}
void SetBoneMatrix(IModel &self, PyObject *value, float /*weight*/, Opt<PyObject *> matrix, Opt<int> /*space*/) {
    // The bone is checked first, so a wrong one raises even if no matrix is given. Without a
    // matrix, the call changes nothing.
    const uint32_t bone = RequireRealBone(self, value);
    if (PyObject *given = matrix; !given || given == Py_None) return;
    if (!As<Matrix>(matrix)) Raise(PyExc_TypeError, "a math3d.matrix is required!");
    // There is a skeleton at this point, since RequireRealBone raises for a model without bones.
    ModelSkeletal::Of(&self)->SetBoneMatrix(bone, *As<Matrix>(matrix));
}
std::optional<Matrix> GetBoneTransInfo(IModel &self, PyObject *anim, PyObject *bone, float time, Opt<bool> async) {
    ModelSkeletal *character = ModelSkeletal::Of(&self);
    if (!character) return {};
    // FindAnimArg and ResolveBoneArg answer unknown names with kNoAnim and -1 instead of an
    // exception, so the sampling decides. Where it yields nothing, the script gets None.
    const std::optional<TransInfo> local = character->GetAnimPlayer().SampleBoneAt(
        FindAnimArg(self, anim), uint32_t(ResolveBoneArg(self, bone)), time, async);
    std::optional<Matrix> matrix;
    if (local) local->ToMatrix(matrix.emplace());
    return matrix;
}
void UpdateBone(IModel &self) {
    if (ModelSkeletal *character = ModelSkeletal::Of(&self)) character->UpdateBone();
}
void ResetBones(IModel &self) {
    ChangeBones(self, [](SkeletalAnim &player) { player.ResetBones(); });
}
template <bool disconnected>
void SetDisconnected(IModel &self, PyObject *value) {
    const int bone = ExpectBoneArg(self, value);
    // Only an index can get here without a skeleton: a name resolves to -1 on such a model, and
    // ExpectBoneArg has already warned about it.
    if (bone >= 0 && !ModelSkeletal::Of(&self)) common::LogError("Model has no skeletal!");
    ChangeBones(self, [&](SkeletalAnim &player) { player.SetBoneDisconnected(uint32_t(bone), disconnected); });
}
std::optional<bool> IsBoneConnected(IModel &self, PyObject *value) {
    const int bone = ResolveBoneArg(self, value);
    // None tells the script that the bone name is unknown, which False would hide. The player
    // keeps the opposite fact, that a bone is disconnected, so its answer is negated.
    return bone < 0 ? std::nullopt : std::optional(!GetPlayer(self).IsBoneDisconnected(uint32_t(bone)));
}
bool LockBone(IModel &self, PyObject *value, int axes) {
    const int bone = ExpectBoneArg(self, value);
    ChangeBones(self, [&](SkeletalAnim &player) { player.LockBone(uint32_t(bone), uint32_t(axes)); });
    return bone >= 0;
}
Vector3 GetBonesBox(IModel &self) {
    Vector3 center, half;
    GetPlayer(self).GetBounds(center, half);
    return half;
}

// Marks the pose as changed, so that a character without a running animation also reaches for the target, or stops
// doing so.
template <class Change>
void ChangeIk(IModel &self, Change change) {
    ChangeBones(self, change);
    if (ModelSkeletal *character = ModelSkeletal::Of(&self)) character->MarkDirty();
}

void SetIk(IModel &self, PyObject *chain, Opt<PyObject *> offset, Opt<int> /*method*/, Opt<int, 20> passes,
           std::optional<float> epsilon) {
    if (!PyList_Check(chain)) Raise(PyExc_TypeError, "a list with number of element larger then 1 is required!");
    // The joints are copied, so later changes to the script's list do not reach them. The player
    // gets nothing until the whole list has been read, so an item of a wrong type leaves its
    // present chain in place.
    std::vector<IKBone> joints;
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(chain); ++i) {
        const IKBone *joint = As<IKBone>(PyList_GET_ITEM(chain, i));
        if (!joint) Raise(PyExc_TypeError, "a ikbone is required!");
        joints.push_back(*joint);
    }
    // Null if the offset is left out or is no vector, and an empty Vector3 then takes its place.
    // If the script gives no `epsilon`, it is passed on without a value, and the default depends
    // on the chain's length.
    const Vector3 *end = As<Vector3>(offset);
    ChangeIk(self, [&](SkeletalAnim &player) { player.SetIk(joints, end ? *end : Vector3{}, passes, epsilon); });
}
void SetIkTarget(IModel &self, PyObject *value) {
    const Vector3 *target = As<Vector3>(value);
    // Checked before ChangeIk, so that a wrong value neither moves the target nor marks the pose
    // as changed.
    if (!target) Raise(PyExc_TypeError, "a math3d.vector is required!");
    ChangeIk(self, [&](SkeletalAnim &player) { player.SetIkTarget(*target); });
}
void StopIk(IModel &self) {
    ChangeIk(self, [](SkeletalAnim &player) { player.StopIk(); });
}

// --- Sockets

uint32_t RequireSocket(IModel &self, PyObject *value) {
    // One of three ways to treat a missing socket. This one raises ValueError, for functions that
    // cannot go on without one. ResolveSocketArg logs a warning and returns -1, and FindSocket
    // returns -1 in silence.
    const int socket = FindSocket(self, value);
    if (socket < 0) Raise(PyExc_ValueError, "Socket index is out of range");
    return uint32_t(socket);
}

int GetSocketCount(IModel &self) { return int(self.GetSocketCount()); }
std::string GetSocketName(IModel &self, PyObject *socket) {
    return Model::Of(&self)->GetSocket(RequireSocket(self, socket))->name;
}
int GetSocketIndex(IModel &self, Arg<const char *, "invalid parameters, must be string type!!!"> name) {
    return Model::Of(&self)->GetSocketIndex(name.value);
}
std::optional<Matrix> GetSocketMatrix(IModel &self, PyObject *value, Opt<int> space) {
    const int socket = ResolveSocketArg(self, value);
    Matrix matrix;
    if (socket >= 0 && Model::Of(&self)->GetSocketMatrix(uint32_t(socket), matrix, BoundsSpace(int(space))))
        return matrix;
    return {};
}
int GetSocketObjCount(IModel &self, PyObject *value) {
    const int socket = ResolveSocketArg(self, value);
    // Counts the entries in the socket's data and not what hangs there now, which ListCarried
    // finds.
    return socket < 0 ? 0 : int(Model::Of(&self)->GetSocket(uint32_t(socket))->boundObjects.size());
}
std::string GetSocketObjFile(IModel &self, PyObject *socket, Opt<int> slot) {
    // A missing socket raises ValueError, but a slot without an object only gives an empty string.
    // A negative slot is a huge number after the cast.
    const SocketObjectData *object =
        Model::Of(&self)->GetSocket(RequireSocket(self, socket))->GetBoundObject(uint32_t(int(slot)));
    return object ? object->path : "";
}
ISpaceObject *GetSocketObj(IModel &self, PyObject *socket, Opt<int> slot) {
    const int index = FindSocket(self, socket);
    // The slot has to be checked before it is cut to 16 bits: 65536 would become 0 in a uint16_t
    // and return the object of slot 0. Negative slots are huge after the first cast and are
    // refused too, as is kNone, which is no real slot.
    if (index < 0 || uint32_t(int(slot)) >= ModelBinding::kNone) return nullptr;
    return Model::Of(&self)->GetSocketObj(uint32_t(index), uint16_t(int(slot)), true);
}

// Lists the objects on a socket, or on all sockets if `socket` is empty.
Ref ListCarried(IModel &self, std::optional<uint32_t> socket) {
    // Walks the children of the model's node, so it finds what is attached at this moment. A model
    // without a node gives an empty list.
    Ref list = Ref::Take(PyList_New(0));
    const SpaceNode *node = SpaceNode::Of(self.GetSpaceNode());
    // GetChild returns null behind the last child, which ends the loop. The condition also ends it
    // at once if the list could not be created or there is no node.
    for (uint32_t i = 0; const SpaceNode *child = list && node ? node->GetChild(i) : nullptr; ++i) {
        const ModelBinding binding = child->GetAttachment();
        const bool isOnSocket = binding.model && binding.mode == IAttachmentHost::Mode::Socket;
        // If `socket` is empty, value_or returns the child's own index, which equals itself, so no
        // child is dropped for its socket. If it is 2, a child on socket 3 is skipped because 2 !=
        // 3.
        if (!isOnSocket || !child->GetObject() || socket.value_or(binding.index) != binding.index) continue;
        if (const Ref wrapper = PySpaceObject::Wrap(*child->GetObject())) PyList_Append(list.Get(), wrapper.Get());
    }
    return list;
}
Ref GetSocketObjects(IModel &self, PyObject *socket) {
    // A model with no node or no sockets gives an empty list, whatever socket the script asks for.
    // Otherwise an unknown socket raises ValueError. The 0 is only there to fill the parameter.
    const bool hasAny = self.GetSpaceNode() && self.GetSocketCount() > 0;
    return ListCarried(self, hasAny ? RequireSocket(self, socket) : 0);
}
Ref GetAllSocketObjects(IModel &self) { return ListCarried(self, {}); }

// --- Attached objects

bool Bind(IModel &self, PyObject *value, PyObject *object, Opt<int> bindType) {
    const int socket = ResolveSocketArg(self, value);
    // The socket decides first: if it is missing, the method returns False and the object is not
    // even checked. kNone is passed because the object takes no numbered slot.
    return socket >= 0 &&
           Model::Of(&self)->AttachToSocket(&RequireObject(object, "a spaceobject is required!"), uint32_t(socket),
                                            ModelBinding::kNone, uint8_t(int(bindType)));
}
void BindBone(IModel &self, PyObject *value, PyObject *carried, Opt<PyObject *> matrix, Opt<int, 7> bindType) {
    if (PyObject *given = matrix; given && given != Py_None) {
        if (!As<Matrix>(given)) Raise(PyExc_TypeError, "a math3d.matrix is required!");
        LogWarning("bind bone do not support matrix offset any more! use obj.transformation = mat after binding");
    }
    // Both arguments are checked before anything is attached. On a model without a skeleton, a
    // name already raises here, while an index gets as far as the error in the log.
    const int bone = RequireBone(self, value);
    ISpaceObject &object = RequireObject(carried, "a space object is required!");
    if (ModelSkeletal *character = ModelSkeletal::Of(&self))
        character->AttachToBone(&object, uint32_t(bone), uint8_t(int(bindType)));
    else
        common::LogError("Model::AttachToBone failed: I am not a skeletal model!");
}
bool UnbindSpaceObject(PyObject *value, const char *forIndex) {
    // Has to come before RequireObject, whose general message would not tell a script that passes
    // an index what to change.
    if (PyInt_Check(value)) Raise(PyExc_TypeError, "%s", forIndex);
    ISpaceNode *node = RequireObject(value, "Invalid parameter!", "unbinding invalid space object!").GetSpaceNode();
    // An object may have no node. Then there is nothing to detach, and the result is False.
    if (node) node->RemoveFromParent();
    return node != nullptr;
}
bool Unbind(IModel &self, PyObject *object) {
    if (!self.GetSpaceNode()) Raise(PyExc_RuntimeError, "model has no space node!");
    return UnbindSpaceObject(object,
                             "We don't support remove socket object by index anymore, please contact kivo group");
}
// The work needs only the object, because its node knows its parent. The model is there for the
// signature of the method.
bool UnbindBone(IModel &, PyObject *object) {
    return UnbindSpaceObject(object, "We don't support remove all bone objects anymore, please contact kivo group");
}

// Reads the limits of a ragdoll constraint. None does not change them. Runs no script code.
void ReadLimits(PyObject *limits, float &lower, float &upper) {
    if (!limits || limits == Py_None) return;
    constexpr char kError[] = "constraint should be a tuple with size 2!";
    if (!PyTuple_Check(limits) || PyTuple_GET_SIZE(limits) != 2) Raise(PyExc_TypeError, kError);
    // `lower` is already written if reading the second number raises. This has no effect, because
    // the exception also ends TrackModel, which owns the ModelLink.
    lower = Value<float>::Read(PyTuple_GET_ITEM(limits, 0), kError);
    upper = Value<float>::Read(PyTuple_GET_ITEM(limits, 1), kError);
}

bool TrackModel(IModel &self, PyObject *other, PyObject *otherSocket, Opt<PyObject *> ownSocket, Opt<PyObject *> x,
                Opt<PyObject *> y, Opt<PyObject *> z) {
    const PyModel *wrapper = As<PyModel>(other);
    if (!wrapper || !wrapper->Get()) Raise(PyExc_TypeError, "invalid parameter for other_model");
    IModel &leader = *wrapper->Get();
    const auto sceneOf = [](IModel &model) {
        return model.GetSpaceNode() ? model.GetSpaceNode()->GetScene() : nullptr;
    };
    // Without the first test, two models that are in no scene would compare as equal and pass.
    // After both tests, the leader has a scene too.
    if (!sceneOf(self) || sceneOf(self) != sceneOf(leader))
        Raise(PyExc_RuntimeError, "models are not in the same scene!");
    const int socket = ResolveSocketArg(leader, otherSocket);
    if (socket < 0) Raise(PyExc_TypeError, "invalid parameter, other_model_socket not found!");
    PyObject *own = ownSocket;
    // -1 as the own socket stands for the model's origin. It comes from a missing argument or
    // None, and also from a socket that is not found, for which ResolveSocketArg logs a warning.
    ModelLink link = {Model::Of(&self), Model::Of(&leader), own && own != Py_None ? ResolveSocketArg(self, own) : -1,
                      socket};
    // An axis without limits keeps the values that ModelLink starts with. All arguments are read
    // before AttachByBone, so a wrong one raises before any link is made.
    ReadLimits(x, link.angularLower.x, link.angularUpper.x);
    ReadLimits(y, link.angularLower.y, link.angularUpper.y);
    ReadLimits(z, link.angularLower.z, link.angularUpper.z);
    return AttachByBone(link);
}
void StopTracking(IModel &self) { DetachByBone(*Model::Of(&self)); }

// The defaults in the help texts have to agree with the Opt types of the functions: 20 for
// `passes` in SetIk is iter_max = 20 here, and 7 for `bindType` in BindBone is bind_type = 7.
constexpr Methods<PyModel> kMethods = {
    Method<TrackModel>(
        "track_model",
        "track_model(other, its_socket, my_socket = None, x = None, y = None, z = None) -> bool\n"
        "Lets the model follow a socket of another one, by its own socket or its origin. x, y, and z limit how far a "
        "ragdoll turns there, each as (lowest, highest) in radians. Both must be in the same scene."),
    Method<StopTracking>("stop_tracking", "stop_tracking()\n"
                                          "Ends track_model."),
    Method<GetBoneCount>("get_bone_count", "get_bone_count() -> int\n"
                                           "Returns the number of bones."),
    Method<GetRootBoneCount>("get_root_bone_count", "get_root_bone_count() -> int\n"
                                                    "Returns the number of bones without a parent."),
    Method<GetRootBone>("get_root_bone", "get_root_bone(root_idx = 0) -> int\n"
                                         "Returns the index of a bone without a parent, or -1."),
    Method<GetParentBone>("get_parent_bone", "get_parent_bone(index) -> int\n"
                                             "Returns the index of a bone's parent, or -1 if it has none."),
    Method<HasBone>("has_bone", "has_bone(name) -> bool\n"
                                "Returns whether there is a bone with this name."),
    Method<RequireBone>("get_bone_by_name", "get_bone_by_name(name) -> int\n"
                                            "Returns the index of a bone. Raises TypeError if there is none."),
    Method<GetBoneName>("get_bone_name", "get_bone_name(bone) -> str\n"
                                         "Returns the name of a bone."),
    Method<GetBonePrs>("get_bone_prs", "get_bone_prs(bone) -> (position, rotation, scale)\n"
                                       "Returns the placement of a bone in the space of its parent."),
    Method<SetBonePrs>("set_bone_prs", "set_bone_prs(bone, weight, pos = None, rot = None, scale = None)\n"
                                       "Places a bone in the space of its parent, until the next update of the pose. "
                                       "The weight, from 0 to 1, is the share of the new values."),
    Method<GetBoneMatrix>("get_bone_matrix",
                          "get_bone_matrix(bone, space_type = 0, time = -1) -> matrix\n"
                          "Returns the placement of a bone in a space, which is a SPACE_TYPE_ constant. A time in "
                          "milliseconds asks for another moment of the animation."),
    Method<SetBoneMatrix>(
        "set_bone_matrix",
        "set_bone_matrix(bone, weight, mat = None, space_type = 0)\n"
        "Places a bone in the world, until the next update of the pose. The weight and the space have no effect."),
    Method<GetBoneTransInfo>("get_bone_trans_info",
                             "get_bone_trans_info(anim, bone, time, async = False) -> matrix\n"
                             "Returns where a bone is at a time of an animation, in the space of its parent, or None."),
    Method<UpdateBone>("update_bone", "update_bone()\n"
                                      "Advances the animations of the bones by one frame immediately."),
    Method<ResetBones>("reset_bones", "reset_bones()\n"
                                      "Puts all bones into the pose in which the model was built."),
    Method<SetDisconnected<true>>("disconnect_bone", "disconnect_bone(bone)\n"
                                                     "Lets the animation no longer move a bone and its children."),
    Method<SetDisconnected<false>>("connect_bone", "connect_bone(bone)\n"
                                                   "Lets the animation move a bone again."),
    Method<IsBoneConnected>("is_bone_connected", "is_bone_connected(bone) -> bool\n"
                                                 "Returns whether the animation moves a bone."),
    Method<LockBone>("lock_bone", "lock_bone(bone, axes) -> bool\n"
                                  "Keeps a bone from moving along some axes, which are BONE_LOCK_ constants added up."),
    Method<SetIk>(
        "set_ik",
        "set_ik(ikbones, offset = None, method = 0, iter_max = 20, epsilon = a thousandth of the chain's length)\n"
        "Lets a chain of bones reach for the target of set_ik_target. ikbones is a list of world.ikbone. offset is the "
        "point of the last bone that reaches the target, and epsilon how near is near enough. method has no effect."),
    Method<SetIkTarget>("set_ik_target", "set_ik_target(point)\n"
                                         "Sets the target of set_ik, in the space of the model."),
    Method<StopIk>("stop_ik", "stop_ik()\n"
                              "Ends set_ik."),
    Method<GetSocketCount>("get_socket_count", "get_socket_count() -> int\n"
                                               "Returns the number of sockets."),
    Method<GetSocketName>("get_socket_name", "get_socket_name(index) -> str\n"
                                             "Returns the name of a socket."),
    Method<GetSocketIndex>("get_socket_index", "get_socket_index(name) -> int\n"
                                               "Returns the index of a socket, or -1 if there is none with this name."),
    Method<GetSocketMatrix>("get_socket_matrix", "get_socket_matrix(socket, space = 0) -> matrix\n"
                                                 "Returns the placement of a socket in a space, which is a SPACE_TYPE_ "
                                                 "constant. Returns None if there is no such socket."),
    Method<GetSocketObjCount>("get_socket_obj_count", "get_socket_obj_count(socket) -> int\n"
                                                      "Returns how many objects the model's files put on a socket."),
    Method<GetSocketObjFile>("get_socket_obj_file",
                             "get_socket_obj_file(socket, obj_idx = 0) -> str\n"
                             "Returns the path of an object that the model's files put on a socket."),
    Method<GetSocketObj>("get_socket_obj", "get_socket_obj(socket, obj_idx = 0) -> object\n"
                                           "Returns an object that the model's files put on a socket, or None."),
    Method<GetSocketObjects>("get_socket_objects", "get_socket_objects(socket) -> list\n"
                                                   "Returns the objects that are on a socket now."),
    Method<GetAllSocketObjects>("get_all_objects_on_sockets", "get_all_objects_on_sockets() -> list\n"
                                                              "Returns the objects that are on any socket now."),
    Method<Bind>("bind", "bind(socket, object, bind_type = 0) -> bool\n"
                         "Attaches an object to a socket, which then carries it. bind_type is a BIND_TYPE_ constant. "
                         "Returns False if there is no such socket."),
    Method<Unbind>("unbind", "unbind(object) -> bool\n"
                             "Detaches an object from its socket. It is then in no scene."),
    Method<BindBone>("bind_bone",
                     "bind_bone(bone, object, mat = None, bind_type = 7)\n"
                     "Attaches an object to a bone. mat has no effect: set the object's position afterwards."),
    Method<UnbindBone>("unbind_bone", "unbind_bone(object) -> bool\n"
                                      "Detaches an object from its bone. It is then in no scene."),
};
constexpr Attributes<PyModel> kAttributes = {
    ReadOnly<GetBonesBox>("bones_bounding_box", "vector, read-only: Half the size of the box around the bones.")};

} // namespace

// There are no constants to add here, so the module is not used. If adding the methods fails, the
// attributes are not tried and the result is false.
bool AddModelBoneMethods(PyObject *) { return AddMethods<PyModel>(kMethods) && AddAttributes<PyModel>(kAttributes); }

} // namespace kivo::world
