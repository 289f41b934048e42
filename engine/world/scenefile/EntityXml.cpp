// The section "Entities" of a scene file.

#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/scenefile/SceneXml.h"

#include <cstdio>

namespace kivo::world {

using common::LogError;
using math3d::Vector3;
using utils::XmlDoc;

namespace {

LightMapRecord ReadLightMap(const XmlDoc &element) {
    const math3d::Vector2 corner = xml::Vector2(element, "uv_ofs"), size = xml::Vector2(element, "uv_scale", {1, 1});
    return {.place = {.rect = {corner.x, corner.y, corner.x + size.x, corner.y + size.y},
                      .encodeType = xml::Int(element, "encode_type"),
                      .scale = xml::Vector3(element, "lightmap_scale", {1, 1, 1})},
            .texture = xml::UInt(element, "texture_index", kNoIndex),
            .submesh = uint32_t(xml::Int(element, "index"))};
}

void ReadEntityChildren(const XmlDoc &element, size_t fileCount, EntityRecord &out) {
    xml::ForEachChild(element, "AttrExtra", [&](const XmlDoc &child) {
        out.attributes.emplace_back(xml::String(child, "Key"), xml::String(child, "Val"));
    });
    if (const XmlDoc list = element.FindChild("Lightmap")) out.lightMaps = xml::ReadEach(list, {}, ReadLightMap);
    if (const XmlDoc lod = element.FindChild("LOD"))
        out.lod = {xml::String(lod, "PresetConfigName"),
                   {xml::Float(lod, "MaxVisibleDistance", -1), xml::Float(lod, "Level1Distance", -1)},
                   ReadIndex(lod, "Level1Model", fileCount)};
    out.mirror = xml::String(element.FindChild("Mirrors"), "UUID");
}

// The child "lightmap_3" is number 3, wherever it stands.
std::vector<std::string> ReadLightMapPaths(const XmlDoc &list, const std::string &contentPath) {
    std::string folder = xml::String(list.FindChild("LightMapPath"), "Path");
    if (folder.empty()) folder = JoinPath(contentPath, "lightmap");
    std::vector<std::string> paths(size_t(list->GetChildCount()));
    xml::ForEachChild(list, {}, [&](const XmlDoc &child) {
        unsigned index;
        if (std::sscanf(xml::Name(child).c_str(), "lightmap_%9u", &index) != 1) return;
        if (index >= paths.size() || !paths[index].empty()) return;
        const std::string name = xml::String(child, "Path");
        if (name.empty()) return LogError("Lightmap path lost!");
        paths[index] = JoinPath(folder, name);
    });
    return paths;
}

std::vector<EntityRecord> ReadEntityList(const XmlDoc &element, std::string_view list, size_t fileCount) {
    return xml::ReadEach(element, list, [&](const XmlDoc &entity) { return ReadEntity(entity, fileCount); });
}

void ReadVegetation(const XmlDoc &entities, SceneRecords &out) {
    xml::ForEachChild(entities, "Vegetation", [&](const XmlDoc &child) {
        const VegetationRecord record = {ReadIndex(child, "FilePathIndex", out.files.size()),
                                         xml::UInt(child, "Size", kNoIndex),
                                         ReadIndex(child, "LightMapPathIdx", out.lightMaps.size())};
        if (record.file >= out.files.size())
            return LogError("load veg error, path idx: %d, total idx: %d", int32_t(record.file), int(out.files.size()));
        out.vegetation.push_back(record);
    });
}

bool ReadComponentGroups(const XmlDoc &section, SceneRecords &out) {
    if (!section.FindChild("Groups") || !section.FindChild("AllFiles")) return true;
    const std::vector<std::string> paths = ReadPaths(section, "AllFiles");
    bool isSound = std::ranges::count(paths, "") == 0;
    xml::ForEachChild(section, "Groups", [&](const XmlDoc &group) {
        const uint32_t path = ReadIndex(group, "PathIndex", group->GetChildCount() ? paths.size() : kNoIndex);
        ComponentGroupRecord record = {path < paths.size() ? paths[path] : "", xml::UInt(group, "Flag"),
                                       LoadTransform(group), ReadEntityList(group, {}, out.files.size())};
        if (record.entities.empty()) return;
        isSound = isSound && path < paths.size() && record.flags != 0;
        out.components.push_back(std::move(record));
    });
    return isSound;
}

void ReadObjectGroups(const XmlDoc &entities, SceneRecords &out) {
    xml::ForEachChild(entities, "Groups", [&](const XmlDoc &element) {
        ObjectGroupRecord group = {xml::String(element, "Name")};
        xml::ForEachChild(element, {}, [&](const XmlDoc &member) {
            const int32_t type = xml::Int(member, "Type");
            const uint32_t index = ReadIndex(member, "Index", type == 1 ? out.effects.size() : out.models.size(), 0);
            if (type == 0 || type == 1) group.members.push_back({type == 1, index});
        });
        if (group.name.empty()) return LogError("Invalid object group name!");
        out.groups.push_back(std::move(group));
    });
}

} // namespace

Transform LoadTransform(const XmlDoc &element) {
    Transform transform = {xml::Vector3(element, "Position"), xml::Vector3(element, "Scale", {1, 1, 1})};
    transform.SetRotation(xml::Matrix(element, "Rotation").GetAxes());
    for (char name = 'x'; const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        if (std::abs(transform.scale.*axis) < math3d::kTolerance) {
            common::LogWarning("set sceneunserializer LoadTransform scale.%c 1.0", name);
            transform.scale.*axis = 1;
        }
        ++name;
    }
    return transform;
}

std::optional<GroupMask> ReadUuid(const XmlDoc &element) {
    char text[40];
    element->GetAttributeString({}, "UUID", text, {});
    if (!*text) return {};
    GroupMask uuid;
    if (common::ReadIdentifier(text, uuid.words) < std::size(uuid.words)) element->Reject({}, "UUID");
    return uuid;
}

uint32_t ReadIndex(const XmlDoc &element, std::string_view name, size_t count, uint32_t fallback) {
    const uint32_t index = xml::UInt(element, name, fallback);
    if (index >= count && index != kNoIndex) element->Reject({}, name);
    return index;
}

EntityRecord ReadEntity(const XmlDoc &element, size_t fileCount) {
    EntityRecord entity = {{.file = ReadIndex(element, "FilePathIndex", fileCount),
                            .flags = xml::UInt(element, "Flag"),
                            .name = xml::String(element, "Name"),
                            .renderLevel = xml::Int(element, "RenderLevel"),
                            .modelFlags = uint32_t(xml::Int(element, "ModelFlag")),
                            .lightChannel = int32_t(xml::UInt(element, "LightChannel", ~0u))},
                           {.billboard = BillboardType(xml::Int(element, "BillboardType"))},
                           LoadTransform(element),
                           ReadUuid(element)};
    if (entity.flags & NodeFlag::kDetour) {
        entity.detourType = int32_t(xml::UInt(element, "DetourModelType"));
        entity.detourArea = int32_t(xml::UInt(element, "DetourAreaType", 1));
    }
    if (element->GetChildCount() > 0) ReadEntityChildren(element, fileCount, entity);
    return entity;
}

std::vector<std::string> ReadPaths(const XmlDoc &element, std::string_view list) {
    return xml::ReadEach(element, list, [](const XmlDoc &child) { return xml::String(child, "Path"); });
}

bool ReadEntities(const XmlDoc &scene, const std::string &contentPath, SceneRecords &out) {
    const XmlDoc entities = scene.FindChild("Entities");
    if (!entities) return true;
    out.lightMaps = ReadLightMapPaths(entities.FindChild("ModelLightmaps"), contentPath);
    out.files = ReadPaths(entities, "AllFiles");
    ReadVegetation(entities, out);
    common::LogPrint(common::LogLevel::FrameTrace, "%d object files (*.gim and *.fx/*.sfx) are involved in scene.",
                     int(out.files.size()));
    out.models = ReadEntityList(entities, "Models", out.files.size());
    out.effects = ReadEntityList(entities, "Fxes", out.files.size());
    ReadObjectGroups(entities, out);
    return ReadComponentGroups(entities.FindChild("ComponentGroups"), out);
}

} // namespace kivo::world
