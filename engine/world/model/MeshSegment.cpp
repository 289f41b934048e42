#include "engine/world/model/MeshSegment.h"

#include "engine/render/effect/IShaderMacro.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/mesh/PointBounds.h"

namespace kivo::world {

using math3d::Vector3;

struct MeshSegment::Own {
    explicit Own(const MeshVertexData &from)
        : vertices{{from.GetPositions().begin(), from.GetPositions().end()},
                   {from.GetNormals().begin(), from.GetNormals().end()},
                   {from.tangents.begin(), from.tangents.end()}},
          buffer(from, vertices) {}

    DeformedVertices vertices;
    PooledMeshBuffer buffer;
};

MeshSegment::MeshSegment(MeshData &data)
    : data_(common::Hold(&data)), materials_(&data.GetMaterialVariants().GetOriginal(*data.GetMaterialGroup())),
      subMeshCount_(data.GetSubMeshCount()), motion_(MeshMotion::Make(data)) {
    data.PrepareForModels();
    if (subMeshCount_ > 1) manySubMeshes_ = std::make_unique<RenderOrder[]>(subMeshCount_);
    for (uint32_t i = 0; i < subMeshCount_; ++i) GetSubMeshes()[i] = {this, i};
    if (data.SharesVertices())
        shared_ = data.GetSharedBuffer();
    else
        own_ = std::make_unique<Own>(data.GetVertexData());
    palette_.assign(data.GetGpuBones().size(), {0, 0, 0, 1, 0, 0, 0, 1});
    if (data.IsSkeletal()) SetMacro(kSkinMacro, palette_.empty() ? "FALSE" : "TRUE");
}

MeshSegment::~MeshSegment() = default;

bool MeshSegment::SetMacro(const char *name, const char *value) {
    const MaterialVariants::Variant *before = materials_;
    materials_ = &data_->GetMaterialVariants().WithMacro(*before, name, value);
    return materials_ != before;
}

// All sub-meshes share the same vertices. So if one shader does not support skinning, the others must not use it
// either.
static void AllowShaderSkinning(render::IMaterial &material, bool allows) {
    render::IShaderMacro *macros = material.GetShaderMacro();
    const char *value = macros ? macros->GetMacro(kSkinMacro) : nullptr;
    if (!value || (std::string_view(value) == "TRUE") == allows) return;
    if (allows)
        macros->RemoveOverride(kSkinMacro), macros->SetMacro(kSkinMacro, "TRUE");
    else
        macros->OverrideMacro(kSkinMacro, "FALSE");
    material.UpdateTechniqueForMacros();
}

bool MeshSegment::ChooseSkinning() {
    if (palette_.empty()) return false;
    const bool byShader = std::ranges::all_of(GetSubMeshes(), [&](const RenderOrder &record) {
        return GetBoneLimit(record.material.get()) >= palette_.size();
    });
    for (const RenderOrder &record : GetSubMeshes())
        if (record.material) AllowShaderSkinning(*record.material, byShader);
    if (byShader == SharesVertices()) return false;
    own_ = own_ ? nullptr : std::make_unique<Own>(data_->GetVertexData());
    OnVerticesReplaced();
    return true;
}

std::span<const Vector3> MeshSegment::GetPositions() const {
    if (own_) return own_->vertices.positions;
    return IsPosed() ? pose_->positions : data_->GetVertexData().GetPositions();
}

DeformedVertices *MeshSegment::GetOwnVertices() { return own_ ? &own_->vertices : nullptr; }

void MeshSegment::TransformVertices(const math3d::Matrix &matrix) {
    if (!own_) return;
    const MeshVertexData &from = data_->GetVertexData();
    const math3d::Matrix3 axes = matrix.GetAxes();
    for (uint32_t i = 0; i < from.vertexCount; ++i) {
        math3d::TransformPointAffine(own_->vertices.positions[i] = from.positions[i], matrix);
        own_->vertices.normals[i] = Rotated(from.normals[i], axes);
    }
}

void MeshSegment::AddVertexBounds(PointBounds &bounds, const math3d::Matrix *matrix) const {
    for (const RenderOrder &record : GetSubMeshes()) {
        if (!record.isVisible) continue;
        const SubMeshRange &range = data_->GetVertexData().ranges[record.subMesh];
        for (Vector3 point : GetPositions().subspan(range.firstVertex, range.vertexCount))
            bounds.Add(matrix ? math3d::TransformPointAffine(point, *matrix) : point);
    }
}

bool MeshSegment::Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes) {
    const auto palette = GetBonePalette();
    item.GetGeometry().SetSkinConst(palette.empty() ? nullptr : palette[0].data(), 2 * uint32_t(palette.size()));
    return own_ ? own_->buffer.Bind(item, subMeshes.front()) : shared_->Bind(item, subMeshes);
}

void MeshSegment::UploadVertices() {
    if (own_) own_->buffer.Upload();
}

} // namespace kivo::world
