/*
 * Loads XML documents in text or binary form behind one handle and reads vectors and colors from
 * them. Loading looks at the bytes to choose the implementation and replaces the handle before
 * parsing. The vector getters then try a float array first and text second, so callers need not
 * know which form was loaded.
 */
#include "engine/utils/XmlDoc.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/TextForms.h"
#include "engine/math3d/Vector.h"
#include "engine/utils/BinaryXmlDoc.h"
#include "engine/utils/TinyXmlDoc.h"

namespace kivo::utils {

namespace {

// A binary document's array of just so many floats.
bool GetFloats(const IXmlDoc &doc, std::string_view path, std::string_view name, std::span<float> out) {
    // An array of any other length counts as missing.
    return doc.GetAttributeArray(path, name, out) == out.size();
}

// A text document's attribute, empty when missing.
std::string_view GetText(const IXmlDoc &doc, std::string_view path, std::string_view name) {
    // The null check matters because a string_view must not be made from a null pointer.
    const char *text = doc.binary ? nullptr : doc.GetAttributeStr(path, name);
    return text ? text : std::string_view();
}

} // namespace

// Goes through FindChild with an empty path instead of copying `handle_`, so that FindChild
// decides which handle the copy gets.
XmlDoc::XmlDoc(const XmlDoc &other) : XmlDoc(other.FindChild({})) {}

IXmlDoc *XmlDoc::Nothing() {
    class NoDocument final : public IXmlDoc {
    public:
        NoDocument() : IXmlDoc(false) {}
        // Does nothing because the one static object is shared by all and must never be deleted.
        void Release() override {}
    };
    static NoDocument nothing;
    return &nothing;
}

bool XmlDoc::LoadFile(const std::string &path) {
    std::string content;
    // If reading fails, the current document stays as it is.
    return common::ReadWholeFile(framework::Path(path).ToString(), content) && LoadFromMemory(content);
}

bool XmlDoc::LoadFromMemory(std::string_view bytes) {
    if (bxml::BXmlDecoder::HasMagic(bytes)) {
        *this = XmlDoc(BinaryXmlDoc::Make());
    } else {
        *this = XmlDoc(TinyXmlDoc::Make());
    }
    // Goes to the new handle. The previous document is already gone, even if parsing fails.
    return handle_->LoadFromMemory(bytes);
}

bool XmlDoc::CreateRoot(std::string_view name) {
    *this = XmlDoc(TinyXmlDoc::Make());
    return handle_->CreateRoot(name);
}

void XmlDoc::GetVector2(std::string_view path, std::string_view name, math3d::Vector2 &out,
                        const math3d::Vector2 &fallback) const {
    // Set first, so that the fallback remains wherever parsing stores nothing.
    out = fallback;
    if (float v[2]; GetFloats(**this, path, name, v)) {
        out = {v[0], v[1]};
    } else {
        math3d::Vector2FromString(out, GetText(**this, path, name));
    }
}

void XmlDoc::GetVector3(std::string_view path, std::string_view name, math3d::Vector3 &out,
                        const math3d::Vector3 &fallback) const {
    out = fallback;
    // Reads into a local array, so that an array of the wrong length cannot leave parts of itself
    // in `out`.
    if (float v[3]; GetFloats(**this, path, name, v)) {
        out = {v[0], v[1], v[2]};
    } else {
        math3d::Vector3FromString(out, GetText(**this, path, name));
    }
}

void XmlDoc::GetColor32(std::string_view path, std::string_view name, math3d::Color32 &out,
                        math3d::Color32 fallback) const {
    // Colors are fetched as text from both kinds of document, so there is no array branch here.
    char text[1024];
    (*this)->GetAttributeString(path, name, text, {});
    out = fallback;
    math3d::Color32FromString(out, text);
}

} // namespace kivo::utils
