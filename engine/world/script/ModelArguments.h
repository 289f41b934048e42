#pragma once

#include "engine/script/Mistakes.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/script/PyModel.h"

// Arguments for animations, bones and sockets, which scripts give by index or name. None of this runs script code.

namespace kivo::world {

// For queries. A model without a skeleton gets a player without bones and animations.
inline const SkeletalAnim &GetPlayer(IModel &model) {
    static const SkeletalAnim &none = *new SkeletalAnim;
    const ModelSkeletal *character = ModelSkeletal::Of(&model);
    return character ? character->GetAnimPlayer() : none;
}

// kNoAnim if the model has no animation with the name, or if `value` has another type. An index is not checked.
inline AnimIndex FindAnimArg(IModel &model, PyObject *value) {
    if (PyInt_Check(value)) return AnimIndex(PyInt_AS_LONG(value));
    const python::ScriptText name(value);
    return name ? GetPlayer(model).GetRig().FindAnim(name) : kNoAnim;
}
// Raises an exception where FindAnimArg returns kNoAnim.
inline AnimIndex ResolveAnimArg(IModel &model, PyObject *value) {
    const AnimIndex anim = FindAnimArg(model, value);
    if (anim != kNoAnim || PyInt_Check(value)) return anim;
    const python::ScriptText name(value);
    if (!name) python::Raise(PyExc_TypeError, "an int or string is required!");
    python::Raise(PyExc_TypeError, "anim name [%s] does not exists!", name.Get());
}

// -1 if there is no such bone. An index is not checked against the number of bones.
inline int ResolveBoneArg(IModel &model, PyObject *value) {
    if (PyInt_Check(value)) return int(std::clamp<long>(PyInt_AS_LONG(value), -1, INT32_MAX));
    const python::ScriptText name(value);
    const uint8_t bone = name ? GetPlayer(model).FindBone(name) : kNoBone;
    return bone == kNoBone ? -1 : bone;
}

// For commands. Warns the author of the script about something that the model does not have.
inline void WarnOfMissing(IModel &model, const char *kind, PyObject *value) {
    const python::ScriptText text(value);
    const std::string name = text                 ? text.Get()
                             : PyInt_Check(value) ? std::to_string(PyInt_AS_LONG(value))
                                                  : Py_TYPE(value)->tp_name;
    python::WarnAuthor("%s has no %s %s", model.GetResName().c_str(), kind, name.c_str());
}
inline AnimIndex ExpectAnimArg(IModel &model, PyObject *value) {
    const AnimIndex anim = FindAnimArg(model, value);
    if (anim == kNoAnim || !GetPlayer(model).GetAnim(anim)) WarnOfMissing(model, "animation", value);
    return anim;
}
// Whether the animation has an event with the name `key`. If `isGrouped` is set, `key` can also be the name of a group.
inline bool HasKey(IModel &model, AnimIndex anim, std::string_view key, bool isGrouped) {
    const Rig &rig = GetPlayer(model).GetRig();
    const AnimLocation location = rig.LocateAnim(anim);
    return location && std::ranges::any_of(rig.GetSet(location.set).GetAnimEvents(location.anim).events,
                                           [&](const AnimEvent &event) {
                                               return event.name == key || (isGrouped && event.groupName == key);
                                           });
}
inline bool ExpectKey(IModel &model, AnimIndex anim, const char *key, bool isGrouped) {
    if (HasKey(model, anim, key, isGrouped)) return true;
    python::WarnAuthor("%s: no event %s in this animation", model.GetResName().c_str(), key);
    return false;
}
inline int ExpectBoneArg(IModel &model, PyObject *value) {
    const int bone = ResolveBoneArg(model, value);
    if (uint32_t(bone) >= GetPlayer(model).GetBoneCount()) WarnOfMissing(model, "bone", value);
    return bone;
}

// -1 if there is no such socket.
inline int FindSocket(IModel &self, PyObject *value) {
    if (const python::ScriptText name{value}) return Model::Of(&self)->GetSocketIndex(name);
    return PyInt_Check(value) && size_t(PyInt_AS_LONG(value)) < self.GetSocketCount() ? int(PyInt_AS_LONG(value)) : -1;
}
// Same as FindSocket, but logs a warning if there is no such socket.
inline int ResolveSocketArg(IModel &self, PyObject *value) {
    const int socket = FindSocket(self, value);
    if (socket >= 0) return socket;
    if (const python::ScriptText name{value})
        python::WarnAuthor("model[%s] doesn't have socket[%s]!", self.GetResName().c_str(), name.Get());
    else if (PyInt_Check(value))
        python::WarnAuthor("socket idx[%d] does not exists! valid index range is [0 - %d) in model [%s]",
                           int(PyInt_AS_LONG(value)), int(self.GetSocketCount()), self.GetResName().c_str());
    else
        python::WarnAuthor("an int or string is required!");
    return -1;
}

} // namespace kivo::world
