#pragma once

#include "engine/utils/xml/BXmlValue.h"

#include <memory>
#include <string>
#include <vector>

namespace bxml {

// Reads the binary encoding of XML documents, which the content tools write. It checks the whole file while decoding
// and rejects damaged files, so that later reads need no checks. Names and values stay in the copy of the file; the
// tables below contain offsets into it.
//
// All numbers are little-endian; a varint is an unsigned LEB128 number.
//
//     0   4 bytes    magic C1 59 41 0D
//     4   8 bytes    size of the file
//     12  varint     number of element names, then the names, each with a zero byte at the end
//         varint     number of attribute names, then the names in the same form
//         4 bytes    offset of the value stream, from byte 12
//         4 bytes    not read
//         varint     number of nodes, then for each node
//                        varint  element name
//                        varint  number of children
//     value stream: for each node
//         varint     number of attributes, then for each attribute, sorted by name in byte order
//                        varint  attribute name
//                        value   (see BXmlValue)
//         value      of the node itself
//
// The nodes are stored level by level, starting with the root, so that the children of a node are neighbors.
class BXmlDecoder {
public:
    // XmlMark bits, which record what readers have requested. See engine/utils/xml/DiagnosticList.h. They share 32 bits
    // with the name, so they take no extra memory.
    static constexpr int kMarkBits = 4;
    static constexpr int kNameBits = 32 - kMarkBits;

    struct Node {
        uint32_t name : kNameBits; // index of an element name
        mutable uint32_t marks : kMarkBits;
        uint32_t value;          // offset in the file
        uint32_t firstAttribute; // index in the attribute table
        uint32_t attributeCount;
        uint32_t firstChild; // node index
        uint32_t childCount;
    };
    struct Attribute {
        uint32_t name : kNameBits; // index of an attribute name
        mutable uint32_t marks : kMarkBits;
        uint32_t value; // offset in the file
    };
    // For a Node or an Attribute. Only writes marks that are new; otherwise reading would be 10 % slower.
    template <class Part>
    static void AddMarks(const Part &part, uint32_t marks) {
        if (marks & ~part.marks) part.marks |= marks;
    }

    static bool HasMagic(std::string_view bytes);

    // These replace the content of the decoder. If they fail, it is empty.
    bool LoadFromFile(const std::string &path);
    bool LoadFromBuffer(std::string_view bytes); // a whole file
    // Saves the document with its current values.
    bool SaveToFile(const std::string &path) const;
    // Clears the decoder, but keeps its memory for the next file.
    void Reset();
    size_t GetMemorySize() const; // allocated bytes

    // If the node does not exist, these return null or an empty value. The root is node 0.
    const Node *GetNode(uint64_t index) const { return index < nodes_.size() ? &nodes_[index] : nullptr; }
    const Node *GetChildNode(const Node &node, uint64_t position) const {
        return position < node.childCount ? &nodes_[node.firstChild + position] : nullptr;
    }
    const Node *FindChildNode(const Node &node, std::string_view name) const;
    // Also sets `marks` on the attribute that it finds.
    BXmlValue FindAttribute(const Node &node, std::string_view name, uint32_t marks = 0) const;
    std::span<const Attribute> GetAttributes(const Node &node) const {
        return {attributes_.data() + node.firstAttribute, node.attributeCount};
    }

    std::string_view GetName(const Node &node) const { return GetText(elementNames_[node.name]); }
    std::string_view GetName(const Attribute &attribute) const { return GetText(attributeNames_[attribute.name]); }
    // For a Node or an Attribute.
    template <class Part>
    BXmlValue GetValue(const Part &part) const {
        return BXmlValue(image_.data() + part.value);
    }
    std::string_view GetAttributeName(uint64_t index) const; // empty if there is none
    std::vector<std::string_view> GetAttributeNames(const Node &node) const;

    // Converts a binary file to readable text.
    static bool ExportText(const std::string &binaryPath, const std::string &textPath);

private:
    struct Text {
        uint32_t offset, length; // in the file
    };
    bool Decode();
    bool ReadNodes(kivo::common::ByteReader &nodes, kivo::common::ByteReader &values);
    bool LinkChildren();
    std::string_view GetText(Text text) const {
        return {reinterpret_cast<const char *>(image_.data()) + text.offset, text.length};
    }
    void AppendText(const Node &node, size_t depth, std::string &out) const;

    mutable std::vector<uint8_t> image_; // the whole file; values can be overwritten
    std::vector<Text> elementNames_, attributeNames_;
    std::vector<Node> nodes_;
    std::vector<Attribute> attributes_;
};

} // namespace bxml
