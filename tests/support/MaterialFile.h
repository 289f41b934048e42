#pragma once

#include "tests/support/XmlFile.h"

#include <optional>

namespace kivo::tests {

// Formats 259 (1 * 256 + 3) as "0,0,1,3".
inline std::string FormatFileVersion(uint32_t version) {
    return "0,0," + std::to_string(version >> 8) + ',' + std::to_string(version & 255);
}

// Writes material files (.mtl), for tests and for the sample's assets:
//
//     MaterialFile{.name = "leaves", .values = {{"Tex0", "tree/leaves.png"}}, .mode = 3, .states = {{"AlphaRef", 128}}}
//         .Text()
//
// Leaves out elements that would be empty.
struct MaterialFile {
    uint32_t version = 259; // 0: no version attribute
    std::string name;
    std::string type = "Effect";
    std::string technique = "common\\shader\\model.fx::TShader";
    std::vector<std::pair<std::string, std::string>> macros;
    XmlAttributes values;   // by parameter name
    XmlAttributes lighting; // "Diffuse", "Power"
    std::optional<uint32_t> mode;
    XmlAttributes states;                // "CullBack", "AlphaRef", "AlphaVal"
    std::map<int, XmlAttributes> stages; // texture transforms; see Placement and Scroll

    // Attributes of a stage with an identity transform. `more` wins over them.
    static XmlAttributes Placement(XmlAttributes more = {}) {
        more.insert({{"TextureTrans", true}, {"UScale", 1.f}, {"VScale", 1.f}});
        return more;
    }
    // Attributes of an animated stage. At a speed of 1, an animation repeats every `time` milliseconds.
    static XmlAttributes Scroll(float time, XmlAttributes more) {
        more.insert({{"TextureAnim", true}, {"UTime", time}, {"VTime", time}});
        return Placement(std::move(more));
    }

    BinaryXmlNode ToNode() const {
        BinaryXmlNode material{"Material", {{"Name", name}}};
        if (version) material.attributes["Version"] = FormatFileVersion(version);
        auto add = [&](BinaryXmlNode node) {
            if (!node.attributes.empty() || !node.children.empty()) material.children.push_back(std::move(node));
        };
        BinaryXmlNode macroList{"ShaderMacro"}, table{"ParamTable"}, renderStates{"RenderStates", states};
        for (const auto &[key, value] : macros)
            macroList.children.push_back(
                {"Macro" + std::to_string(macroList.children.size()), {{"Key", key}, {"Val", value}}});
        for (const auto &[parameter, value] : values) table.children.push_back({parameter, {{"Value", value}}});
        if (mode) renderStates.children.push_back({"TransparentMode", {{"TransparentMode", *mode}}});
        BinaryXmlNode transforms{"TextureStageState"};
        for (const auto &[stage, attributes] : stages) {
            transforms.attributes["TextureTrans"] = true;
            transforms.children.push_back({"Stage" + std::to_string(stage), attributes});
        }
        add(macroList);
        add({"Technique", {{"Type", type}, {"TechName", technique}}});
        add(table);
        add({"LightingMaterial", lighting});
        add(renderStates);
        add(transforms);
        return material;
    }
    std::string Text() const { return EncodeTextXml({"Kivo", {}, {}, {ToNode()}}); }
    std::string Binary() const { return EncodeBinaryXml({"Kivo", {}, {}, {ToNode()}}); }
};

} // namespace kivo::tests
