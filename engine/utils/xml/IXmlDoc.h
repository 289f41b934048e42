#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace kivo::utils {

class SlipList;
class XmlDoc;
class XmlValue;

// Where a value stands in a document.
struct XmlPlace {
    static constexpr int kElement = INT32_MIN;

    std::string_view path;                  // as for every operation of IXmlDoc
    int child = kElement;                   // a child of that element, counted from 0, in place of the element
    const std::string_view *name = nullptr; // an attribute; null for the element's own text
};

// A handle on one element of an XML document, which is text or the engine's binary encoding. The handles on
// a document share it: it lives as long as any of them, and one thread at a time uses them. XmlDoc holds a
// handle; include XmlDoc.h to use documents.
//
// A path leads from the handle's element to another one: element names joined by '/', each the first child
// of its name; "" stays at the handle's element. A child's index counts child elements of any name from 0.
//
// A binary document can be read, have its numbers and bools changed in place, and be saved. What a kind of
// document can't do, and whatever is asked of a handle without an element, answers false or nothing.
class IXmlDoc {
public:
    const bool binary;

    IXmlDoc(const IXmlDoc &) = delete;
    IXmlDoc &operator=(const IXmlDoc &) = delete;
    // Ends the handle.
    virtual void Release() = 0;

    // Each of these replaces the handle's document and leaves the handle at the new root element. What can't be read is
    // logged, with the path if there is one, and leaves it without one; a file that can't be opened changes nothing.
    bool LoadFile(const std::string &path);
    virtual bool LoadFromMemory(std::string_view bytes, std::string_view path = {});
    virtual bool Parse(std::string_view text);
    // An empty name starts a document without a root element.
    virtual bool CreateRoot(std::string_view name);

    // Both take the whole document. A save that fails leaves the old file as it was.
    virtual bool SaveFile(const std::string &path) const;
    virtual std::string GetXmlText() const;

    virtual XmlDoc GetChild(std::string_view path, int index) const;
    virtual XmlDoc FindChild(std::string_view path) const;
    virtual int GetChildCount(std::string_view path = {}) const;
    virtual XmlDoc AddChild(std::string_view name);
    virtual bool RemoveChild(std::string_view path);
    // Removes all that the element holds; a binary handle lets go of its document instead.
    virtual void Clear();
    // Copies all that the other's element holds into this one, which must be empty.
    virtual bool CopyChildrenFrom(const IXmlDoc *other);
    // Compares names, values and order.
    virtual bool AttributesDiffer(const IXmlDoc *other) const;

    void GetName(std::span<char> out, std::string_view fallback) const;
    void GetChildName(std::string_view path, int index, std::span<char> out, std::string_view fallback) const;
    bool SetName(std::string_view name) { return Rename({}, name); }
    bool SetChildName(std::string_view path, int index, std::string_view name) { return Rename({path, index}, name); }

    bool HasAttribute(std::string_view path, std::string_view name) const;
    bool HasChildAttribute(std::string_view path, int index, std::string_view name) const;
    // The attribute's text inside a text document, good until the attribute changes; null when missing.
    const char *GetAttributeStr(std::string_view path, std::string_view name) const;

    // Getters and setters for T = Bool, Int, UInt, Float and String:
    //
    //   GetValueT(path, out, default)                       SetValueT(path, value)
    //   GetAttributeT(path, name, out, default)             SetAttributeT(path, name, value)
    //   GetChildValueT(path, index, out, default)           SetChildValueT(path, index, value)
    //   GetChildAttributeT(path, index, name, out, default) SetChildAttributeT(path, index, name, value)
    //
    // A getter stores the default when there is no such element or attribute, or its text is no such value.
    // It touches no heap, except into a std::string. Text for a buffer is cut to fit and ends with a zero byte.
    // A setter answers whether the document took the value. It makes a missing attribute of a text document,
    // but gives no text to an element that has none.
#define KIVO_XML_GETTERS(T, Out, Default)                                                                              \
    void GetValue##T(std::string_view path, Out out, Default fallback) const { Get({path}, out, fallback); }           \
    void GetAttribute##T(std::string_view path, std::string_view name, Out out, Default fallback) const {              \
        Get({path, XmlPlace::kElement, &name}, out, fallback);                                                         \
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
        return Set({path, XmlPlace::kElement, &name}, value);                                                          \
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

    // A binary document's float arrays. They copy what fits and answer how many floats the document has:
    // 0 when there is no array, as in a text document, which holds the same as text.
    size_t GetValueArray(std::string_view path, std::span<float> out) const { return GetArray({path}, out); }
    size_t GetAttributeArray(std::string_view path, std::string_view name, std::span<float> out) const {
        return GetArray({path, XmlPlace::kElement, &name}, out);
    }
    size_t GetChildValueArray(std::string_view path, int index, std::span<float> out) const {
        return GetArray({path, index}, out);
    }
    size_t GetChildAttributeArray(std::string_view path, int index, std::string_view name, std::span<float> out) const {
        return GetArray({path, index, &name}, out);
    }

    // Slips.h tells an author what readers have left over. A reader that takes an attribute's text apart rejects what
    // is no such value; the empty name rejects the element, whose own name means nothing. One that knows an element,
    // and has no use for it this time, skips it with all that it holds.
    void Reject(std::string_view path, std::string_view name) const;
    void Skip(std::string_view path) const;
    virtual void CollectSlips(SlipList &out) const;

protected:
    explicit IXmlDoc(bool isBinary) : binary(isBinary) {}
    virtual ~IXmlDoc() = default;

    // What the getters and setters come down to.
    virtual XmlValue FindValue(const XmlPlace &place) const;
    virtual void Mark(const XmlPlace &place, uint32_t marks) const; // XmlMark
    virtual bool WriteText(const XmlPlace &place, std::string_view text);
    virtual std::string_view FindName(const XmlPlace &element) const; // empty when there is no such element
    virtual bool Rename(const XmlPlace &element, std::string_view name);

private:
    template <class T>
    void Get(const XmlPlace &place, T &out, T fallback) const;
    void Get(const XmlPlace &place, std::span<char> out, std::string_view fallback) const;
    void Get(const XmlPlace &place, std::string &out, std::string_view fallback) const;
    size_t GetArray(const XmlPlace &place, std::span<float> out) const;
    template <class T>
    bool Set(const XmlPlace &place, T value);
    bool Set(const XmlPlace &place, std::string_view text) { return WriteText(place, text); }
};

} // namespace kivo::utils
