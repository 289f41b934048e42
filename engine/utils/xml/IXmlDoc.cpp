/*
 * Implements the part of the interface that text and binary documents share. The public getters,
 * setters and name functions describe their target with an XmlLocation and pass it to a few
 * virtual functions: FindValue, WriteText, FindName, Rename and Mark. The base versions of the
 * virtual functions do nothing and return false or an empty result, so a document overrides only
 * what it supports. Getters also mark values that they could not convert, for the diagnostics.
 */
#include "engine/utils/xml/IXmlDoc.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/utils/xml/DiagnosticList.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>

namespace kivo::utils {

namespace {

constexpr int kElement = XmlLocation::kElement;

// Copies text to a buffer, cuts it to fit, and ends it with a zero byte.
class BufferText {
public:
    explicit BufferText(std::span<char> out) : out_(out) {
        // Makes the buffer a valid empty string even if no piece follows.
        if (!out.empty()) out[0] = 0;
    }
    // Appends one piece. With a buffer of 4 characters, "12" leaves room for 2, and then ",5" is
    // cut to "," so that the zero byte fits. One character remains in the end, so later pieces
    // copy nothing.
    void operator()(std::string_view piece) {
        if (out_.empty()) return;
        const size_t length = std::min(piece.size(), out_.size() - 1);
        std::copy_n(piece.data(), length, out_.data());
        out_ = out_.subspan(length);
        out_[0] = 0;
    }

private:
    std::span<char> out_; // what is left
};

} // namespace

common::ValueRead XmlValue::Read(bool &out) const {
    if (typed_) return typed_.Read(out);
    // Text must be "true" or "false" in any letter case; "1" is not a bool. On failure `out` is
    // false, until Get replaces it with the fallback.
    out = sys::EqualsNoCase(text_, "true");
    const bool isBool = out || sys::EqualsNoCase(text_, "false");
    return {isBool, isBool};
}

bool IXmlDoc::LoadFile(const std::string &path) {
    std::string content;
    // If reading fails, LoadFromMemory is not called and the old document stays. `content` ends
    // with this function, so an implementation must not keep views of it.
    return common::ReadWholeFile(framework::Path(path).ToString(), content) && LoadFromMemory(content, path);
}

// Default implementations, for documents that do not support an operation and for handles without a document.
bool IXmlDoc::LoadFromMemory(std::string_view, std::string_view) { return false; }
bool IXmlDoc::Parse(std::string_view) { return false; }
bool IXmlDoc::CreateRoot(std::string_view) { return false; }
bool IXmlDoc::SaveFile(const std::string &) const { return false; }
std::string IXmlDoc::GetXmlText() const { return {}; }
XmlDoc IXmlDoc::GetChild(std::string_view, int) const { return {}; }
XmlDoc IXmlDoc::FindChild(std::string_view) const { return {}; }
int IXmlDoc::GetChildCount(std::string_view) const { return 0; }
XmlDoc IXmlDoc::AddChild(std::string_view) { return {}; }
bool IXmlDoc::RemoveChild(std::string_view) { return false; }
void IXmlDoc::Clear() {}
bool IXmlDoc::CopyChildrenFrom(const IXmlDoc *) { return false; }
bool IXmlDoc::AttributesDiffer(const IXmlDoc *) const { return false; }
// With this empty value, getters use their fallback and HasAttribute returns false.
XmlValue IXmlDoc::FindValue(const XmlLocation &) const { return {}; }
void IXmlDoc::Mark(const XmlLocation &, uint32_t) const {}
void IXmlDoc::CollectDiagnostics(DiagnosticList &) const {}
bool IXmlDoc::WriteText(const XmlLocation &, std::string_view) { return false; }
std::string_view IXmlDoc::FindName(const XmlLocation &) const { return {}; }
bool IXmlDoc::Rename(const XmlLocation &, std::string_view) { return false; }

void IXmlDoc::GetName(std::span<char> out, std::string_view fallback) const {
    GetChildName({}, kElement, out, fallback);
}

void IXmlDoc::GetChildName(std::string_view path, int index, std::span<char> out, std::string_view fallback) const {
    const std::string_view name = FindName({path, index});
    BufferText buffer(out);
    // A null data pointer means that the element is missing.
    buffer(name.data() ? name : fallback);
}

// Without an attribute name, the element's own name is marked as unknown. Otherwise the count is
// stored above the flag bits: 2 numbers give 4 | 64 = 68, from which DescribeWrongValue gets the 2
// back.
void IXmlDoc::Reject(std::string_view path, std::string_view name, size_t numbers) const {
    name.empty() ? Mark({path}, kUnknownName)
                 : Mark({path, kElement, &name}, kWrongValue | uint32_t(numbers) * kNumber);
}
void IXmlDoc::Skip(std::string_view path) const { Mark({path}, kSkipped); }

bool IXmlDoc::HasAttribute(std::string_view path, std::string_view name) const {
    return bool(FindValue({path, kElement, &name}));
}

bool IXmlDoc::HasChildAttribute(std::string_view path, int index, std::string_view name) const {
    return bool(FindValue({path, index, &name}));
}

const char *IXmlDoc::GetAttributeStr(std::string_view path, std::string_view name) const {
    if (binary) common::LogError("binary xml do not support getattributestr");
    return FindValue({path, kElement, &name}).GetText();
}

// Reads a number or bool. The location is looked up again for the mark, because the value itself
// does not lead back to its element.
template <class T>
void IXmlDoc::Get(const XmlLocation &location, T &out, T fallback) const {
    const XmlValue value = FindValue(location);
    const common::ValueRead read = value.Read(out);
    // A read can succeed without being whole. Then `out` keeps the converted value, but the value
    // is still marked as wrong. Missing and empty values are not marked.
    if (!read.isWhole && value && !value.IsEmpty()) Mark(location, kWrongValue);
    if (!read) out = fallback;
}

void IXmlDoc::Get(const XmlLocation &location, std::span<char> out, std::string_view fallback) const {
    BufferText buffer(out);
    // A typed value without text returns false before it passes any piece, so the fallback starts
    // at the beginning of the buffer.
    if (!FindValue(location).ReadText(buffer)) buffer(fallback);
}

void IXmlDoc::Get(const XmlLocation &location, std::string &out, std::string_view fallback) const {
    // Collecting the pieces separately keeps `out` unchanged until the fallback has been copied.
    std::string text; // `fallback` may refer to the text in `out`
    if (!FindValue(location).ReadText([&](std::string_view piece) { text += piece; })) text = fallback;
    out = std::move(text);
}

size_t IXmlDoc::GetArray(const XmlLocation &location, std::span<float> out) const {
    return FindValue(location).ReadArray(out);
}

template <class T>
bool IXmlDoc::Set(const XmlLocation &location, T value) {
    // Writes into the decoder's copy of the file, so all handles to the document see the change.
    // The type must match the stored one, and a missing value is not created.
    if (binary) return FindValue(location).GetTyped().Write(value);
    if constexpr (std::is_same_v<T, bool>) {
        // These are the words that XmlValue::Read accepts for a bool.
        return WriteText(location, value ? "true" : "false");
    } else {
        return WriteText(location, common::NumberText(value).View());
    }
}

// The inline getters and setters in the header call these templates from other source files, but
// the definitions are only here. A new type in the header's macros that uses the templates needs
// its own line, or linking fails.
template void IXmlDoc::Get(const XmlLocation &, bool &, bool) const;
template void IXmlDoc::Get(const XmlLocation &, int32_t &, int32_t) const;
template void IXmlDoc::Get(const XmlLocation &, uint32_t &, uint32_t) const;
template void IXmlDoc::Get(const XmlLocation &, float &, float) const;
template bool IXmlDoc::Set(const XmlLocation &, bool);
template bool IXmlDoc::Set(const XmlLocation &, int32_t);
template bool IXmlDoc::Set(const XmlLocation &, uint32_t);
template bool IXmlDoc::Set(const XmlLocation &, float);

} // namespace kivo::utils
