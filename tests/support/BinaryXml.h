#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/utils/xml/BXmlValue.h"

#include <map>
#include <string>
#include <variant>
#include <vector>

// Writes binary XML documents for tests and benchmarks. The engine itself only reads them.
//
//     std::string file = EncodeBinaryXml({"Scene", {{"Count", 3}, {"Size", std::vector<float>{1, 2}}}, {},
//     {{"Child"}}});

using BinaryXmlValue = std::variant<std::monostate, std::string, int32_t, bool, uint32_t, float, std::vector<float>>;

struct BinaryXmlNode {
    std::string name;
    std::map<std::string, BinaryXmlValue> attributes; // sorted by name, as the format requires
    BinaryXmlValue value;
    std::vector<BinaryXmlNode> children;
};

namespace detail {

using kivo::common::ByteWriter;

inline void WriteVarint(ByteWriter &out, uint64_t value) {
    for (; value >= 0x80; value >>= 7) out.Write<uint8_t>(uint8_t(value | 0x80));
    out.Write<uint8_t>(uint8_t(value));
}

inline void WriteValue(ByteWriter &out, const BinaryXmlValue &value) {
    using bxml::ValueType;
    static constexpr ValueType types[] = {ValueType::None, ValueType::String, ValueType::Int,       ValueType::Bool,
                                          ValueType::UInt, ValueType::Float,  ValueType::FloatArray};
    out.Write<ValueType>(types[value.index()]);
    if (auto *text = std::get_if<std::string>(&value)) out.WriteBytes(text->c_str(), text->size() + 1);
    if (auto *number = std::get_if<int32_t>(&value)) out.Write<int32_t>(*number);
    if (auto *flag = std::get_if<bool>(&value)) out.Write<uint8_t>(*flag);
    if (auto *number = std::get_if<uint32_t>(&value)) out.Write<uint32_t>(*number);
    if (auto *number = std::get_if<float>(&value)) out.Write<float>(*number);
    if (auto *floats = std::get_if<std::vector<float>>(&value)) {
        out.Write<uint32_t>(uint32_t(floats->size()));
        for (float f : *floats) out.Write<float>(f);
    }
}

// Numbers the names in the order of their first use.
class NameTable {
public:
    uint64_t operator[](const std::string &name) {
        auto [entry, isNew] = numbers_.try_emplace(name, names_.size());
        if (isNew) names_.push_back(name);
        return entry->second;
    }
    void Write(ByteWriter &out) const {
        WriteVarint(out, names_.size());
        for (const std::string &name : names_) out.WriteBytes(name.c_str(), name.size() + 1);
    }

private:
    std::map<std::string, uint64_t> numbers_;
    std::vector<std::string> names_;
};

} // namespace detail

inline std::string EncodeBinaryXml(const BinaryXmlNode &root) {
    std::vector<const BinaryXmlNode *> nodes = {&root}; // breadth first
    for (size_t i = 0; i < nodes.size(); ++i) {
        const BinaryXmlNode &parent = *nodes[i];
        for (const BinaryXmlNode &child : parent.children) nodes.push_back(&child);
    }

    detail::ByteWriter nodeStream, values, payload, file;
    detail::NameTable elementNames, attributeNames;
    detail::WriteVarint(nodeStream, nodes.size());
    for (const BinaryXmlNode *node : nodes) {
        detail::WriteVarint(nodeStream, elementNames[node->name]);
        detail::WriteVarint(nodeStream, node->children.size());
        detail::WriteVarint(values, node->attributes.size());
        for (const auto &[name, value] : node->attributes) {
            detail::WriteVarint(values, attributeNames[name]);
            detail::WriteValue(values, value);
        }
        detail::WriteValue(values, node->value);
    }

    elementNames.Write(payload);
    attributeNames.Write(payload);
    payload.Write<uint32_t>(uint32_t(payload.Size() + 8 + nodeStream.Size()));
    payload.Write<uint32_t>(0xDEADBEEF); // readers ignore it
    payload.WriteText(nodeStream.Bytes());
    payload.WriteText(values.Bytes());
    file.Write<uint32_t>(0x0D4159C1);
    file.Write<uint64_t>(12 + payload.Size());
    file.WriteText(payload.Bytes());
    return file.Take();
}
