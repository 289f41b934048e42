#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace kivo::utils {

class DiagnosticList;
class XmlDoc;
class XmlValue;

// The location of a value in a document.
struct XmlLocation {
    static constexpr int kElement = INT32_MIN;

    std::string_view path;                  // see IXmlDoc
    int child = kElement;                   // index of a child of this element, instead of the element itself
    const std::string_view *name = nullptr; // an attribute; null for the element's own text
};

// A handle to one element of an XML document, which is either text or the engine's binary encoding. The document exists
// as long as a handle to it does. Only one thread at a time may use the handles of a document. To use documents,
// include XmlDoc.h: XmlDoc owns a handle.
//
// A path leads from the handle's element to another one. It consists of element names joined by '/', and each name
// selects the first child with that name. "" is the handle's element itself. The index of a child counts elements of
// any name, from 0.
//
// Binary documents can be read and saved, and their numbers and bools can be changed. Operations that a document does
// not support, and all operations on a handle without an element, return false or an empty result.
class IXmlDoc {
public:
    const bool binary;

    IXmlDoc(const IXmlDoc &) = delete;
    IXmlDoc &operator=(const IXmlDoc &) = delete;
    // Deletes the handle.
    virtual void Release() = 0;

    // These functions replace the handle's document and move the handle to the new root element. If the data is
    // invalid, they log an error (with the path, if given), and the handle has no document. If the file cannot be
    // opened, nothing changes.
    bool LoadFile(const std::string &path);
    virtual bool LoadFromMemory(std::string_view bytes, std::string_view path = {});
    virtual bool Parse(std::string_view text);
    // An empty name starts a document without a root element.
    virtual bool CreateRoot(std::string_view name);

    // These write the whole document. If saving fails, the old file is not changed.
    virtual bool SaveFile(const std::string &path) const;
    virtual std::string GetXmlText() const;

    virtual XmlDoc GetChild(std::string_view path, int index) const;
    virtual XmlDoc FindChild(std::string_view path) const;
    virtual int GetChildCount(std::string_view path = {}) const;
    virtual XmlDoc AddChild(std::string_view name);
    virtual bool RemoveChild(std::string_view path);
    // Removes everything inside the element. On a binary document, the handle releases the document instead.
    virtual void Clear();
    // Copies everything inside the other element to this one, which must be empty.
    virtual bool CopyChildrenFrom(const IXmlDoc *other);
    // Compares names, values and order.
    virtual bool AttributesDiffer(const IXmlDoc *other) const;

    void GetName(std::span<char> out, std::string_view fallback) const;
    void GetChildName(std::string_view path, int index, std::span<char> out, std::string_view fallback) const;
    bool SetName(std::string_view name) { return Rename({}, name); }
    bool SetChildName(std::string_view path, int index, std::string_view name) { return Rename({path, index}, name); }

    bool HasAttribute(std::string_view path, std::string_view name) const;
    bool HasChildAttribute(std::string_view path, int index, std::string_view name) const;
    // Returns a pointer to the attribute's text, which is valid until the attribute changes. Null if the attribute is
    // missing, or if the document is binary.
    const char *GetAttributeStr(std::string_view path, std::string_view name) const;

    // Getters and setters for T = Bool, Int, UInt, Float and String:
    //
    //   GetValueT(path, out, default)                       SetValueT(path, value)
    //   GetAttributeT(path, name, out, default)             SetAttributeT(path, name, value)
    //   GetChildValueT(path, index, out, default)           SetChildValueT(path, index, value)
    //   GetChildAttributeT(path, index, name, out, default) SetChildAttributeT(path, index, name, value)
    //
    // Getters set `out` to the default if the element or attribute is missing, or if its text cannot be converted to T.
    // They do not allocate memory, except for a std::string. Text for a buffer is cut to fit and ends with a zero byte.
    //
    // Setters return false if the document does not accept the value. In a text document they create missing
    // attributes, but do not add text to an element that has none.
#define KIVO_XML_GETTERS(T, Out, Default)                                                                              \
    void GetValue##T(std::string_view path, Out out, Default fallback) const { Get({path}, out, fallback); }           \
    void GetAttribute##T(std::string_view path, std::string_view name, Out out, Default fallback) const {              \
        Get({path, XmlLocation::kElement, &name}, out, fallback);                                                      \
    }                                                                                                                  \
    void GetChildValue##T(std::string_view path, int index, Out out, Default fallback) const {                         \
        Get({path, index}, out, fallback);                                                                             \
    }                                                                                                                  \
    void GetChildAttribute##T(std::string_view path, int index, std::string_view name, Out out, Default fallback)      \
        const {                                                                                                        \
        Get({path, index, &name}, out, fallback);                                                                      \
    }
#define KIVO_XML_SETTERS(T, Value)                                                                                     \
    bool SetValue##T(std::string_view path, Value value) { return Set({path}, value); }                                \
    bool SetAttribute##T(std::string_view path, std::string_view name, Value value) {                                  \
        return Set({path, XmlLocation::kElement, &name}, value);                                                       \
    }                                                                                                                  \
    bool SetChildValue##T(std::string_view path, int index, Value value) { return Set({path, index}, value); }         \
    bool SetChildAttribute##T(std::string_view path, int index, std::string_view name, Value value) {                  \
        return Set({path, index, &name}, value);                                                                       \
    }
    KIVO_XML_GETTERS(Bool, bool &, bool)
    KIVO_XML_GETTERS(Int, int32_t &, int32_t)
    KIVO_XML_GETTERS(UInt, uint32_t &, uint32_t)
    KIVO_XML_GETTERS(Float, float &, float)
    KIVO_XML_GETTERS(String, std::span<char>, std::string_view)
    KIVO_XML_GETTERS(String, std::string &, std::string_view)
    KIVO_XML_SETTERS(Bool, bool)
    KIVO_XML_SETTERS(Int, int32_t)
    KIVO_XML_SETTERS(UInt, uint32_t)
    KIVO_XML_SETTERS(Float, float)
    KIVO_XML_SETTERS(String, std::string_view)
#undef KIVO_XML_GETTERS
#undef KIVO_XML_SETTERS

    // For the float arrays of binary documents. These copy as many floats as fit, and return the size of the array.
    // They return 0 if there is no array. Text documents never have one, because they store the same data as text.
    size_t GetValueArray(std::string_view path, std::span<float> out) const { return GetArray({path}, out); }
    size_t GetAttributeArray(std::string_view path, std::string_view name, std::span<float> out) const {
        return GetArray({path, XmlLocation::kElement, &name}, out);
    }
    size_t GetChildValueArray(std::string_view path, int index, std::span<float> out) const {
        return GetArray({path, index}, out);
    }
    size_t GetChildAttributeArray(std::string_view path, int index, std::string_view name, std::span<float> out) const {
        return GetArray({path, index, &name}, out);
    }

    // These functions help Diagnostics.h to report mistakes in files. Call Reject if you parse an attribute's text
    // yourself and it is invalid. `numbers` is how many numbers it needs, if it is a list. With an empty name, Reject
    // reports the name of the element itself. Call Skip for an element that is valid but not needed this time: nothing
    // inside it is reported.
    void Reject(std::string_view path, std::string_view name, size_t numbers = 0) const;
    void Skip(std::string_view path) const;
    virtual void CollectDiagnostics(DiagnosticList &out) const;

protected:
    explicit IXmlDoc(bool isBinary) : binary(isBinary) {}
    virtual ~IXmlDoc() = default;

    // The getters and setters above use these functions.
    virtual XmlValue FindValue(const XmlLocation &location) const;
    virtual void Mark(const XmlLocation &location, uint32_t marks) const; // XmlMark
    virtual bool WriteText(const XmlLocation &location, std::string_view text);
    virtual std::string_view FindName(const XmlLocation &element) const; // empty if the element does not exist
    virtual bool Rename(const XmlLocation &element, std::string_view name);

private:
    template <class T>
    void Get(const XmlLocation &location, T &out, T fallback) const;
    void Get(const XmlLocation &location, std::span<char> out, std::string_view fallback) const;
    void Get(const XmlLocation &location, std::string &out, std::string_view fallback) const;
    size_t GetArray(const XmlLocation &location, std::span<float> out) const;
    template <class T>
    bool Set(const XmlLocation &location, T value);
    bool Set(const XmlLocation &location, std::string_view text) { return WriteText(location, text); }
};

} // namespace kivo::utils
