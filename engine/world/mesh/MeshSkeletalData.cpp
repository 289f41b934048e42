/*
 * Completes a mesh that has bones: it links sockets to bones and animations, builds the rig and
 * decides whether the GPU can skin the mesh. OnRead runs these links in a fixed order, because
 * each step uses what the one before it has filled in. SetupSkinning works separately and collects
 * the bones that vertices use; an empty list means that the GPU does not skin the mesh. Unload
 * drops this list, the rig and the animations before the base class unloads.
 */
#include "engine/world/mesh/MeshSkeletalData.h"

#include "engine/common/Hash.h"
#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/WorldState.h"
#include "engine/world/mesh/MeshPhysics.h"

#include <algorithm>

namespace kivo::world {

namespace {

constexpr uint32_t kUniformsPerBone = 2;
constexpr int kMaxPreloadedAnims = 4;

} // namespace

// Reads the number at the end of a macro value such as "MAX_BONE_UNIFORM_COUNT_180".
std::optional<uint32_t> GetBoneLimit(const render::IMaterial *material) {
    const render::IShaderMacro *macros = material ? material->GetShaderMacro() : nullptr;
    const char *value = macros && macros->GetMacro(kSkinMacro) ? macros->GetMacro("MAX_BONE_UNIFORM_COUNT") : "";
    const std::string_view text = value ? value : "";
    const size_t separator = text.rfind('_');
    int32_t uniforms = 0;
    // "MAX_BONE_UNIFORM_COUNT_180" gives 180 uniforms, hence 90 bones. A missing macro becomes an
    // empty text, which has no underscore, and so counts as no support for skinning.
    if (separator == text.npos || !common::ReadNumber(text.substr(separator + 1), uniforms) || uniforms < 0) return {};
    return uint32_t(uniforms) / kUniformsPerBone;
}

math3d::Matrix MeshSkeletalData::GetRootBoneMatrix() const {
    const Skeleton &skeleton = GetSkeleton();
    // The root index is set only for a single root, so with none or several the base class
    // answers.
    return skeleton.root == kNoBone ? MeshData::GetRootBoneMatrix() : skeleton.bindMatrices[skeleton.root];
}

bool MeshSkeletalData::SharesVertices() const {
    return GetSkeleton().GetBoneCount() > 0 ? !gpuBones_.empty() : MeshData::SharesVertices();
}

void MeshSkeletalData::Unload() {
    gpuBones_.clear();
    rig_.reset();
    animEntries_ = {};
    MeshData::Unload();
}

uint8_t MeshSkeletalData::FindBoneByHash(uint32_t hash) const {
    const std::vector<uint32_t> &hashes = GetSkeleton().nameHashes;
    const auto found = std::ranges::find(hashes, hash);
    // If hashes are equal, the lowest bone wins. The cast relies on the bone count staying within
    // Skeleton::kMaxBones.
    return found == hashes.end() ? kNoBone : uint8_t(found - hashes.begin());
}

void MeshSkeletalData::RenameBone(uint32_t bone, std::string_view name) {
    Skeleton &skeleton = mesh_.skeleton;
    if (bone >= skeleton.GetBoneCount()) return;
    skeleton.names[bone] = name.substr(0, Skeleton::kNameSize);
    // Hashes the shortened name, so FindBoneByHash needs the hash of at most 32 characters.
    // Sockets that are already linked keep their bone, because they store its index.
    skeleton.nameHashes[bone] = common::HashString(skeleton.names[bone].c_str());
}

void MeshSkeletalData::OnRead(const utils::XmlDoc &document) {
    const uint32_t bone = xml::UInt(document, "BoundingBone", kNoBone);
    // The range is checked before the cast to a byte; otherwise an index of 256 would turn into
    // bone 0.
    boundingBone_ = bone < GetSkeleton().GetBoneCount() ? uint8_t(bone) : kNoBone;
    // Everything from the first dot on is replaced, so "a.b.gim" gives "a_music.ags".
    const std::string musicPath = std::string(GetName().View().substr(0, GetName().View().find('.'))) + "_music.ags";
    const utils::XmlDoc music =
        common::g_interfaces.resFileSystem->Exists(musicPath) ? game::LoadXmlDocument(musicPath) : utils::XmlDoc();
    MergeSockets(music);
    // Runs after the merge, so that sockets added by the music file get their bone too.
    LinkSocketsToBones();
    animEntries_.Read(document, *this);
    animEntries_.ReadMusicTriggers(music, *this);
    // The physics may describe a vehicle, in which case the ragdoll is null.
    if (const utils::XmlDoc sounds = music.FindChild("PhysicsSound"); sounds && GetPhysics() && GetPhysics()->ragdoll)
        GetPhysics()->ragdoll->ReloadSounds(sounds);
    GimFile::LogDiagnostics(musicPath.c_str(), music, "Music file");
    rig_ = std::make_shared<Rig>(GetSkeleton(), animEntries_.sets);
    LinkSocketsToAnimations();
}

void MeshSkeletalData::MergeSockets(const utils::XmlDoc &music) {
    xml::ForEachChild(music, "Sockets", [&](const utils::XmlDoc &element) {
        SocketData read;
        read.ReadBase(element);
        if (read.name.empty()) return;
        // A known socket keeps its bone, matrix and track, and takes only the flags and new
        // objects from the music file. Two elements with the same new name end up in one socket,
        // because the second finds the first.
        const auto known = std::ranges::find(gim_.sockets, read.name, &SocketData::name);
        SocketData &socket = known == gim_.sockets.end() ? gim_.sockets.emplace_back(std::move(read)) : *known;
        socket.flags = xml::Int(element, "Flag");
        socket.MergeBoundObjects(element);
    });
}

// If there are many animations, most of them never play. So objects that belong to one animation are loaded at their
// first use.
void MeshSkeletalData::PreloadSocketObjects() {
    const std::vector<SkelAnimsDataPtr> &files = animEntries_.sets.files;
    // The first file alone decides. With 4 animations, the active objects of all sockets are
    // loaded; with 5, only those of sockets without an animation name.
    const bool loadsAll = files.empty() || files[0]->GetAnimCount() <= kMaxPreloadedAnims;
    for (SocketData &socket : gim_.sockets)
        if (loadsAll || socket.animationName.empty()) socket.LoadActiveBoundObjects();
}

void MeshSkeletalData::LinkSocketsToAnimations() {
    for (SocketData &socket : gim_.sockets) {
        if (socket.animationName.empty()) continue;
        const char *name = socket.name.c_str(), *animName = socket.animationName.c_str();
        const AnimLocation location = rig_->LocateAnim(rig_->FindAnim(animName));
        socket.animationIndex = int16_t(rig_->GetGlobalIndex(location));
        // The checks form a chain, so only the first problem of a socket is logged. A start time
        // at or after the end falls back to 0: for a length of 500 ms, a start of 500 is reset and
        // 499 stays.
        if (!location)
            common::LogError("Socket %s is linked to animation %s, but no animation named %s exist!", name, animName,
                             animName);
        else if (const float length = rig_->GetAnim(location).length; length <= socket.startTime)
            common::LogError("Socket %s is linked to animation %s, starting at time %f ms, but its time length is only "
                             "%f ms!",
                             name, animName, double(std::exchange(socket.startTime, 0)), double(length));
        else if (gim_.socketVersion <= 2)
            common::LogError("Socket version too old %s", GetName().c_str());
    }
}

void MeshSkeletalData::LinkSocketsToBones() {
    const std::vector<std::string> &names = GetSkeleton().names;
    for (SocketData &socket : gim_.sockets) {
        if (socket.boneName.empty()) continue;
        // Searches from the end, so the last of several bones with the same name wins. Among 5
        // names, a match at index 3 gives 4 - 1 = 3, and no match gives 0 - 1 = -1.
        socket.bone = int16_t(names.rend() - std::find(names.rbegin(), names.rend(), socket.boneName) - 1);
        if (socket.bone >= 0) continue;
        common::LogError("Socket %s is linked to bone %s, but no bone named %s exist! %s", socket.name.c_str(),
                         socket.boneName.c_str(), socket.boneName.c_str(), GetName().c_str());
        socket.boneName.clear();
    }
}

std::optional<uint32_t> MeshSkeletalData::GetGpuBoneLimit() const {
    uint32_t least = kNoBone;
    for (uint32_t subMesh = 0; subMesh < GetSubMeshCount(); ++subMesh) {
        const std::optional<uint32_t> limit = GetBoneLimit(GetSubMeshMaterial(subMesh));
        // One material without skinning rules out the GPU for the whole mesh.
        if (!limit) return {};
        least = std::min(least, *limit);
    }
    return least < kNoBone ? std::optional(least) : std::nullopt;
}

void MeshSkeletalData::SetupSkinning() {
    const std::optional<uint32_t> limit = g_worldSettings.gpuSkin ? GetGpuBoneLimit() : std::nullopt;
    if (!limit) return;
    // Has an entry for each value of a byte, so the indices from the vertices need no check.
    std::array<bool, 256> isUsed = {};
    for (const BoneIndices &vertex : mesh_.vertices.bones)
        for (const uint8_t bone : vertex) isUsed[bone] = true;
    // Yields ascending bones without duplicates. It appends, so the list must be empty on entry.
    for (uint8_t bone = 0; bone < kNoBone; ++bone)
        if (isUsed[bone]) gpuBones_.push_back(bone);
    // The limit applies to the bones in use, not to the skeleton. With a limit of 90, a skeleton
    // of 120 bones passes if its vertices use 80 of them.
    if (gpuBones_.size() <= *limit) return;
    common::LogPrint(common::LogLevel::Info, "GPU skinning failed %s bone count: %d", GetName().c_str(),
                     int(gpuBones_.size()));
    gpuBones_.clear();
}

} // namespace kivo::world
