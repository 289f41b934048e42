#pragma once

#include "tests/support/BinaryXml.h"

#include <cstdio>

namespace kivo::tests {

using XmlAttributes = std::map<std::string, BinaryXmlValue>;

// Formats a typed value for a text document.
inline std::string ToXmlText(const BinaryXmlValue &value) {
    struct {
        std::string operator()(std::monostate) const { return {}; }
        std::string operator()(bool flag) const { return flag ? "True" : "False"; }
        std::string operator()(int32_t number) const { return std::to_string(number); }
        std::string operator()(uint32_t number) const { return std::to_string(number); }
        std::string operator()(float number) const { return std::to_string(number); }
        std::string operator()(const std::vector<float> &numbers) const {
            std::string text;
            for (float number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
            return text;
        }
        std::string operator()(const std::string &raw) const {
            std::string text;
            for (char c : raw) text += c == '<' ? "&lt;" : c == '&' ? "&amp;" : c == '"' ? "&quot;" : std::string(1, c);
            return text;
        }
    } write;
    return std::visit(write, value);
}

// Encodes the same tree as EncodeBinaryXml, but as text.
inline std::string EncodeTextXml(const BinaryXmlNode &node, size_t depth = 0) {
    const std::string indent(depth, '\t');
    std::string text = indent + '<' + node.name;
    for (const auto &[name, value] : node.attributes) text += ' ' + name + "=\"" + ToXmlText(value) + '"';
    const std::string own = ToXmlText(node.value);
    if (node.children.empty()) return text + (own.empty() ? "/>\n" : '>' + own + "</" + node.name + ">\n");
    text += '>' + own + '\n';
    for (const BinaryXmlNode &child : node.children) text += EncodeTextXml(child, depth + 1);
    return text + indent + "</" + node.name + ">\n";
}

} // namespace kivo::tests
