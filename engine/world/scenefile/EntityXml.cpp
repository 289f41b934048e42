// Reads the section "Entities" of a scene file.

#include "engine/common/NumberText.h"
#include "engine/common/log/LogOnce.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/scenefile/SceneXml.h"

#include <cmath>
#include <cstdio>

namespace kivo::world {

using common::LogError;
using math3d::Vector3;
using utils::XmlDoc;

namespace {

LightMapRecord ReadLightMap(const XmlDoc &element, size_t textureCount) {
    const math3d::Vector2 corner = xml::Vector2(element, "uv_ofs"), size = xml::Vector2(element, "uv_scale", {1, 1});
    return {.region = {.rect = {corner.x, corner.y, corner.x + size.x, corner.y + size.y},
                       .encodeType = xml::Int(element, "encode_type"),
                       .scale = xml::Vector3(element, "lightmap_scale", {1, 1, 1})},
            .texture = ReadIndex(element, "texture_index", textureCount),
            .submesh = uint32_t(xml::Int(element, "index"))};
}

void ReadEntityChildren(const XmlDoc &element, const EntityFile &file, EntityRecord &out) {
    xml::ForEachChild(element, "AttrExtra", [&](const XmlDoc &child) {
        out.attributes.emplace_back(xml::String(child, "Key"), xml::String(child, "Val"));
    });
    if (const XmlDoc list = element.FindChild("Lightmap"))
        out.lightMaps =
            xml::ReadEach(list, {}, [&](const XmlDoc &lit) { return ReadLightMap(lit, file.lightMapCount); });
    if (const XmlDoc lod = element.FindChild("LOD")) {
        const float farAway = xml::Float(lod, "Level1Distance", -1);
        out.lod = {xml::String(lod, "PresetConfigName"),
                   {xml::Float(lod, "MaxVisibleDistance", farAway < 0 ? -1 : INFINITY), farAway},
                   ReadIndex(lod, "Level1Model", file.fileCount)};
    }
    out.mirror = xml::String(element.FindChild("Mirrors"), "UUID");
}

// The index of a child is the number in its name: "lightmap_3" has the index 3, regardless of its position.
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

std::vector<EntityRecord> ReadEntityList(const XmlDoc &element, std::string_view list, const EntityFile &file) {
    return xml::ReadEach(element, list, [&](const XmlDoc &entity) { return ReadEntity(entity, file); });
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

bool ReadComponentGroups(const XmlDoc &section, const EntityFile &file, SceneRecords &out) {
    if (!section.FindChild("Groups") || !section.FindChild("AllFiles")) return true;
    const std::vector<std::string> paths = ReadPaths(section, "AllFiles");
    bool isSound = std::ranges::count(paths, "") == 0;
    xml::ForEachChild(section, "Groups", [&](const XmlDoc &group) {
        const uint32_t path = ReadIndex(group, "PathIndex", group->GetChildCount() ? paths.size() : kNoIndex);
        ComponentGroupRecord record = {path < paths.size() ? paths[path] : "", xml::UInt(group, "Flag"),
                                       LoadTransform(group, file), ReadEntityList(group, {}, file)};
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

Transform LoadTransform(const XmlDoc &element, const EntityFile &file) {
    Transform transform = {xml::Vector3(element, "Position"), xml::Vector3(element, "Scale", {1, 1, 1})};
    transform.SetRotation(xml::Matrix(element, "Rotation").GetAxes());
    for (char name = 'x'; const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        if (std::abs(transform.scale.*axis) < math3d::kTolerance) {
            common::WarnOnce("Scene file " + file.path + ": \"" + xml::String(element, "Name") +
                             "\" has no size, set sceneunserializer LoadTransform scale." + name + " 1.0");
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

EntityRecord ReadEntity(const XmlDoc &element, const EntityFile &file) {
    EntityRecord entity = {{.file = ReadIndex(element, "FilePathIndex", file.fileCount),
                            .flags = xml::UInt(element, "Flag"),
                            .name = xml::String(element, "Name"),
                            .renderLevel = xml::Int(element, "RenderLevel"),
                            .modelFlags = uint32_t(xml::Int(element, "ModelFlag")),
                            .lightChannel = int32_t(xml::UInt(element, "LightChannel", ~0u))},
                           {.billboard = BillboardType(xml::Int(element, "BillboardType"))},
                           LoadTransform(element, file),
                           ReadUuid(element)};
    if (entity.flags & NodeFlag::kDetour) {
        entity.detourType = int32_t(xml::UInt(element, "DetourModelType"));
        entity.detourArea = int32_t(xml::UInt(element, "DetourAreaType", 1));
    }
    if (element->GetChildCount() > 0) ReadEntityChildren(element, file, entity);
    return entity;
}

std::vector<std::string> ReadPaths(const XmlDoc &element, std::string_view list) {
    return xml::ReadEach(element, list, [](const XmlDoc &child) { return xml::String(child, "Path"); });
}

bool ReadEntities(const XmlDoc &scene, const std::string &path, const std::string &contentPath, SceneRecords &out) {
    const XmlDoc entities = scene.FindChild("Entities");
    if (!entities) return true;
    out.lightMaps = ReadLightMapPaths(entities.FindChild("ModelLightmaps"), contentPath);
    out.files = ReadPaths(entities, "AllFiles");
    ReadVegetation(entities, out);
    common::LogPrint(common::LogLevel::FrameTrace, "%d object files (*.gim and *.fx/*.sfx) are involved in scene.",
                     int(out.files.size()));
    const EntityFile file = {path, out.files.size(), out.lightMaps.size()};
    out.models = ReadEntityList(entities, "Models", file);
    out.effects = ReadEntityList(entities, "Fxes", file);
    ReadObjectGroups(entities, out);
    return ReadComponentGroups(entities.FindChild("ComponentGroups"), file, out);
}

} // namespace kivo::world
