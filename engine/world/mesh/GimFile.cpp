/*
 * Turns the XML description of a model into plain fields. Read takes the general settings first,
 * then the sub-meshes, and stops if there are none; properties, bones to cut and sockets follow.
 * Malformed bounds and identifiers are rejected on their XML element and reading goes on.
 * LogDiagnostics runs last, because it reports what has not been read by then.
 */
#include "engine/world/mesh/GimFile.h"

#include "engine/common/NumberText.h"
#include "engine/framework/Path.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>

namespace kivo::world {

using utils::XmlDoc;

namespace {

constexpr size_t kMaxPropertyTextLength = 259;

// Valid entries that are not always read: some only matter for skeletal meshes, some only for an old version, and some
// only in the description that belongs to the geometry file.
constexpr std::string_view kNotAlwaysRead[] = {
    ".TangentEnable", ".BoundingBone", "<LogicProperties>", "<CutBones>", "<Sockets>", "<Physics>", "<PhysicsSound>",
    "<GisFiles>", "<JiggleBones>", "<Triggers>", "<AnimationEventTracks>",
    // sub-meshes
    ".Name", ".MtlIdx", ".UniqueMtlValue", ".MtlSlotIdx", ".BoundingCenter", ".BoundingHalf", ".BoundingInfo",
    // sockets
    ".ObjectFile", ".AnimationName", ".StartTime", ".HideOnAnimSwitch", ".flags", ".RefSocketIdx", ".Loop",
    ".SyncToMorph",
    // triggers, and events of a music file
    ".Smooth", ".SetForMusic", "Sockets.Version"};

// Leaves `bounds` unchanged if the text is malformed.
void ReadBounds(const XmlDoc &element, math3d::BoxSphere &bounds) {
    const std::string text = xml::String(element, "BoundingInfo");
    // A missing or empty entry is no error.
    if (!text.empty() && !bounds.Parse(text).isWhole) element->Reject({}, "BoundingInfo");
}

SubMeshInfo ReadSubMesh(const XmlDoc &element, bool &namesSlot) {
    SubMeshInfo info = {.name = xml::String(element, "Name").substr(0, SubMeshInfo::kMaxNameLength)};
    namesSlot = element->HasAttribute({}, "MtlSlotIdx");
    // The slot index takes precedence if an element has both entries.
    info.materialSlot = xml::UInt(element, namesSlot ? "MtlSlotIdx" : "MtlIdx");
    const std::string id = xml::String(element, "UniqueMtlValue");
    // An identifier that is only partly readable is rejected, but an empty one is accepted.
    if (common::ReadIdentifier(id, info.materialId) < info.materialId.size() && !id.empty())
        element->Reject({}, "UniqueMtlValue");
    const math3d::Vector3 half = xml::Vector3(element, "BoundingHalf");
    // The sphere's radius is the largest half extent, so a half of (1, 2, 5) gives 5.
    info.bounds = {xml::Vector3(element, "BoundingCenter"), half, std::max({half.x, half.y, half.z})};
    return info;
}

// The type selects which alternative of the property is filled: 0 for a boolean, 1 for an integer
// and 2 for text, which is cut to the maximum length. Any other kind gives false.
LogicProperty ReadProperty(const XmlDoc &element) {
    switch (xml::Kind(element, "type", 0, 2)) {
    case 0:
        return xml::Bool(element, "value");
    case 1:
        return xml::Int(element, "value");
    case 2:
        return xml::String(element, "value").substr(0, kMaxPropertyTextLength);
    default:
        return false;
    }
}

} // namespace

std::string GimFile::GetMeshPath(const XmlDoc &document, std::string_view path) {
    const std::string named = xml::String(document, "Mesh");
    return named.empty() ? framework::WithExtension(path, ".mesh") : named;
}

bool GimFile::Read(const XmlDoc &document, const XmlDoc &meshOwner, bool isSkeletal) {
    compatibleMask = uint8_t(xml::UInt(document, "CompatibleMask"));
    triSortMethod = xml::UInt(document, "TriSortMethod");
    animAccumEnable = xml::Bool(document, "AnimAccumEnable");
    hwInstancingEnable = xml::Bool(document, "HwInstancingEnable");
    ReadBounds(document, bounds);

    xml::ForEachChild(meshOwner ? meshOwner : document, "SubMesh",
                      [&](const XmlDoc &child) { subMeshes.push_back(ReadSubMesh(child, namesSlots)); });
    if (subMeshes.empty()) return false;
    size_t next = 0;
    // Sub-meshes may come from the other description, so this pass takes their bounds from the
    // model's own one. They are matched by position, and surplus elements are ignored. Skeletal
    // models keep the bounds from ReadSubMesh.
    xml::ForEachChild(document, "SubMesh", [&](const XmlDoc &child) {
        if (!isSkeletal && next < subMeshes.size()) ReadBounds(child, subMeshes[next++].bounds);
    });

    // Properties with the same name are all kept.
    xml::ForEachChild(document, "LogicProperties", [&](const XmlDoc &child) {
        char name[kMaxPropertyTextLength + 1];
        child->GetName(name, {});
        properties.emplace_back(name, ReadProperty(child));
    });
    xml::ForEachChild(document, "CutBones", [&](const XmlDoc &child) {
        // -1 stands for a missing index, so such an element adds no bone.
        if (const int32_t bone = xml::Int(child, "BoneIdx", -1); bone != -1) cutBones.push_back(bone);
    });
    // Must be known before the loop, because each socket is read according to it.
    socketVersion = xml::Int(document.FindChild("Sockets"), "Version", 1);
    xml::ForEachChild(document, "Sockets",
                      [&](const XmlDoc &child) { sockets.emplace_back().Read(child, socketVersion); });
    return true;
}

void GimFile::LogDiagnostics(const char *path, const XmlDoc &document, const char *kind) {
    // Passes the list of valid entries so that they aren't reported when nothing has read them.
    xml::LogDiagnostics(kind, path, document, kNotAlwaysRead);
}

} // namespace kivo::world
