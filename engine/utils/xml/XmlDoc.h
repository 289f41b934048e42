#pragma once

#include "engine/math3d/Forward.h"
#include "engine/utils/xml/IXmlDoc.h"

#include <utility>

namespace kivo::utils {

// An XML document, or one element of it, as a value: copies are handles on the same element. Data that begins
// with the bytes C1 59 41 0D is the binary encoding, all other data is text.
//
//     XmlDoc doc;
//     if (!doc.LoadFile("kivo.xml")) return false;
//     int width;
//     doc->GetAttributeInt("client", "Width", width, 800);
//
// An XmlDoc that holds nothing can be used all the same: its getters give their defaults.
class XmlDoc {
public:
    XmlDoc() = default;
    // Takes the handle over.
    explicit XmlDoc(IXmlDoc *handle) : handle_(handle) {}
    XmlDoc(const XmlDoc &other);
    XmlDoc(XmlDoc &&other) noexcept : handle_(other.handle_) { other.handle_ = nullptr; }
    XmlDoc &operator=(XmlDoc other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~XmlDoc() {
        if (handle_) handle_->Release();
    }

    explicit operator bool() const { return handle_ != nullptr; }
    IXmlDoc *operator->() const { return handle_ ? handle_ : Nothing(); }
    IXmlDoc &operator*() const { return *operator->(); }

    bool LoadFile(const std::string &path);
    // The path is for the log, which hears of what can't be read.
    bool LoadFromMemory(std::string_view bytes, std::string_view path = {});
    // A text document with this root element; an empty name leaves it without one.
    bool CreateRoot(std::string_view name);

    XmlDoc GetChild(std::string_view path, int index) const { return (*this)->GetChild(path, index); }
    XmlDoc FindChild(std::string_view path) const { return (*this)->FindChild(path); }
    XmlDoc AddChild(std::string_view name) const { return (*this)->AddChild(name); }

    // Attributes that hold math values: float arrays in a binary document, text in a text document. An array of
    // another length, or text with too few fields, gives the default.
    void GetVector2(std::string_view path, std::string_view name, math3d::Vector2 &out,
                    const math3d::Vector2 &fallback) const;
    void GetVector3(std::string_view path, std::string_view name, math3d::Vector3 &out,
                    const math3d::Vector3 &fallback) const;
    void GetQuaternion(std::string_view path, std::string_view name, math3d::Quaternion &out,
                       const math3d::Quaternion &fallback) const;
    // Text may hold only the first elements, row by row; the others come from the default.
    void GetMatrix3(std::string_view path, std::string_view name, math3d::Matrix3 &out,
                    const math3d::Matrix3 &fallback) const;
    // Text "a,r,g,b" in both kinds.
    void GetColor32(std::string_view path, std::string_view name, math3d::Color32 &out, math3d::Color32 fallback) const;

private:
    // A handle without an element, whose operations answer false, nothing and defaults.
    static IXmlDoc *Nothing();

    IXmlDoc *handle_ = nullptr;
};

} // namespace kivo::utils
