#pragma once

#include "engine/math3d/Forward.h"
#include "engine/utils/xml/IXmlDoc.h"

#include <utility>

namespace kivo::utils {

// An XML document, or one element of it. Copies refer to the same element. Data that begins with the bytes C1 59 41 0D
// is the binary encoding, all other data is text.
//
//     XmlDoc doc;
//     if (!doc.LoadFile("kivo.xml")) return false;
//     int width;
//     doc->GetAttributeInt("client", "Width", width, 800);
//
// An empty XmlDoc can be used as well: its getters return their defaults.
class XmlDoc {
public:
    XmlDoc() = default;
    // Takes ownership of the handle.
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
    // `path` is only used for messages in the log.
    bool LoadFromMemory(std::string_view bytes, std::string_view path = {});
    // Creates a text document with this root element. With an empty name it has no root element.
    bool CreateRoot(std::string_view name);

    XmlDoc GetChild(std::string_view path, int index) const { return (*this)->GetChild(path, index); }
    XmlDoc FindChild(std::string_view path) const { return (*this)->FindChild(path); }
    XmlDoc AddChild(std::string_view name) const { return (*this)->AddChild(name); }

    // Getters for math types. They read float arrays in a binary document, and text in a text document. If an array has
    // another size or a text has too few numbers, they return the default.
    void GetVector2(std::string_view path, std::string_view name, math3d::Vector2 &out,
                    const math3d::Vector2 &fallback) const;
    void GetVector3(std::string_view path, std::string_view name, math3d::Vector3 &out,
                    const math3d::Vector3 &fallback) const;
    void GetQuaternion(std::string_view path, std::string_view name, math3d::Quaternion &out,
                       const math3d::Quaternion &fallback) const;
    // Text can leave out the last elements, which are then taken from the default. Elements are ordered row by row.
    void GetMatrix3(std::string_view path, std::string_view name, math3d::Matrix3 &out,
                    const math3d::Matrix3 &fallback) const;
    // Both kinds of documents store colors as text: "a,r,g,b".
    void GetColor32(std::string_view path, std::string_view name, math3d::Color32 &out, math3d::Color32 fallback) const;

private:
    // Returns a handle without an element. Its operations return false, empty results, and defaults.
    static IXmlDoc *Nothing();

    IXmlDoc *handle_ = nullptr;
};

} // namespace kivo::utils
