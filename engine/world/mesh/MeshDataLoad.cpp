/*
 * Loads a mesh from its XML description, its geometry file and its material group, then derives
 * what they leave open. The order matters: the geometry reader needs the sub-mesh count from the
 * description, sub-meshes can be bound once there are materials, and bounds are computed from the
 * vertices. A bad description or geometry file fails the load, while a missing material group is
 * replaced by default materials. Objects on sockets can start further loads on the same thread,
 * and t_loading keeps these from going round in circles.
 */
#include "engine/common/log/LogOnce.h"
#include "engine/device/VertexColor.h"
#include "engine/framework/Path.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/WorldState.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/mesh/MeshPhysics.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/ModelStates.h"

#include <set>

namespace kivo::world {

using common::g_interfaces;
using common::LogError;
using utils::XmlDoc;

namespace {

// Stops long chains in which no name repeats: with 64 loads in progress, the next one fails.
constexpr size_t kMaxNesting = 64;

// The meshes that this thread is loading. Each one is needed for a socket of the one before.
thread_local std::vector<std::string_view> t_loading;

// Accepts both limits themselves. MeshFile::Read rejects the same versions, but would report them
// as a damaged header.
bool CheckVersion(uint32_t version) {
    if (version > MeshFileHeader::kNewestVersion)
        LogError("gim file version is too new");
    else if (version < MeshFileHeader::kOldestVersion)
        LogError("gim file version too old %x!", version);
    else
        return true;
    return false;
}

// Uses the length of the half size, so a flat box counts as having an extent as long as one side
// is long enough.
bool HasNoExtent(const math3d::BoxSphere &bounds) { return bounds.half.Length() <= math3d::kTolerance; }

} // namespace

int32_t MeshData::Load() {
    const common::TraceLogScope trace("Loading gim file: %s", GetName().c_str());
    // If A needs B and B needs A, the list holds A and B when A comes up again, and that load
    // fails instead of recursing without end.
    if (std::ranges::count(t_loading, GetName().View()) || t_loading.size() >= kMaxNesting) {
        common::DumpTraceLog();
        LogError("Resource [%s] needs itself to load", GetName().c_str());
        return -1;
    }
    t_loading.push_back(GetName().View());
    const bool isRead = ReadFiles();
    // Has to run on success and on failure, or later loads of this name on this thread would be
    // refused.
    t_loading.pop_back();
    return isRead ? 0 : -1;
}

bool MeshData::ReadFiles() {
    const char *path = GetName().c_str();
    const XmlDoc document = game::LoadXmlDocument(path);
    if (!document) {
        common::DumpTraceLog();
        LogError("gim file %s is not found!", path);
        return false;
    }
    // The result is kept until the diagnostics are logged, so they also appear for a description
    // that could not be read.
    const bool isRead = ReadDescription(document);
    GimFile::LogDiagnostics(path, document);
    return isRead;
}

bool MeshData::ReadDescription(const XmlDoc &document) {
    const char *path = GetName().c_str();
    // A description can name another one in "Mesh". That one is loaded too and passed to
    // GimFile::Read; without the name, an empty document takes its place.
    const std::string mesh = xml::String(document, "Mesh");
    const XmlDoc meshOwner = mesh.empty() ? XmlDoc() : game::LoadXmlDocument(framework::WithExtension(mesh, ".gim"));
    if (!gim_.Read(document, meshOwner, IsSkeletal())) {
        common::DumpTraceLog();
        LogError("Can not read gim file %s!", path);
        return false;
    }
    if (!ReadMesh(GimFile::GetMeshPath(document, path), document)) return false;

    if (const std::string materials = framework::WithExtension(path, ".mtg"); !LoadMaterialGroup(materials)) {
        LogError("Failed to load %s", materials.c_str());
        MakeDefaultMaterials();
    }
    // Needs the skeleton from the geometry file and the materials, so it cannot move further up.
    if (mesh_.skeleton.GetBoneCount() > 0 && g_worldSettings.gpuSkin) SetSkinMacro();
    BindSubMeshes();
    CompleteBounds();
    physics_ = MeshPhysics::Read(document);
    OnRead(document);
    PreloadSocketObjects();
    return true;
}

bool MeshData::ReadMesh(const std::string &path, const XmlDoc &document) {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(path);
    if (!file) {
        LogError("mesh file %s is not found!", path.c_str());
        return false;
    }
    // If the header cannot be read, these checks are skipped and mesh_.Read below reports the
    // damage.
    if (const auto header = MeshFileHeader::Read(game::GetBytes(*file))) {
        if (!CheckVersion(header->version)) return false;
        // The file has been replaced since MeshDataMgr read its type.
        if ((header->type == MeshFileHeader::kSkeletal) != IsSkeletal()) {
            LogError("Failed to read file header, mesh type not match!");
            return false;
        }
    }
    // The reader takes these counts from the description, because it needs them to know how many
    // tracks and animation bounds to expect.
    const MeshFile::Context context = {GetSubMeshCount(), uint32_t(document->GetChildCount("GisFiles")),
                                       device::DoVertexColorsBeginWithRed()};
    if (const char *section = mesh_.Read(game::GetBytes(*file), context)) {
        LogError("mesh file %s is damaged: %s", path.c_str(), section);
        // The reader fills mesh_ as it goes, so a failure can leave it half filled.
        mesh_ = {};
        return false;
    }
    // Runs after all parts are read, because UsePart keeps pointers into the vector, which would
    // dangle if it grew. The search from the back lets the last entry of a type win.
    for (const BlockUsage type : {BlockUsage::Collision, BlockUsage::Picking}) {
        const auto last = std::ranges::find(mesh_.usages.rbegin(), mesh_.usages.rend(), type, &MeshFile::Usage::type);
        if (last != mesh_.usages.rend()) UsePart(type, last->part);
    }
    return true;
}

bool MeshData::LoadMaterialGroup(const std::string &path) {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(path);
    // An empty file counts as a missing one, so the caller falls back to default materials.
    if (file && file->GetSize() > 0)
        materials_ = g_interfaces.renderer->CreateMaterialGroupData({file->GetData(), file->GetSize()}, path.c_str());
    return materials_ != nullptr;
}

// Gives each sub-mesh a material of its own, named after it.
void MeshData::MakeDefaultMaterials() {
    render::IRenderer &renderer = *g_interfaces.renderer;
    const render::TechniquePtr technique = renderer.CreateTechniqueByName(kDefaultModelTechnique);
    materials_ = renderer.CreateEmptyMaterialGroupData();
    materials_->ResetIds(int32_t(GetSubMeshCount()));
    std::set<render::MaterialId> taken;
    for (SubMeshInfo &subMesh : gim_.subMeshes) {
        const render::MaterialPtr material = renderer.CreateMaterialFromTechnique(*technique);
        material->SetDisplayName(subMesh.name.c_str());
        subMesh.materialSlot = uint32_t(materials_->AddMaterial(material.get()));
        // The first sub-mesh with an id keeps it for its material, and later ones use their slot
        // number instead. Sub-meshes with the ids 7, 7 and 9 get materials with the ids 7, 1 and
        // 9.
        const bool isNew = taken.insert(subMesh.materialId).second;
        materials_->SetId(int32_t(subMesh.materialSlot),
                          isNew ? subMesh.materialId : render::MaterialId{subMesh.materialSlot});
    }
}

// Models set this macro, too. Setting it here saves them a copy of the materials, and saves the loader thread from
// loading shaders that nobody needs. Materials from files of their own are left alone, because they may be in use.
void MeshData::SetSkinMacro() {
    for (int32_t i = 0; render::IMaterial *material = materials_->GetMaterial(i); ++i) {
        if (material->GetFlags() & render::IMaterial::kFromFile || !DiffersInMacro(material, kSkinMacro, "TRUE"))
            continue;
        material->GetShaderMacro()->SetMacro(kSkinMacro, "TRUE");
        // The technique depends on the macros, so it has to be updated after the change.
        material->UpdateTechniqueForMacros();
    }
}

void MeshData::BindSubMeshes() {
    for (int index = 0; SubMeshInfo & subMesh : gim_.subMeshes) {
        auto slot = int32_t(subMesh.materialSlot);
        // The number from the description then stands for a slot of the group, which has to be
        // translated to the index of a material.
        if (gim_.namesSlots) slot = materials_->GetSlotMaterial(slot);
        if (!materials_->GetMaterial(slot)) {
            // The exchange puts the wrong number in the message and sets the slot to 0 at the same
            // time. With four materials, a sub-mesh that asks for 9 is logged with 9 and drawn
            // with material 0.
            common::WarnOnce("SubMesh " + std::to_string(index) + " ref to a wrong Material id " +
                             std::to_string(std::exchange(slot, 0)) + " in " + GetName().c_str());
        }
        subMesh.materialSlot = uint32_t(slot);
        // Tested again because the group may have no material 0 either. The sub-mesh then keeps
        // the id it had.
        if (materials_->GetMaterial(slot)) subMesh.materialId = materials_->GetId(slot);
        ++index;
    }
}

// Computes the bounds that are missing in the description. Without a size, a mesh would disappear as soon as its origin
// is off screen.
void MeshData::CompleteBounds() {
    constexpr float kHalfFar = FLT_MAX / 2;
    // Stands in for the bounds of a sub-mesh without vertices, as far out as a float reaches.
    constexpr math3d::BoxSphere kNowhere = {{FLT_MAX, FLT_MAX, FLT_MAX}, {kHalfFar, kHalfFar, kHalfFar}, kHalfFar};
    PointBounds all;
    for (uint32_t i = 0; i < GetSubMeshCount(); ++i) {
        const SubMeshRange &range = mesh_.vertices.ranges[i];
        const auto positions = mesh_.vertices.GetPositions().subspan(range.firstVertex, range.vertexCount);
        math3d::BoxSphere &bounds = gim_.subMeshes[i].bounds;
        if (HasNoExtent(bounds)) bounds = positions.empty() ? kNowhere : PointBounds(positions).ToBoxSphere();
        // Sub-meshes without vertices are left out, since kNowhere would stretch the bounds of the
        // whole mesh beyond use.
        if (!positions.empty()) all.Add(bounds);
    }
    if (HasNoExtent(gim_.bounds)) gim_.bounds = all.ToBoxSphere();
}

void MeshData::PreloadSocketObjects() {
    for (SocketData &socket : gim_.sockets) socket.LoadActiveBoundObjects();
}

} // namespace kivo::world
