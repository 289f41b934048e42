#pragma once

#include "engine/render/effect/IParamValue.h"

#include <bit>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Scripts use these values.
enum class SerializerKind : int32_t { Xml = 1, XmlZLib = 2 };

// A cursor in an XML document. It is at one element, and reads and writes the attributes of this element as typed
// values. Not thread-safe. Without a document, everything is missing, and nothing is written.
class ISerializer {
public:
    virtual ~ISerializer() = default;

    // These functions move the cursor to the root of a new document. The Open functions support text and binary XML.
    virtual void BeginWrite(std::string_view rootName) = 0;
    virtual bool Open(std::string_view bytes) = 0;
    virtual bool OpenFile(const std::string &machinePath) = 0;
    // Uses an element of another document as the root.
    virtual void Attach(const utils::XmlDoc &element) = 0;
    virtual void Close() = 0;

    virtual bool SaveFile(const std::string &machinePath) = 0;
    // The document in its output format. Valid until the next call.
    virtual std::string_view GetData() = 0;
    size_t GetDataSize() { return GetData().size(); }

    // --- Elements. Each Enter function needs a LeaveChild, even if there is no such child

    virtual bool HasChild(std::string_view name) const = 0;
    // Moves to the first child with this name, and creates it if there is none. If the root of an opened document has
    // this name itself, it takes the place of a missing child: files may have <Material> as their root or inside it.
    virtual void EnterChild(std::string_view name) = 0;
    // If there is no such child, returns false, and the cursor stays.
    virtual bool EnterChildAt(int32_t index) = 0;
    virtual void LeaveChild() = 0;
    virtual int32_t GetChildCount() const = 0;
    virtual std::string GetChildName(int32_t index) const = 0;

    // --- Attributes. A missing one is read as empty text: a Float becomes 0, and other types do not change

    virtual bool HasAttribute(std::string_view name) const = 0;
    virtual void WriteText(std::string_view name, std::string_view text) = 0;
    virtual std::string ReadText(std::string_view name) const = 0; // at most 511 characters
    // For Bool, Int, UInt, Color, and Float, as 32 bits.
    virtual void WriteScalar(ParamValueType type, std::string_view name, uint32_t value) = 0;
    virtual void ReadScalar(ParamValueType type, std::string_view name, uint32_t &value) const = 0;
    // For Vector2, Vector3, Vector4, and Matrix. If there are too few floats, nothing is read, and an empty text is
    // written.
    virtual void WriteValue(ParamValueType type, std::string_view name, std::span<const float> values) = 0;
    virtual void ReadValue(ParamValueType type, std::string_view name, std::span<float> values) const = 0;

    // Reject is for attributes with a wrong value. Skip is for elements that the reader knows, but does not need. See
    // IXmlDoc.
    virtual void Reject(std::string_view name) const = 0;
    virtual void Skip() const = 0;

    void WriteBool(std::string_view name, bool value) { WriteScalar(ParamValueType::Bool, name, value); }
    void WriteInt(std::string_view name, int32_t value) { WriteScalar(ParamValueType::Int, name, uint32_t(value)); }
    void WriteFloat(std::string_view name, float value) {
        WriteScalar(ParamValueType::Float, name, std::bit_cast<uint32_t>(value));
    }
    uint32_t ReadWord(ParamValueType type, std::string_view name, uint32_t fallback) const {
        ReadScalar(type, name, fallback);
        return fallback;
    }
    bool ReadBool(std::string_view name, bool fallback) const { return ReadWord(ParamValueType::Bool, name, fallback); }
    int32_t ReadInt(std::string_view name, int32_t fallback) const {
        return int32_t(ReadWord(ParamValueType::Int, name, uint32_t(fallback)));
    }
    float ReadFloat(std::string_view name) const {
        return std::bit_cast<float>(ReadWord(ParamValueType::Float, name, 0));
    }
};

// Enters a child, and leaves it at the end of the scope.
class [[nodiscard]] ScopedChild {
public:
    ScopedChild(ISerializer &serializer, std::string_view name) : serializer_(serializer) {
        serializer.EnterChild(name);
    }
    ScopedChild(ISerializer &serializer, int32_t index) : serializer_(serializer) { serializer.EnterChildAt(index); }
    ~ScopedChild() { serializer_.LeaveChild(); }
    ScopedChild(const ScopedChild &) = delete;
    ScopedChild &operator=(const ScopedChild &) = delete;

private:
    ISerializer &serializer_;
};

} // namespace kivo::render
