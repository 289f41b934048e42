/*
 * Reads and writes XML through a stack of elements. The bottom entry is the root, set by
 * BeginWrite, Open, OpenFile or Attach, and the top entry is the one whose attributes and children
 * are used. Each EnterChild or EnterChildAt pushes one entry, even if nothing was found, and needs
 * one LeaveChild. The compressed serializer unpacks before it calls the base class, and packs the
 * base class's text on the first GetData or SaveFile.
 */
#include "engine/render/effect/XmlSerializer.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/render/effect/ValueText.h"
#include "engine/utils/xml/XmlFields.h"

#include <zlib.h>

namespace kivo::render {
namespace {

constexpr size_t kMaxAttributeLength = 511;
constexpr size_t kMaxElementNameLength = 259;

struct AttributeText {
    AttributeText(const utils::XmlDoc &element, std::string_view name) {
        element->GetAttributeString({}, name, text, {});
    }
    // One character longer than the limit, for the terminating zero.
    char text[kMaxAttributeLength + 1];
};

// Documents treat other names as paths.
bool IsElementName(std::string_view name) { return !name.empty() && name.find('/') == name.npos; }

} // namespace

// --- The document

void XmlSerializer::BeginWrite(std::string_view rootName) {
    // Close is virtual, so a compressed serializer also drops its packed text here.
    Close();
    path_[0].CreateRoot(rootName);
}

bool XmlSerializer::Open(std::string_view bytes) {
    Close();
    utils::XmlDoc document;
    opened_ = document.LoadFromMemory(bytes);
    // Only a document that was loaded becomes the root. After a failure the root stays empty.
    if (opened_) path_[0] = std::move(document);
    return opened_;
}

bool XmlSerializer::OpenFile(const std::string &machinePath) {
    Close();
    std::string bytes;
    // Open is virtual too, so the same code reads plain and compressed files.
    return common::ReadWholeFile(framework::Path(machinePath).ToString(), bytes) && Open(bytes);
}

void XmlSerializer::Attach(const utils::XmlDoc &element) {
    // Leaves opened_ false, so EnterChild looks for direct children of the attached element
    // instead of using FindTop.
    Close();
    path_[0] = element;
}

void XmlSerializer::Close() {
    // One entry always remains, because Current takes the last one without a check.
    path_.resize(1);
    path_[0] = {};
    opened_ = false;
}

bool XmlSerializer::SaveFile(const std::string &machinePath) { return path_[0] && path_[0]->SaveFile(machinePath); }

// The view points into text_, so the next call makes it invalid.
std::string_view XmlSerializer::GetData() { return text_ = path_[0]->GetXmlText(); }

// --- Elements

bool XmlSerializer::HasChild(std::string_view name) const { return IsElementName(name) && Current().FindChild(name); }

void XmlSerializer::EnterChild(std::string_view name) {
    utils::XmlDoc child;
    if (IsElementName(name)) {
        child = opened_ && path_.size() == 1 ? xml::FindTop(Current(), name) : Current().FindChild(name);
        // A missing child is added, even when the caller only wants to read. Use HasChild first if
        // the document must not change.
        if (!child) child = Current().AddChild(name);
    }
    // A name that is not allowed pushes an empty element, which keeps the later LeaveChild in
    // balance.
    path_.push_back(std::move(child));
}

bool XmlSerializer::EnterChildAt(int32_t index) {
    utils::XmlDoc child = index >= 0 ? Current().GetChild({}, index) : utils::XmlDoc();
    const bool found = bool(child);
    // Without such a child the current element is pushed again, so LeaveChild returns to the same
    // place in both cases.
    if (!found) child = Current();
    path_.push_back(std::move(child));
    return found;
}

void XmlSerializer::LeaveChild() {
    // The root is never removed, so surplus calls do nothing.
    if (path_.size() > 1) path_.pop_back();
}

int32_t XmlSerializer::GetChildCount() const { return Current()->GetChildCount(); }

std::string XmlSerializer::GetChildName(int32_t index) const {
    char name[kMaxElementNameLength + 1] = "";
    if (index >= 0) Current()->GetChildName({}, index, name, {});
    return name;
}

// --- Attributes

bool XmlSerializer::HasAttribute(std::string_view name) const { return Current()->HasAttribute({}, name); }

void XmlSerializer::WriteText(std::string_view name, std::string_view text) {
    Current()->SetAttributeString({}, name, text);
}

// The returned string is a copy, made before the temporary buffer is gone.
std::string XmlSerializer::ReadText(std::string_view name) const { return AttributeText(Current(), name).text; }

void XmlSerializer::WriteScalar(ParamValueType type, std::string_view name, uint32_t value) {
    WriteText(name, ScalarToString(type, value));
}

void XmlSerializer::ReadScalar(ParamValueType type, std::string_view name, uint32_t &value) const {
    const AttributeText attribute(Current(), name);
    // A missing or empty attribute is not rejected. An Int then keeps the caller's value, but a
    // Float becomes 0.
    if (!ScalarFromString(type, attribute.text, value) && *attribute.text) Reject(name);
}

void XmlSerializer::WriteValue(ParamValueType type, std::string_view name, std::span<const float> values) {
    WriteText(name, FloatsToString(type, values));
}

void XmlSerializer::ReadValue(ParamValueType type, std::string_view name, std::span<float> values) const {
    const AttributeText attribute(Current(), name);
    if (!FloatsFromString(type, attribute.text, values) && *attribute.text) Reject(name);
}

// --- Compressed

bool XmlZLibSerializer::Open(std::string_view bytes) {
    constexpr uint64_t maxRatio = 1032; // no zlib stream packs better
    // The buffer gets the smallest of three sizes. With 100 packed bytes, a stated size of 5000
    // gives 5000 bytes, but a stated size of 4000000000 gives only 100 * 1032 = 103200.
    constexpr uint64_t maxTextSize = 64 << 20;

    Close();
    common::ByteReader reader(bytes.data(), bytes.size());
    reader.Skip(4); // the signature is not checked
    const uint64_t textSize = reader.Read<uint32_t>();
    const std::span<const uint8_t> packed = reader.ReadBytes(reader.Read<uint32_t>());

    // The header may contain a size that is too large.
    std::string text(std::min({textSize, packed.size() * maxRatio, maxTextSize}), '\0');
    // In: the room in the buffer. Out: the real length of the text. uncompress fails if the text
    // does not fit.
    uLongf size = text.size();
    if (!reader.Ok() ||
        uncompress(reinterpret_cast<Bytef *>(text.data()), &size, packed.data(), packed.size()) != Z_OK) {
        common::LogError("Compressed XML is damaged or too large");
        return false;
    }
    // Cuts off the unused end, since the stated size may be larger than the text.
    return XmlSerializer::Open(std::string_view(text).substr(0, size));
}

void XmlZLibSerializer::Close() {
    XmlSerializer::Close();
    packed_.reset();
}

std::string_view XmlZLibSerializer::GetData() {
    if (!packed_) {
        const std::string_view text = XmlSerializer::GetData();
        // The largest size that compress can need, so it cannot run out of room. The string is cut
        // to the real size afterwards.
        uLongf size = compressBound(text.size());
        std::string packed(size, '\0');
        if (text.empty() || compress(reinterpret_cast<Bytef *>(packed.data()), &size,
                                     reinterpret_cast<const Bytef *>(text.data()), text.size()) != Z_OK)
            return {};
        packed.resize(size);
        packed_ = std::move(packed);
        textSize_ = uint32_t(text.size());
    }
    // The view stays valid until Close, which also runs at the start of BeginWrite, Open and
    // Attach.
    return *packed_;
}

bool XmlZLibSerializer::SaveFile(const std::string &machinePath) {
    // Must come first, because GetData sets textSize_ for the header. If it returns nothing, no
    // file is written.
    const std::string_view packed = GetData();
    common::ByteWriter file;
    file.WriteText("ZXML");
    file.Write<uint32_t>(textSize_);
    file.Write<uint32_t>(uint32_t(packed.size()));
    file.WriteText(packed);
    return !packed.empty() &&
           common::WriteWholeFile(framework::Path(machinePath).ToString(), file.Bytes().data(), file.Size());
}

std::unique_ptr<ISerializer> CreateSerializer(SerializerKind kind) {
    if (kind == SerializerKind::Xml) return std::make_unique<XmlSerializer>();
    if (kind == SerializerKind::XmlZLib) return std::make_unique<XmlZLibSerializer>();
    return nullptr;
}

} // namespace kivo::render
