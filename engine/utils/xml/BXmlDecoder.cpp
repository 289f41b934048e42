/*
 * Loads a binary XML document and builds tables that point into a copy of the file. LoadFromBuffer
 * checks the header and copies the bytes, Decode reads the names and places two readers, ReadNodes
 * walks the node and value streams side by side, and LinkChildren derives the child indexes. A
 * failure in one of these steps leaves the decoder empty. Lookups then work on the tables. Names
 * and values are views into the copy, so they must not be used after a Reset or another load.
 */
#include "engine/utils/xml/BXmlDecoder.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"

#include <algorithm>

namespace bxml {

using kivo::common::ByteReader;
using kivo::common::LoadNumber;
using kivo::common::WriteWholeFile;
using kivo::framework::Path;

namespace {

constexpr uint32_t kMagic = 0x0D4159C1;
constexpr size_t kHeaderSize = 12;
constexpr uint32_t kNameMask = (1u << BXmlDecoder::kNameBits) - 1;
// Limited because code that reads documents recurses for each level.
constexpr int kMaxDepth = 512;

const uint8_t *AsUnsigned(std::string_view bytes) { return reinterpret_cast<const uint8_t *>(bytes.data()); }

uint64_t ReadLongVarint(ByteReader &reader, uint64_t value) {
    // The first byte gave bits 0 to 6, and up to nine more bytes follow. The bytes AC 02 give 0x2C
    // + (2 << 7) = 300. If the tenth byte still announces another, the reader fails.
    for (int shift = 7; shift < 70; shift += 7) {
        const uint8_t byte = reader.Read<uint8_t>();
        value |= uint64_t(byte & 0x7F) << shift;
        if (byte < 0x80) return value;
    }
    reader.Fail();
    return 0;
}

inline uint64_t ReadVarint(ByteReader &reader) {
    const uint8_t first = reader.Read<uint8_t>();
    return first < 0x80 ? first : ReadLongVarint(reader, first & 0x7F);
}

// Reads a count of items that take at least `size` bytes each. The reader fails if `source` is too short for them.
uint32_t ReadCount(ByteReader &reader, size_t size, const ByteReader &source) {
    const uint64_t count = ReadVarint(reader);
    // Bounds the count before callers allocate for it, so that a damaged file cannot ask for more
    // items than its bytes could hold. As a file has at most UINT32_MAX bytes, the count then also
    // fits 32 bits.
    if (count > source.Remaining() / size) reader.Fail();
    return reader.Ok() ? uint32_t(count) : 0;
}

inline void SkipValue(ByteReader &reader) {
    // Sizes of None, String, Int, Bool, UInt, Float, and FloatArray. Any other type has no data.
    static constexpr uint8_t sizes[256] = {0, 0, 4, 1, 4, 4, 4};
    const uint8_t type = reader.Read<uint8_t>();
    const std::span<const uint8_t> data = reader.ReadBytes(sizes[type]);
    if (ValueType(type) == ValueType::String) reader.ReadZeroTerminated();
    // The four bytes just read are the number of floats. The product has 64 bits, so a large count
    // cannot wrap around. With its type byte, an array of three floats takes 17 bytes.
    if (ValueType(type) == ValueType::FloatArray && !data.empty())
        reader.Skip(4 * uint64_t(LoadNumber<uint32_t>(data.data())));
}

} // namespace

bool BXmlDecoder::HasMagic(std::string_view bytes) {
    return bytes.size() > 3 && LoadNumber<uint32_t>(AsUnsigned(bytes)) == kMagic;
}

bool BXmlDecoder::LoadFromFile(const std::string &path) {
    std::string content;
    if (kivo::common::ReadWholeFile(Path(path).ToString(), content)) return LoadFromBuffer(content);
    // An unreadable file must not leave the previous document in place.
    Reset();
    return false;
}

bool BXmlDecoder::LoadFromBuffer(std::string_view bytes) {
    Reset();
    if (!HasMagic(bytes) || bytes.size() < kHeaderSize) return false;
    const uint64_t size = LoadNumber<uint64_t>(AsUnsigned(bytes) + 4);
    // The tables hold 32-bit offsets, hence the upper limit. Bytes after the stated size are
    // ignored.
    if (size < kHeaderSize || size > bytes.size() || size > UINT32_MAX) return false;
    image_.assign(AsUnsigned(bytes), AsUnsigned(bytes) + size);
    if (Decode()) return true;
    Reset();
    return false;
}

bool BXmlDecoder::SaveToFile(const std::string &path) const {
    // BXmlValue overwrites values in image_ itself, so they are saved with it. Marks are in the
    // tables and are not saved.
    return !image_.empty() && WriteWholeFile(Path(path).ToString(), image_.data(), image_.size());
}

void BXmlDecoder::Reset() {
    image_.clear();
    elementNames_.clear();
    attributeNames_.clear();
    nodes_.clear();
    attributes_.clear();
}

size_t BXmlDecoder::GetMemorySize() const {
    return image_.capacity() + sizeof(Text) * (elementNames_.capacity() + attributeNames_.capacity()) +
           sizeof(Node) * nodes_.capacity() + sizeof(Attribute) * attributes_.capacity();
}

bool BXmlDecoder::Decode() {
    ByteReader reader(image_);
    reader.Skip(kHeaderSize);
    for (std::vector<Text> *names : {&elementNames_, &attributeNames_}) {
        names->resize(ReadCount(reader, 1, reader));
        // An index shares its 32 bits with the marks, so there must be fewer than 2^28 names.
        if (names->size() >> kNameBits) return false;
        for (Text &name : *names) {
            const size_t start = reader.Position();
            name = {uint32_t(start), uint32_t(reader.ReadZeroTerminated().size())};
        }
    }
    // Values get their own reader, because both streams are read in step. A stored offset of 100
    // starts the values at byte 112.
    ByteReader values = reader;
    values.Seek(kHeaderSize + uint64_t(reader.Read<uint32_t>()));
    reader.Skip(4);
    return ReadNodes(reader, values) && LinkChildren();
}

bool BXmlDecoder::ReadNodes(ByteReader &reader, ByteReader &values) {
    nodes_.resize(ReadCount(reader, 2, reader));
    for (Node &node : nodes_) {
        const uint64_t nodeName = ReadVarint(reader);
        node.childCount = ReadCount(reader, 1, reader);
        node.attributeCount = ReadCount(values, 2, values);
        node.firstAttribute = uint32_t(attributes_.size());
        for (uint32_t i = 0; i < node.attributeCount; ++i) {
            const uint64_t name = ReadVarint(values);
            if (name >= attributeNames_.size()) return false;
            // The position is taken before the value is skipped, so it points to the type byte.
            // The mask loses no bits, since the index was just checked against a table of fewer
            // than 2^28 names.
            attributes_.push_back({uint32_t(name) & kNameMask, 0, uint32_t(values.Position())});
            SkipValue(values);
        }
        node.value = uint32_t(values.Position());
        SkipValue(values);
        if (!reader.Ok() || !values.Ok() || nodeName >= elementNames_.size()) return false;
        node.name = uint32_t(nodeName) & kNameMask;
    }
    // A document needs a root: ExportText uses node 0 without a check.
    return !nodes_.empty();
}

// Only the order of the nodes shows which are the children of a node. In a damaged file a node could be its own
// descendant, or the tree too deep.
bool BXmlDecoder::LinkChildren() {
    const auto parent =
        std::find_if(nodes_.begin(), nodes_.end(), [](const Node &node) { return node.childCount > 0; });
    if (parent == nodes_.end()) return true;
    // nextChild is the first node that has no parent yet, and levelEnd is where the next level
    // begins. Child counts of 2, 1, 0, 0 give node 0 the children 1 and 2, and node 1 the child 3.
    uint64_t nextChild = uint64_t(parent - nodes_.begin()) + 1, levelEnd = nextChild;
    int depth = 1;
    for (uint64_t i = nextChild - 1; i < nodes_.size(); ++i) {
        if (i == levelEnd) {
            levelEnd = nextChild;
            if (++depth > kMaxDepth) return false;
        }
        Node &node = nodes_[i];
        node.firstChild = uint32_t(nextChild);
        nextChild += node.childCount;
        // Children must come after their parent, which rules out cycles, and must lie within the
        // table.
        if (node.childCount > 0 && (node.firstChild <= i || nextChild > nodes_.size())) return false;
    }
    return true;
}

const BXmlDecoder::Node *BXmlDecoder::FindChildNode(const Node &node, std::string_view name) const {
    const std::span children(nodes_.data() + node.firstChild, node.childCount);
    const auto found =
        std::find_if(children.begin(), children.end(), [&](const Node &c) { return GetName(c) == name; });
    return found == children.end() ? nullptr : &*found;
}

BXmlValue BXmlDecoder::FindAttribute(const Node &node, std::string_view name, uint32_t marks) const {
    const std::span attributes = GetAttributes(node);
    // The binary search depends on the order of the names in the file. Of several attributes with
    // the same name, it finds the first.
    const auto found = std::ranges::lower_bound(attributes, name, {}, [&](const Attribute &a) { return GetName(a); });
    if (found == attributes.end() || GetName(*found) != name) return {};
    AddMarks(*found, marks);
    return GetValue(*found);
}

std::string_view BXmlDecoder::GetAttributeName(uint64_t index) const {
    return index < attributeNames_.size() ? GetText(attributeNames_[index]) : std::string_view();
}

std::vector<std::string_view> BXmlDecoder::GetAttributeNames(const Node &node) const {
    std::vector<std::string_view> names;
    for (const Attribute &attribute : GetAttributes(node)) names.push_back(GetName(attribute));
    return names;
}

bool BXmlDecoder::ExportText(const std::string &binaryPath, const std::string &textPath) {
    BXmlDecoder decoder;
    if (!decoder.LoadFromFile(binaryPath)) return false;
    std::string text;
    decoder.AppendText(decoder.nodes_[0], 0, text);
    return WriteWholeFile(Path(textPath).ToString(), text.data(), text.size());
}

void BXmlDecoder::AppendText(const Node &node, size_t depth, std::string &out) const {
    const std::string indent(2 * depth, ' ');
    const auto append = [&](std::string_view piece) { out += piece; };
    out.append(indent).append("<").append(GetName(node)).append(" ");
    for (const Attribute &attribute : GetAttributes(node)) {
        out.append("\n").append(indent).append("  ").append(GetName(attribute)).append(" = \"");
        GetValue(attribute).ReadText(append);
        out += '"';
    }
    out.append(">\n").append(indent).append("  ");
    GetValue(node).ReadText(append);
    out += '\n';
    // LinkChildren has rejected trees deeper than kMaxDepth, which bounds this recursion.
    for (uint32_t i = 0; i < node.childCount; ++i) AppendText(nodes_[node.firstChild + i], depth + 1, out);
    out.append(indent).append("</").append(GetName(node)).append(">\n");
}

} // namespace bxml
