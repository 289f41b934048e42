#pragma once

#include "tests/support/MaterialFile.h"

#include <array>

namespace kivo::tests {

// Writes material group files (.mtg), for tests and for the sample's assets:
//
//     MaterialGroupFile{.materials = {{MaterialFile{.name = "bark"}}, {.file = "tree/leaves.mtl"}}}.Text()
struct MaterialGroupFile {
    using Id = std::array<uint32_t, 4>;
    struct Entry {
        MaterialFile material; // ignored if there is a file
        std::string file;
        Id id{};      // written from version 259 on
        int kind = 0; // the engine loads only kind 0
    };
    // Only in versions 257 and 258.
    struct Slot {
        std::vector<int32_t> materials; // one for each level
        Id id{};                        // written in version 258
    };

    uint32_t version = 259; // version 256 writes no attributes
    std::string name;
    std::vector<Entry> materials;
    std::vector<Slot> slots;
    XmlAttributes lies; // wrong values for "MaterialCount", "SlotCount", and "LevelCount"

    BinaryXmlNode ToNode() const {
        BinaryXmlNode group{"MaterialGroup", lies};
        if (version != 256)
            group.attributes.insert({{"Version", FormatFileVersion(version)},
                                     {"Name", name},
                                     {"MaterialCount", int32_t(materials.size())}});
        if (version == 257 || version == 258)
            group.attributes.insert({{"SlotCount", int32_t(slots.size())},
                                     {"LevelCount", int32_t(slots.empty() ? 1 : slots[0].materials.size())}});
        for (const Entry &entry : materials) {
            BinaryXmlNode &node = AddNumbered(group, "Material_");
            node.attributes["Type"] = entry.kind | (entry.file.empty() ? 0 : 0x80);
            if (version >= 259) node.attributes["Id"] = Format(entry.id);
            if (entry.file.empty())
                node.children.push_back(entry.material.ToNode());
            else
                node.attributes["FileName"] = entry.file;
        }
        for (const Slot &slot : slots) {
            BinaryXmlNode &node = AddNumbered(group, "Slot_");
            if (version == 258) node.attributes["Id"] = Format(slot.id);
            for (int32_t material : slot.materials) AddNumbered(node, "Level_").attributes["Material"] = material;
        }
        return group;
    }
    std::string Text() const { return EncodeTextXml({"Kivo", {}, {}, {ToNode()}}); }
    std::string Binary() const { return EncodeBinaryXml({"Kivo", {}, {}, {ToNode()}}); }

private:
    static BinaryXmlNode &AddNumbered(BinaryXmlNode &parent, const std::string &prefix) {
        return parent.children.emplace_back(prefix + std::to_string(parent.children.size()));
    }
    static std::string Format(const Id &id) {
        char text[4 * 9];
        std::snprintf(text, sizeof(text), "%08X-%08X-%08X-%08X", id[0], id[1], id[2], id[3]);
        return text;
    }
};

} // namespace kivo::tests
