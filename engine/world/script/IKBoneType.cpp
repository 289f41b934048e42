// world.ikbone

#include "engine/script/Module.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/world/script/PyIKBone.h"

namespace kivo::world {

using namespace python;
using math3d::Quaternion;
using math3d::Vector3;

namespace {

using Limit = Opt<float, IKBone::kNoLimit>;

void Create(IKBone &self, uint16_t index, Limit minX, Limit maxX, Limit minY, Limit maxY, Limit minZ, Limit maxZ) {
    self = {.minAngles = {minX, minY, minZ}, .maxAngles = {maxX, maxY, maxZ}, .boneIndex = index};
}

Ref GetParts(const IKBone &bone) {
    return MakeTuple(bone.rotation, bone.position, bone.localRotation, bone.localPosition, bone.minAngles,
                     bone.maxAngles, bone.boneIndex);
}
void SetParts(IKBone &self, const Quaternion &rotation, const Vector3 &position, const Quaternion &localRotation,
              const Vector3 &localPosition, const Vector3 &minAngles, const Vector3 &maxAngles, uint16_t boneIndex) {
    self = {rotation, position, localRotation, localPosition, minAngles, maxAngles, boneIndex};
}

constexpr Attributes<IKBone> kAttributes = {
    Field<&IKBone::localPosition>("local_pos", "a math3d.vector is required!", "vector: Stored, and without effect."),
    Field<&IKBone::localRotation>("local_rot", "a math3d.rotation is required!",
                                  "rotation: Stored, and without effect."),
    ReadOnly<[](const IKBone &self) { return self.position; }>("position", "vector, read-only: Always zero."),
    ReadOnly<[](const IKBone &self) { return self.rotation; }>("rotation", "rotation, read-only: Always zero."),
};

} // namespace

bool AddIKBoneType(PyObject *module) {
    return AddType<IKBone>(module,
                           {.name = "world.ikbone",
                            .doc = "ikbone(bone_idx, min_x, max_x, min_y, max_y, min_z, max_z)\n"
                                   "A bone for model.set_ik, with the lowest and the highest angle for each axis, in "
                                   "degrees. An axis without limits does not turn.",
                            .attributes = kAttributes,
                            .init = Init<Create, "bone_idx", "min_x", "max_x", "min_y", "max_y", "min_z", "max_z">,
                            .text = "ikbone",
                            .parts = Parts<GetParts, SetParts>});
}

} // namespace kivo::world
