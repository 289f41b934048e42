#include "engine/utils/xml/XmlDoc.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/Quaternion.h"
#include "engine/math3d/TextForms.h"
#include "engine/utils/xml/BinaryXmlDoc.h"
#include "engine/utils/xml/TinyXmlDoc.h"

#include <array>
#include <bit>

namespace kivo::utils {

namespace {

// Reads a Value that consists of floats: from an array of exactly that size in a binary document, from text in a text
// document.
template <class Value, class Parse>
void GetFloats(const IXmlDoc &doc, std::string_view path, std::string_view name, Value &out, const Value &fallback,
               Parse parse) {
    out = fallback;
    if (std::array<float, sizeof(Value) / sizeof(float)> floats; doc.binary) {
        const size_t stored = doc.GetAttributeArray(path, name, floats);
        if (stored == floats.size())
            out = std::bit_cast<Value>(floats);
        else if (stored || doc.HasAttribute(path, name))
            doc.Reject(path, name);
    } else if (const char *text = doc.GetAttributeStr(path, name)) {
        if (!parse(out, text).isWhole && *text) doc.Reject(path, name, floats.size());
    }
}

} // namespace

XmlDoc::XmlDoc(const XmlDoc &other) : XmlDoc(other.FindChild({})) {}

IXmlDoc *XmlDoc::Nothing() {
    class NoDocument final : public IXmlDoc {
    public:
        NoDocument() : IXmlDoc(false) {}
        void Release() override {}
    };
    // Never destroyed, because the destructors of other static objects still read documents.
    static NoDocument &nothing = *new NoDocument;
    return &nothing;
}

bool XmlDoc::LoadFile(const std::string &path) {
    std::string content;
    return common::ReadWholeFile(framework::Path(path).ToString(), content) && LoadFromMemory(content, path);
}

bool XmlDoc::LoadFromMemory(std::string_view bytes, std::string_view path) {
    if (bxml::BXmlDecoder::HasMagic(bytes)) {
        *this = XmlDoc(BinaryXmlDoc::Make());
    } else {
        *this = XmlDoc(TinyXmlDoc::Make());
    }
    return handle_->LoadFromMemory(bytes, path);
}

bool XmlDoc::CreateRoot(std::string_view name) {
    *this = XmlDoc(TinyXmlDoc::Make());
    return handle_->CreateRoot(name);
}

void XmlDoc::GetVector2(std::string_view path, std::string_view name, math3d::Vector2 &out,
                        const math3d::Vector2 &fallback) const {
    GetFloats(**this, path, name, out, fallback, math3d::Vector2FromString);
}

void XmlDoc::GetVector3(std::string_view path, std::string_view name, math3d::Vector3 &out,
                        const math3d::Vector3 &fallback) const {
    GetFloats(**this, path, name, out, fallback, math3d::Vector3FromString);
}

void XmlDoc::GetQuaternion(std::string_view path, std::string_view name, math3d::Quaternion &out,
                           const math3d::Quaternion &fallback) const {
    GetFloats(**this, path, name, out, fallback, math3d::QuaternionFromString);
}

void XmlDoc::GetMatrix3(std::string_view path, std::string_view name, math3d::Matrix3 &out,
                        const math3d::Matrix3 &fallback) const {
    GetFloats(**this, path, name, out, fallback, math3d::Matrix3FromString);
}

void XmlDoc::GetColor32(std::string_view path, std::string_view name, math3d::Color32 &out,
                        math3d::Color32 fallback) const {
    char text[1024];
    (*this)->GetAttributeString(path, name, text, {});
    out = fallback;
    if (!*text) return;
    if (!math3d::Color32FromString(out, text).isWhole) (*this)->Reject(path, name);
}

} // namespace kivo::utils
