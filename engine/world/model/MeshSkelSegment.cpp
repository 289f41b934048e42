#include "engine/world/model/MeshSkelSegment.h"

#include "engine/world/anim/SkeletalAnim.h"

#include <utility>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;
using math3d::detail::Float4;
using math3d::detail::LoadRow;

namespace {

// The weighted average of a vertex's bone matrices.
struct Blend {
    Float4 x, y, z, origin;

    Vector3 Direction(const Vector3 &v) const { return ToVector(v.x * x + v.y * y + v.z * z); }
    Vector3 Point(const Vector3 &v) const { return ToVector(v.x * x + v.y * y + v.z * z + origin); }
    static Vector3 ToVector(Float4 v) { return {v[0], v[1], v[2]}; }
};

// Calls `use` for each vertex that has a bone. If a vertex has only one, its weight counts as 1. Hot path.
template <class Use>
void ForEachBlend(std::span<const BoneIndices> bones, std::span<const BoneWeights> weights,
                  const std::array<uint8_t, 256> &remap, std::span<const Matrix> skin, Use use) {
    std::array<const Matrix *, 256> matrices;
    for (size_t bone = 0; bone < matrices.size(); ++bone)
        matrices[bone] = remap[bone] < skin.size() ? &skin[remap[bone]] : nullptr;
    for (size_t vertex = 0; vertex < bones.size(); ++vertex) {
        const BoneIndices &own = bones[vertex];
        const Matrix *m = matrices[own[0]];
        if (!m) continue;
        float weight = own[1] == kNoBone ? 1 : weights[vertex][0];
        Blend blend = {weight * LoadRow(m->m[0]), weight * LoadRow(m->m[1]), weight * LoadRow(m->m[2]),
                       weight * LoadRow(m->m[3])};
#pragma GCC unroll 3
        for (size_t i = 1; i < own.size(); ++i) {
            if (!(m = matrices[own[i]])) break;
            weight = weights[vertex][i];
            blend.x += weight * LoadRow(m->m[0]), blend.y += weight * LoadRow(m->m[1]);
            blend.z += weight * LoadRow(m->m[2]), blend.origin += weight * LoadRow(m->m[3]);
        }
        use(vertex, blend);
    }
}

} // namespace

void MeshSkelSegment::BindSkeleton(const Rig &rig) {
    const std::vector<uint32_t> &hashes = GetMeshData().GetMeshFile().skeleton.nameHashes;
    for (size_t bone = 0; bone < hashes.size(); ++bone) {
        const bool isInPlace = bone < rig.GetBoneCount() && rig.GetSkeleton().nameHashes[bone] == hashes[bone];
        boneRemap_[bone] = isInPlace ? uint8_t(bone) : rig.FindBoneByHash(hashes[bone]);
    }
    paletteSlots_.clear();
    for (uint8_t slot = 0; const uint8_t bone : GetMeshData().GetGpuBones()) {
        if (boneRemap_[bone] < rig.GetBoneCount()) paletteSlots_.push_back({slot, boneRemap_[bone]});
        ++slot;
    }
}

bool MeshSkelSegment::Catch(uint32_t &version) const {
    return std::exchange(version, player_.GetPoseVersion()) != player_.GetPoseVersion();
}

bool MeshSkelSegment::IsSkinned() const { return drawnPose_ == player_.GetPoseVersion(); }

bool MeshSkelSegment::Skin(bool withNormals) {
    if (!Catch(drawnPose_)) return false;
    if (!SharesVertices()) {
        SkinVertices(withNormals);
        return true;
    }
    player_.FillPalette(GetBonePalette(), paletteSlots_);
    return false;
}

void MeshSkelSegment::SkinVertices(bool withNormals) {
    const MeshVertexData &from = GetMeshData().GetVertexData();
    DeformedVertices &to = *GetOwnVertices();
    // Local copies, because the compiler would otherwise reload the pointers after every write.
    const Vector3 *positions = from.positions.data(), *normals = from.normals.data(), *tangents = from.tangents.data();
    Vector3 *newPositions = to.positions.data(), *newNormals = to.normals.data(), *newTangents = to.tangents.data();
    const bool withTangents = withNormals && from.storesTangents;
    ForEachBlend(from.bones, from.weights, boneRemap_, player_.GetSkinMatrices(), [=](size_t i, const Blend &blend) {
        newPositions[i] = blend.Point(positions[i]);
        if (withNormals) newNormals[i] = blend.Direction(normals[i]);
        if (withTangents) newTangents[i] = blend.Direction(tangents[i]);
    });
}

void MeshSkelSegment::UpdateDeformation() {
    const MeshVertexData &from = GetMeshData().GetVertexData();
    if (from.bones.empty() || !Catch(pickedPose_)) return;
    if (!SharesVertices()) {
        if (drawnPose_ != pickedPose_) SkinVertices(false);
        return;
    }
    std::vector<Vector3> &posed = GetPose().positions;
    if (posed.empty()) posed.assign(from.GetPositions().begin(), from.GetPositions().end());
    ForEachBlend(from.bones, from.weights, boneRemap_, player_.GetSkinMatrices(),
                 [&](size_t i, const Blend &blend) { posed[i] = blend.Point(from.positions[i]); });
}

void MeshSkelSegment::UpdatePicker() {
    const MeshVertexArrays *picker = GetMeshData().GetVertexArrays();
    if (!picker || picker->part->bones.empty() || !Catch(pickerPose_)) return;
    const std::span<const Matrix> skin = player_.GetSkinMatrices();
    if (picker->isRigid && boneRemap_[picker->bone] < skin.size()) {
        GetPose().pickerMatrix = std::make_unique<Matrix>(skin[boneRemap_[picker->bone]]);
        return;
    }
    const MeshGeometryPart &part = *picker->part;
    std::vector<Vector3> &positions = GetPose().pickerPositions;
    positions = part.positions;
    ForEachBlend(part.bones, part.weights, boneRemap_, skin,
                 [&](size_t i, const Blend &blend) { positions[i] = blend.Point(part.positions[i]); });
}

} // namespace kivo::world
