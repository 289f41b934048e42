/*
 * Builds a model from one or more meshes, with one segment for each, and answers questions about
 * its sub-meshes, sockets and bounds. A new mesh passes through AddMesh and AddMeshData, which
 * refuse it before they change the segments or the renderer. Sub-meshes are looked up through the
 * renderer's records. Sockets are numbered through the segments in order, so removing a mesh
 * shifts the sockets of later ones, and attached objects must be renumbered. Update runs the
 * motion that needs no bones and then tells the renderer and the attached objects what has
 * changed.
 */
#include "engine/framework/Text.h"
#include "engine/game/ResourceFiles.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/world/WorldState.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::LogError;

namespace {

// Returns an empty string if both meshes fit the same vertex format.
std::string DescribeMismatch(const MeshVertexData &base, const MeshVertexData &added) {
    // The checks add to the same text, so one message can report several differences.
    std::string text;
    if (base.colors.empty() != added.colors.empty())
        text += added.colors.empty() ? "the base mesh has vertex color while the added mesh has no vertex color"
                                     : "the base mesh has no vertex color while the added mesh has vertex color\r\n";
    if (base.uvChannelCount != added.uvChannelCount)
        text += "the base mesh and the added mesh have different count of vertex uv channel\r\n";
    if (base.tangents.empty() != added.tangents.empty())
        text += added.tangents.empty()
                    ? "the base mesh has vertex tangent while the added mesh has no vertex tangent"
                    : "the base mesh has no vertex tangent while the added mesh has vertex tangent\r\n";
    return text;
}

bool HasNormalMap(const render::IMaterial *material) {
    const render::IParamTable *table = material ? material->GetParamTable() : nullptr;
    // Index 0 is a valid find; a negative one means that the table has no such parameter.
    return table && table->Find("NormalMap") >= 0;
}

uint32_t CountSockets(std::span<const std::unique_ptr<MeshSegment>> segments) {
    size_t count = 0;
    for (const auto &segment : segments) count += segment->GetMeshData().GetSockets().size();
    return uint32_t(count);
}

} // namespace

// --- Adding and removing

bool Model::AddMeshFile(const char *path) {
    // Held until the method returns, so the data stays alive while AddMesh works with it.
    const common::Held<SharedObject> data(
        common::g_interfaces.asyncLoader->LoadRes(path, ResType::Unknown, common::AsyncPriority::None, nullptr));
    if (!data) {
        LogError("Failed to add mesh file %s!", path);
        return false;
    }
    // Cleared before AddMesh, so it is false afterwards even if the mesh is refused.
    isSHLightingSet_ = false;
    return AddMesh(data.get());
}

bool Model::AddMesh(SharedObject *meshData) {
    MeshData *data = MeshData::Of(meshData);
    if (!data || !CheckLoaded(*data)) return false;
    // Names must be unique in the whole model, because GetSubmeshIndex returns the first match. If
    // the model has "body" and "head", a mesh with another "head" is refused as a whole. The
    // comparison is case-sensitive, so "Head" would pass.
    for (const SubMeshInfo &subMesh : data->GetSubMeshes()) {
        if (GetSubmeshIndex(subMesh.name.c_str()) < 0) continue;
        LogError("%s gim has same submesh name %s with the %s gim", GetResName().c_str(), subMesh.name.c_str(),
                 data->GetName().c_str());
        return false;
    }
    if (!CanAddMesh(*data)) return false;
    if (AddMeshData(*data)) return true;
    LogError("Failed to add mesh file %s!", data->GetName().c_str());
    return false;
}

std::unique_ptr<MeshSegment> Model::CreateSegment(MeshData &data) { return std::make_unique<MeshSegment>(data); }

bool Model::AddMeshData(MeshData &data) {
    // The same mesh cannot be added twice. Unlike the sub-mesh names, mesh names are compared
    // without regard to case.
    for (const auto &segment : segments_) {
        if (!sys::EqualsNoCase(segment->GetMeshData().GetName().View(), data.GetName().View())) continue;
        LogError("Load mesh file %s again in same model!", data.GetName().c_str());
        return false;
    }
    // The data is empty if it has outlived the world.
    if (data.GetSubMeshCount() == 0) return false;
    std::unique_ptr<MeshSegment> segment = CreateSegment(data);
    // The first mesh is compared with itself and so always fits. Later ones must have the vertex
    // format of mesh 0.
    const MeshVertexData &base = (segments_.empty() ? &data : GetMeshData(0))->GetVertexData();
    if (const std::string mismatch = DescribeMismatch(base, data.GetVertexData()); !mismatch.empty()) {
        common::LogWarning("%s", mismatch.c_str());
        return false;
    }

    // Instancing does not support bones, and its streams use the texture coordinates from the fourth on.
    if (g_worldSettings.hardwareInstancing && data.GetGimFile().hwInstancingEnable && !data.IsSkeletal() &&
        segment->SharesVertices() && base.uvChannelCount <= 3)
        segment->SetMacro("INSTANCE_TYPE", "INSTANCE_TYPE_PRS");
    // Makes the new mesh the current one. This must come before the segment is added: with two
    // meshes the count is 2, which is the index the third one gets.
    currentMesh_ = GetMeshCount();
    // The renderer is given the segment itself, not the pointer in the vector, so its address
    // stays the same when the vector grows.
    renderer_.AddSegment(*segments_.emplace_back(std::move(segment)));
    // This only logs. The mesh is still added.
    if (HasNormalMap(GetSubMaterial(0)) && !base.storesTangents)
        LogError("%s need to save in shapebench.exe to enable tangent!", GetResName().c_str());

    // The model may have been set up before this mesh arrived, so its opacity, scene macros and
    // shadow setting are applied again with the new segment included.
    renderer_.SetOpacity(GetOpacity());
    UpdateLevels();
    ApplySceneMacros();
    if (IsReceiveShadow()) SetReceiveShadow(true);
    UpdateHasMotion();
    OnMeshesChanged();
    // The new mesh is the last one, so its sockets are the last too. If a model with 5 sockets
    // gets 3 more, objects are created from socket 8 - 3 = 5 on.
    CreateSocketObjects(GetSocketCount() - uint32_t(data.GetSockets().size()));
    return true;
}

bool Model::RemoveMesh(const char *path) {
    // At least one mesh has to remain.
    if (segments_.size() < 2) {
        LogError("too few mesh to remove (should have at least 2 meshes, and there's only %d)", int(segments_.size()));
        return false;
    }
    const int mesh = GetMeshByName(path);
    if (mesh < 0) {
        common::LogWarning("RemoveMesh mesh with gim_file %s not found", path ? path : "");
        return false;
    }
    const GraphOperation operation;
    // Both counts have to be taken before the segment is erased. If the meshes have 2, 3 and 4
    // sockets and the second is removed, the first socket is 2 and the count is 3.
    const uint32_t firstSocket = CountSockets(std::span(segments_).first(size_t(mesh)));
    const uint32_t socketCount = CountSockets(std::span(segments_).subspan(size_t(mesh), 1));
    // The renderer has to let go of the segment first, because erasing it from the vector destroys
    // it.
    renderer_.RemoveSegment(*segments_[size_t(mesh)]);
    segments_.erase(segments_.begin() + mesh);
    // Keeps the same mesh current although its index may shift. If mesh 2 is current, removing
    // mesh 1 makes it 1, removing mesh 2 falls back to 0, and removing mesh 3 changes nothing.
    if (currentMesh_ >= uint32_t(mesh)) currentMesh_ = currentMesh_ == uint32_t(mesh) ? 0 : currentMesh_ - 1;
    UpdateHasMotion();
    OnMeshesChanged();
    // This comes last, because listeners may do anything to the model.
    OnSocketsRemoved(firstSocket, socketCount);
    return true;
}

// Releases what was attached to the removed sockets and renumbers what is attached to later ones.
// With `first` 2 and `count` 3, children at sockets 2 to 4 are released, and one at socket 6 moves
// to 3.
void Model::OnSocketsRemoved(uint32_t first, uint32_t count) {
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    // Collected first and released after the loop, so that the list of children does not change
    // while it is walked by index.
    std::vector<SpaceNode *> orphans;
    for (uint32_t i = 0; SpaceNode *child = node ? node->GetChild(i) : nullptr; ++i) {
        const ModelBinding binding = child->GetAttachment();
        if (binding.mode != IAttachmentHost::Mode::Socket || binding.index == ModelBinding::kNone) continue;
        if (binding.index >= first + count)
            child->SetAttachment(binding.model, uint16_t(binding.index - count), {}, binding.mode);
        else if (binding.index >= first)
            orphans.push_back(child);
    }
    std::ranges::for_each(orphans, &SpaceNode::Release);
}

void Model::OnMeshesChanged() {
    if (ISpaceNode *node = GetSpaceNode()) node->SetBounding(GetLocalBox(), BoundsSpace::Local);
}

// --- Meshes

int Model::GetMeshByName(const char *path) const {
    // A null path counts as an empty one. The path is normalized, but the comparison with the mesh
    // names is exact.
    const std::string name = game::NormalizeResourcePath(path ? path : "");
    for (uint32_t mesh = 0; mesh < GetMeshCount(); ++mesh)
        if (GetMeshData(mesh)->GetName().View() == name) return int(mesh);
    return -1;
}

IMeshData *Model::GetMeshData(uint32_t mesh) const {
    return mesh < segments_.size() ? &segments_[mesh]->GetMeshData() : nullptr;
}

// The first mesh decides for the whole model.
bool Model::IsSkeletal() const { return !segments_.empty() && GetMeshData(0)->IsSkeletal(); }

uint32_t Model::GetSocketCount() const { return CountSockets(segments_); }

// Turns a socket number of the model into one of the returned segment. With 4 and 3 sockets,
// number 5 becomes 1 in the second segment. If the result is null, `socket` has been reduced as
// well and must not be used.
MeshSegment *Model::LocateSocket(uint32_t &socket) const {
    for (const auto &segment : segments_) {
        const auto count = uint32_t(segment->GetMeshData().GetSockets().size());
        if (socket < count) return segment.get();
        socket -= count;
    }
    return nullptr;
}

SocketData *Model::GetSocket(uint32_t socket) const {
    const MeshSegment *segment = LocateSocket(socket);
    // LocateSocket has changed `socket`, so it now counts within this segment.
    return segment ? &segment->GetMeshData().GetSockets()[socket] : nullptr;
}

uint32_t Model::GetVertexCount() const {
    // Counts only the current mesh: the one added last, until removals change it.
    return segments_.empty() ? 0 : GetMeshData(currentMesh_)->GetVertexData().vertexCount;
}

uint32_t Model::GetUVChannelCount() const {
    return segments_.empty() ? 0 : GetMeshData(currentMesh_)->GetVertexData().uvChannelCount;
}

std::span<const uint16_t> Model::GetIndexData() const {
    return segments_.empty() ? std::span<const uint16_t>() : GetMeshData(currentMesh_)->GetVertexData().indices;
}

// --- Animation without bones

void Model::UpdateHasMotion() {
    // A segment without motion returns null, which counts as false here.
    hasMotion_ = std::ranges::any_of(segments_, &MeshSegment::GetMotion);
    // The scene only checks NeedsUpdate when a model enters it.
    if (Scene *scene = Scene::Of(GetScene()); scene && hasMotion_) scene->ListForUpdate(*this);
}

utils::PlayClock *Model::GetAnimClock(AnimType type) const {
    // If several segments have a clock of this type, the first one is returned.
    for (const auto &segment : segments_)
        if (MeshMotion *motion = segment->GetMotion(); motion && motion->GetClock(type)) return motion->GetClock(type);
    return nullptr;
}

void Model::Update() {
    // Comes before the early return, because collision objects can be bound to a model without any
    // motion.
    UpdateColObjects();
    if (!hasMotion_) return;
    MeshMotion::Changes changes;
    bool movesSockets = false;
    for (const auto &segment : segments_) {
        if (!segment->GetMotion()) continue;
        // Changes are collected over all segments, so the renderer is told at most once per
        // update, after every segment has moved.
        changes |= segment->GetMotion()->Update(*segment);
        movesSockets |= segment->GetMotion()->MovesSockets();
    }
    if (changes.vertices) renderer_.OnVerticesChanged();
    if (changes.mirroring) renderer_.InvalidateStates();
    if (movesSockets) PlaceAttachedObjects();
}

// --- Sub-meshes

const char *Model::GetSubmeshName(uint32_t submesh) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    // `submesh` counts through the whole model, whereas the record's `subMesh` counts within its
    // own mesh.
    return record ? record->segment->GetMeshData().GetSubMeshes()[record->subMesh].name.c_str() : nullptr;
}

int Model::GetSubmeshIndex(const char *name) const {
    for (uint32_t i = 0; name && i < GetSubmeshCount(); ++i)
        if (std::strcmp(GetSubmeshName(i), name) == 0) return int(i);
    return -1;
}

void Model::SetSubmeshVisible(uint32_t submesh, bool visible) {
    RenderOrder *record = renderer_.GetRenderRecord(submesh);
    // The renderer is notified only if the visibility really changes.
    if (record && std::exchange(record->isVisible, visible) != visible) renderer_.OnSubMeshesChanged();
}

bool Model::GetSubmeshVisible(uint32_t submesh) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    return record && record->isVisible;
}

const SubMeshRange *Model::GetSubmeshRange(uint32_t submesh) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    return record ? &record->segment->GetMeshData().GetVertexData().ranges[record->subMesh] : nullptr;
}

// --- Bounds

AABB Model::GetLocalBox() const {
    if (segments_.size() == 1) return ToBox(segments_[0]->GetBounds());
    PointBounds all;
    for (const auto &segment : segments_) all.Add(segment->GetBounds());
    return all.ToBox();
}

// Expects a box in the model's local space. Without a node, the box is returned unchanged for
// every space.
AABB Model::ToSpace(AABB box, BoundsSpace space) const {
    const ISpaceNode *node = GetSpaceNode();
    if (node && space == BoundsSpace::World) box.Transform(node->GetWorldMatrix());
    if (node && space == BoundsSpace::Parent) {
        math3d::Matrix matrix;
        node->GetLocalMatrix(matrix);
        box.Transform(matrix);
    }
    return box;
}

AABB Model::GetBoundingBox(BoundsSpace space) const {
    // Covers the first mesh only, unlike GetLocalBox, which merges all of them.
    return ToSpace(segments_.empty() ? AABB() : ToBox(segments_[0]->GetBounds()), space);
}

// Returns a box, not a radius, and a default one if the sub-mesh does not exist.
AABB Model::GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    return record ? ToSpace(ToBox(record->segment->GetSubMeshBounds(record->subMesh)), space) : AABB();
}

AABB Model::GetVertexBounding() {
    PointBounds bounds;
    for (const auto &segment : segments_) {
        // The deformation has to be current before the vertices are measured.
        segment->UpdateDeformation();
        segment->AddVertexBounds(bounds, nullptr);
    }
    return bounds.ToBox();
}

// Measures the model and, recursively, the models and effects attached to it. If there is nothing
// to measure, it returns false and leaves `min` and `max` untouched.
bool Model::GetVertexBoundingBox(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *extra) {
    math3d::Matrix matrix = GetSpaceNode() ? GetSpaceNode()->GetWorldMatrix() : math3d::kIdentity;
    if (extra) matrix.PostMultiply(*extra);
    PointBounds bounds;
    for (const auto &segment : segments_) {
        segment->UpdateDeformation();
        segment->AddVertexBounds(bounds, &matrix);
    }
    for (uint32_t i = 0; const ISpaceNode *child = GetSpaceNode() ? GetSpaceNode()->GetChild(i) : nullptr; ++i) {
        IModel *model = AsModel(child->GetObject());
        const ISfxBase *effect = AsSfx(child->GetObject());
        math3d::Vector3 low, high;
        // Children get only `extra`, because a child model starts from its own world matrix.
        if (model ? model->GetVertexBoundingBox(low, high, extra)
                  : effect && effect->GetWorldBounds(low, high, extra)) {
            bounds.Add(low);
            bounds.Add(high);
        }
    }
    if (bounds.IsEmpty()) return false;
    min = bounds.min;
    max = bounds.max;
    return true;
}

} // namespace kivo::world
