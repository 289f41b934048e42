// A material group file, XML as text or binary. "MaterialGroup" is the root or a child of it. Its children are
// identified by their position, not by their names.
//
//     <MaterialGroup Version="0,0,1,3" Name="tree" MaterialCount="2">
//       <Material_0 Type="0" Id="00000001-00000000-00000000-00000000"><Material .../></Material_0>
//       <Material_1 Type="128" Id="..." FileName="tree\leaves.mtl"/>
//
// Versions 257 and 258 have "SlotCount" and "LevelCount". After the materials, they have an element for each slot, with
// its "Id" (258) and the index of a material for each level:
//
//       <Slot_0 Id="..."><Level_0 Material="1"/></Slot_0>
//
// A file without "Version" has version 256: all its children are materials, and each has its own slot.
#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/cache/RecentEffects.h"
#include "engine/render/effect/XmlSerializer.h"
#include "engine/render/material/MaterialGroupData.h"
#include "engine/render/material/MaterialMgr.h"

namespace kivo::render {
namespace {

constexpr uint32_t kFirstVersion = 256;
constexpr uint32_t kVersionWithSlots = 257;
constexpr uint32_t kVersionWithSlotIds = 258;
constexpr uint32_t kVersion = 259; // without slots

MaterialId ReadId(const ISerializer &in) {
    MaterialId id{};
    const std::string text = in.ReadText("Id");
    if (common::ReadIdentifier(text, id) < id.size() && !text.empty()) in.Reject("Id");
    return id;
}

void WriteId(ISerializer &out, const MaterialId &id) {
    char text[4 * 9];
    std::snprintf(text, sizeof(text), "%08X-%08X-%08X-%08X", id[0], id[1], id[2], id[3]);
    out.WriteText("Id", text);
}

// Limits the count to the number of existing elements.
int32_t ReadCount(const ISerializer &in, const char *name, int32_t present) {
    const int32_t count = in.ReadInt(name, 0);
    if (count < 0 || count > present) in.Reject(name);
    return std::clamp(count, 0, present);
}

MaterialPtr ReadMaterial(ISerializer &in, bool isFromFile) {
    if (isFromFile) return MaterialMgr::Instance().CreateMaterial(in.ReadText("FileName").c_str());
    MaterialPtr material = MaterialMgr::Instance().CreateEmptyMaterial();
    return material->Load(in) ? std::move(material) : nullptr;
}

} // namespace

// Continues after an error, so that the log lists everything that is wrong with the file.
bool MaterialGroupData::Content::ReadMaterials(ISerializer &in, int32_t count, bool withIds) {
    ids.assign(size_t(count), kNoMaterialId);
    bool isComplete = true;
    for (int32_t i = 0; i < count; ++i) {
        ScopedChild element(in, i);
        if (withIds) ids[size_t(i)] = ReadId(in);
        const auto type = uint32_t(in.ReadInt("Type", 0));
        if (type & ~IMaterial::kFromFile) { // an obsolete kind
            in.Skip();
            continue;
        }
        materials.push_back(ReadMaterial(in, type & IMaterial::kFromFile));
        isComplete &= materials.back() != nullptr;
    }
    return isComplete;
}

void MaterialGroupData::Content::ReadSlots(ISerializer &in, uint32_t version, int32_t first) {
    const bool hasElements = version >= kVersionWithSlots;
    const bool isStated = in.HasAttribute("Version");
    if (isStated && in.ReadInt("LevelCount", 0) <= 0) return;
    const int32_t count =
        isStated ? ReadCount(in, "SlotCount", hasElements ? in.GetChildCount() - first : first) : first;
    for (int32_t slot = 0; slot < count; ++slot) {
        MaterialId id{uint32_t(slot), 0, 0, 0};
        int32_t material = slot;
        if (hasElements) {
            ScopedChild element(in, first + slot);
            if (version == kVersionWithSlotIds) id = ReadId(in);
            ScopedChild level(in, 0);
            material = in.ReadInt("Material", 0);
        }
        slots.push_back(material);
        if (size_t(material) < ids.size()) ids[size_t(material)] = id;
    }
}

bool MaterialGroupData::Load(ISerializer &in) {
    RecentEffects::Instance().Compile();
    ScopedChild element(in, "MaterialGroup");
    Content content;
    uint32_t version = kFirstVersion;
    int32_t count = in.GetChildCount();
    if (in.HasAttribute("Version")) {
        version = in.ReadWord(ParamValueType::Color, "Version", version);
        content.name = in.ReadText("Name").substr(0, IMaterial::kMaxNameLength);
        count = ReadCount(in, "MaterialCount", count);
    }
    if (!content.ReadMaterials(in, count, version >= kVersion)) return false;
    if (version < kVersion) content.ReadSlots(in, version, count);
    content_ = std::move(content);
    reportedCount_ = GetMaterialCount();
    return true;
}

bool MaterialGroupData::LoadFromMemory(std::string_view bytes, const char *path) {
    XmlSerializer in;
    if (!in.Open(bytes)) {
        common::LogError("MaterialGroup file %s parse error!", path);
        return false;
    }
    const bool isLoaded = Load(in);
    Material::LogDiagnostics("MaterialGroup file", path, in);
    return isLoaded;
}

int32_t MaterialGroupData::Load() {
    const game::FilePtr file = game::OpenOrReport("MaterialGroup file", GetPath());
    return file && LoadFromMemory({file->GetData(), file->GetSize()}, GetPath()) ? 0 : -1;
}

bool MaterialGroupData::Save(ISerializer &out) const {
    ScopedChild element(out, "MaterialGroup");
    out.WriteScalar(ParamValueType::Color, "Version", kVersion);
    out.WriteText("Name", content_.name);
    out.WriteInt("MaterialCount", GetMaterialCount());
    for (size_t i = 0; i < content_.materials.size(); ++i) {
        ScopedChild child(out, "Material_" + std::to_string(i));
        out.WriteInt("Type", 0);
        WriteId(out, i < content_.ids.size() ? content_.ids[i] : kNoMaterialId);
        if (!content_.materials[i]->Save(out)) return false;
    }
    return true;
}

} // namespace kivo::render
