#pragma once

#include "engine/utils/xml/BXmlValue.h"

#include <memory>
#include <string>
#include <vector>

namespace bxml {

// Reads the binary encoding of XML documents, which the content tools write. It checks the whole file while decoding
// and refuses what is damaged, so that nothing needs checks afterwards. Names and values stay where they are in the
// file's image; the tables below hold offsets into it.
//
// All numbers are little-endian; a varint is an unsigned LEB128 number.
//
//     0   4 bytes    magic C1 59 41 0D
//     4   8 bytes    size of the file
//     12  varint     count of element names, then so many texts that end with a zero byte
//         varint     count of attribute names, then the same
//         4 bytes    offset of the value stream, from byte 12
//         4 bytes    not read
//         varint     count of nodes, then for each node
//                        varint  element name
//                        varint  count of children
//     value stream: for each node
//         varint     count of attributes, then so many times, sorted by name in byte order:
//                        varint  attribute name
//                        value   (see BXmlValue)
//         value      of the node itself
//
// The nodes come level by level from the root, so that a node's children are neighbours.
class BXmlDecoder {
public:
    // What readers have asked for: engine/utils/xml/SlipList.h. They take up no room of their own.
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
    // To a Node or an Attribute. Writes only what is new: reading would be a tenth slower.
    template <class Part>
    static void AddMarks(const Part &part, uint32_t marks) {
        if (marks & ~part.marks) part.marks |= marks;
    }

    static bool HasMagic(std::string_view bytes);

    // Each drops what the decoder held; after a failure it is empty.
    bool LoadFromFile(const std::string &path);
    bool LoadFromBuffer(std::string_view bytes); // a whole file
    // With the values as they are now.
    bool SaveToFile(const std::string &path) const;
    // Empties the decoder, which keeps its memory for the next file.
    void Reset();
    size_t GetMemorySize() const; // bytes, in use or not

    // Null or no value when there is none. The root is node 0.
    const Node *GetNode(uint64_t index) const { return index < nodes_.size() ? &nodes_[index] : nullptr; }
    const Node *GetChildNode(const Node &node, uint64_t position) const {
        return position < node.childCount ? &nodes_[node.firstChild + position] : nullptr;
    }
    const Node *FindChildNode(const Node &node, std::string_view name) const;
    // Adds the marks to what it finds.
    BXmlValue FindAttribute(const Node &node, std::string_view name, uint32_t marks = 0) const;
    std::span<const Attribute> GetAttributes(const Node &node) const {
        return {attributes_.data() + node.firstAttribute, node.attributeCount};
    }

    std::string_view GetName(const Node &node) const { return GetText(elementNames_[node.name]); }
    std::string_view GetName(const Attribute &attribute) const { return GetText(attributeNames_[attribute.name]); }
    // Of a Node or an Attribute.
    template <class Part>
    BXmlValue GetValue(const Part &part) const {
        return BXmlValue(image_.data() + part.value);
    }
    std::string_view GetAttributeName(uint64_t index) const; // empty when there is none
    std::vector<std::string_view> GetAttributeNames(const Node &node) const;

    // Writes a binary file's content as text for people.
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
