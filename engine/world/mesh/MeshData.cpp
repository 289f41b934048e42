/*
 * Answers questions about one mesh and builds what its models need beyond the loaded files.
 * UsePart chooses the geometry parts for collision and picking; the pointers it stores lead into
 * mesh_.parts, so they last as long as that vector is left alone. PrepareForModels comes after the
 * load, because it looks at the materials. Shared buffers and octrees are made at the first
 * request. When the last reference goes, Release hands the object to MeshDataMgr, which deletes it
 * later.
 */
#include "engine/world/mesh/MeshData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/mesh/MeshBuffers.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/mesh/MeshPhysics.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/Octree.h"

#include <ranges>

namespace kivo::world {

using common::LogError;

namespace {

// With fewer triangles, testing all of them is as fast as searching an octree.
constexpr uint32_t kMinTrianglesForOctree = 256;

std::atomic<int> g_liveCount = 0;
std::atomic<int64_t> g_totalMemory = 0;

// Finds out whether the whole part follows a single bone. Slots with kNoBone are skipped, so a
// part that names bone 5 or nothing is rigid with bone 5, while one that names 5 and then 7 is
// not. Weights play no role.
MeshVertexArrays MakePicker(const MeshGeometryPart &part) {
    MeshVertexArrays picker = {&part};
    if (part.bones.empty()) return picker;
    for (const BoneIndices &vertex : part.bones) {
        for (const uint8_t bone : vertex) {
            if (bone == kNoBone || bone == picker.bone) continue;
            if (picker.bone != kNoBone) return {&part, false};
            picker.bone = bone;
        }
    }
    // A part whose slots are all unused has no bone to follow, so it does not count as rigid.
    picker.isRigid = picker.bone != kNoBone;
    return picker;
}

} // namespace

int MeshData::GetLiveCount() { return g_liveCount; }
int64_t MeshData::GetTotalMemory() { return g_totalMemory; }

MeshData::MeshData() { ++g_liveCount; }

MeshData::~MeshData() {
    --g_liveCount;
    // Takes back what OnLoaded has added. Unload leaves the total alone, so the mesh counts until
    // it is deleted.
    g_totalMemory -= GetLoadedSize();
}

void MeshData::OnLoaded(uint32_t size) { g_totalMemory += size; }

void MeshData::Release() {
    if (Count(-1) == 0) MeshDataMgr::Instance().OnReleased(*this);
}

// The octrees work on spans of the vertex arrays, and collision_ and picker_ point into
// mesh_.parts, so all of them go before mesh_ is emptied.
void MeshData::Unload() {
    octrees_.clear();
    collision_ = nullptr;
    picker_ = {};
    physics_.reset();
    // Rebuilt rather than reset, because GetMaterialVariants dereferences the optional without a
    // check.
    variants_.emplace();
    materials_.reset();
    mesh_ = {};
    gim_ = {};
}

bool MeshData::IsAnimated() const { return mesh_.keyTimes || !mesh_.tracks.empty(); }

math3d::Matrix MeshData::GetRootBoneMatrix() const { return math3d::kIdentity; }

// --- Materials

void MeshData::SetMaterialGroup(render::IMaterialGroupData *group) {
    // Null leaves the current group in place. Other methods use materials_ without testing it.
    if (group) materials_ = Hold(group);
}

uint32_t MeshData::GetSubMeshMtlSlot(uint32_t subMesh) const {
    if (subMesh < gim_.subMeshes.size()) return gim_.subMeshes[subMesh].materialSlot;
    LogError("sub mesh idx out of range!");
    return 0;
}

// Changes slot and id together, so that the id matches the group's entry for the slot. With three
// materials, slots 0 to 2 are accepted and anything else is ignored.
void MeshData::SetSubMeshMtlSlot(uint32_t subMesh, uint32_t slot) {
    if (subMesh >= gim_.subMeshes.size() || slot >= uint32_t(materials_->GetMaterialCount())) return;
    gim_.subMeshes[subMesh].materialSlot = slot;
    gim_.subMeshes[subMesh].materialId = materials_->GetId(int32_t(slot));
}

render::IMaterial *MeshData::GetSubMeshMaterial(uint32_t subMesh) const {
    return subMesh < gim_.subMeshes.size() ? materials_->GetMaterial(int32_t(GetSubMeshMtlSlot(subMesh))) : nullptr;
}

void MeshData::SetSubMeshMaterial(uint32_t subMesh, render::IMaterial *material) {
    if (subMesh >= gim_.subMeshes.size() || !material) return;
    // MaterialVariants tells groups apart by their addresses, so changed materials need a new group.
    render::MaterialGroupDataPtr group = common::g_interfaces.renderer->CreateEmptyMaterialGroupData();
    group->ResetIds(materials_->GetMaterialCount());
    // GetMaterial returns null behind the last slot, which ends the loop. Each material keeps its
    // id in the new group.
    for (int32_t i = 0; render::IMaterial *old = materials_->GetMaterial(i); ++i)
        group->SetId(group->AddMaterial(old), materials_->GetId(i));
    // Other sub-meshes that use the same slot get the new material as well.
    group->SetMaterial(int32_t(GetSubMeshMtlSlot(subMesh)), material);
    materials_ = std::move(group);
}

// --- Coarse shapes

int MeshData::GetBlockUsage(BlockUsage type) const {
    const auto found = std::ranges::find(mesh_.usages, type, &MeshFile::Usage::type);
    return found == mesh_.usages.end() ? -1 : found->part;
}

void MeshData::SetBlockUsage(BlockUsage type, int16_t part) {
    const auto found = std::ranges::find(mesh_.usages, type, &MeshFile::Usage::type);
    if (found == mesh_.usages.end())
        mesh_.usages.push_back({type, part});
    else if (std::exchange(found->part, part) == part)
        return;
    UsePart(type, part);
}

// Parts are numbered from 1. With two parts, 1 and 2 select parts[0] and parts[1], while 0, 3 and
// negative numbers select none. Selecting none keeps the current collision part but clears the
// picker. For the picker, -1 is the accepted way to say "none" and logs nothing.
void MeshData::UsePart(BlockUsage type, int16_t index) {
    const MeshGeometryPart *part =
        index > 0 && index <= std::ssize(mesh_.parts) ? &mesh_.parts[size_t(index - 1)] : nullptr;
    if (type == BlockUsage::Collision && part) collision_ = part;
    if (type != BlockUsage::Picking) return;
    picker_ = part ? MakePicker(*part) : MeshVertexArrays();
    if (!part && index != -1) LogError("unable to use mesh data for picker data!");
}

// --- Properties and sockets

const LogicProperty *MeshData::GetLogicProperty(std::string_view name) const {
    // Searches from the back, so the last of several properties with the same name counts.
    for (const auto &[key, value] : gim_.properties | std::views::reverse)
        if (key == name) return &value;
    return nullptr;
}

int MeshData::FindSocketIndex(std::string_view name) const {
    const auto found = std::ranges::find(gim_.sockets, name, &SocketData::name);
    // An empty name finds nothing, even if a socket has an empty name.
    return name.empty() || found == gim_.sockets.end() ? -1 : int(found - gim_.sockets.begin());
}

uint16_t MeshData::FindSocketBoundObject(uint32_t socket, uint32_t pathHash) const {
    if (socket >= gim_.sockets.size()) return kNoSocket;
    const std::vector<SocketObjectData> &objects = gim_.sockets[socket].boundObjects;
    const auto found = std::ranges::find(objects, pathHash, &SocketObjectData::pathHash);
    return found == objects.end() ? kNoSocket : uint16_t(found - objects.begin());
}

// --- For its models

void MeshData::PrepareForModels() {
    if (std::exchange(isPrepared_, true)) return;
    const auto hasLightMap = [&](uint32_t subMesh) {
        const render::IMaterial *material = GetSubMeshMaterial(subMesh);
        const render::IParamTable *table = material ? material->GetParamTable() : nullptr;
        return table && table->Find(render::ShaderSemantic::LightMap) >= 0;
    };
    MeshVertexData &vertices = mesh_.vertices;
    if (mesh_.header.encoding != MeshFileHeader::kHalfFloats &&
        std::ranges::any_of(std::views::iota(0u, GetSubMeshCount()), hasLightMap)) {
        if (vertices.uvChannelCount == 0) LogError("Fatal error, model does not have uv data!");
        // Gives the light map a second channel behind the first. With 100 vertices, uvs grows from
        // 100 to 200 entries. The increment also updates the channel count that goes with the
        // array.
        if (vertices.uvChannelCount == 1)
            vertices.uvs.resize(++vertices.uvChannelCount * size_t(vertices.vertexCount), {});
    }
    SetupSkinning();
    for (const SocketData &socket : gim_.sockets) socket.LoadSoundEvents();
}

std::shared_ptr<SharedMeshBuffer> MeshData::GetSharedBuffer() {
    std::shared_ptr<SharedMeshBuffer> buffer = sharedBuffer_.lock();
    // The assignment runs from right to left, so the local pointer owns the new buffer before the
    // weak one refers to it.
    if (!buffer) sharedBuffer_ = buffer = std::make_shared<SharedMeshBuffer>(mesh_.vertices, GetGpuBones());
    return buffer;
}

// The index is not checked, so it must be below the sub-mesh count.
const TriangleOctree *MeshData::GetOctree(uint32_t subMesh) {
    const SubMeshRange &range = mesh_.vertices.ranges[subMesh];
    if (range.triangleCount < kMinTrianglesForOctree) return nullptr;
    // After the first call the size stays the same, so trees that exist are kept.
    octrees_.resize(GetSubMeshCount());
    std::unique_ptr<TriangleOctree> &tree = octrees_[subMesh];
    if (tree) return tree.get();

    const std::span<const math3d::Vector3> positions = mesh_.vertices.GetPositions();
    // Insert gets just a triangle number, and this function turns it into a box. Triangle 2 has
    // the indices 6, 7 and 8.
    const auto boundsOf = [positions, indices = mesh_.vertices.GetIndices(range)](uint32_t triangle) {
        PointBounds bounds;
        for (const uint16_t index : indices.subspan(3 * size_t(triangle), 3)) bounds.Add(positions[index]);
        return bounds.ToBox();
    };
    // The root box covers the vertex range that the indices span. A lowest index of 100 and a span
    // of 50 cover vertices 100 to 149.
    tree = std::make_unique<TriangleOctree>(PointBounds(positions.subspan(range.lowestIndex, range.indexSpan)).ToBox(),
                                            boundsOf);
    for (uint32_t triangle = 0; triangle < range.triangleCount; ++triangle) tree->Insert(triangle);
    return tree.get();
}

void MeshData::DumpStats(const utils::XmlDoc &parent) const {
    const utils::XmlDoc element = parent.AddChild(IsSkeletal() ? "MeshSkeletalData" : "MeshData");
    const bool isLoaded = GetLoadState() == LoadState::Loaded; // before that, only the loading thread may read it
    element->SetAttributeString("", "name", GetName().View());
    element->SetAttributeUInt("", "mem_size", isLoaded ? GetLoadedSize() : 0);
    if (IsSkeletal()) element->SetAttributeInt("", "sk_mem_size", 0);
    element->SetAttributeInt("", "ref_count", GetRefCount());
    element->SetAttributeUInt("", "sub_count", isLoaded ? GetSubMeshCount() : 0);
    // Skeletal data gets an empty VertexInfo element even before it is loaded; other mesh data
    // gets none.
    if (!isLoaded && !IsSkeletal()) return;
    const utils::XmlDoc info = element.AddChild("VertexInfo");
    if (!isLoaded) return;
    info->SetAttributeUInt("", "vertex_count", mesh_.vertices.vertexCount);
    info->SetAttributeUInt("", "tri_count", mesh_.vertices.GetTriangleCount());
    info->SetAttributeUInt("", "uv_channel_count", mesh_.vertices.uvChannelCount);
    info->SetAttributeBool("", "has_color", !mesh_.vertices.colors.empty());
}

} // namespace kivo::world
