#pragma once

#include "engine/render/effect/IParamValue.h"

#include <bit>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Scripts know the numbers.
enum class SerializerKind : int32_t { Xml = 1, XmlZLib = 2 };

// A cursor over an XML document: it stands on one element, whose attributes it reads and writes as typed values. One
// thread at a time uses it. Without a document everything is missing and nothing is written.
class ISerializer {
public:
    virtual ~ISerializer() = default;

    // Each of these leaves the cursor on the root of a new document. Text and binary XML can be opened.
    virtual void BeginWrite(std::string_view rootName) = 0;
    virtual bool Open(std::string_view bytes) = 0;
    virtual bool OpenFile(const std::string &machinePath) = 0;
    // Works inside an element of somebody else's document.
    virtual void Attach(const utils::XmlDoc &element) = 0;
    virtual void Close() = 0;

    virtual bool SaveFile(const std::string &machinePath) = 0;
    // The document in its output form; good until the next call.
    virtual std::string_view GetData() = 0;
    size_t GetDataSize() { return GetData().size(); }

    // --- Elements. Every Enter needs its LeaveChild, whatever it has found.

    virtual bool HasChild(std::string_view name) const = 0;
    // The first child of that name, which is made when there is none. The root of an opened document stands in for a
    // missing child of its own name: files may have <Material> as their root or inside it.
    virtual void EnterChild(std::string_view name) = 0;
    // False, and the cursor stays, when there is no such child.
    virtual bool EnterChildAt(int32_t index) = 0;
    virtual void LeaveChild() = 0;
    virtual int32_t GetChildCount() const = 0;
    virtual std::string GetChildName(int32_t index) const = 0;

    // --- Attributes. A missing one reads as the empty text: 0 as a Float, and no change to any other type.

    virtual bool HasAttribute(std::string_view name) const = 0;
    virtual void WriteText(std::string_view name, std::string_view text) = 0;
    virtual std::string ReadText(std::string_view name) const = 0; // at most 511 characters
    // Bool, Int, UInt, Color and Float, as their 32 bits.
    virtual void WriteScalar(ParamValueType type, std::string_view name, uint32_t value) = 0;
    virtual void ReadScalar(ParamValueType type, std::string_view name, uint32_t &value) const = 0;
    // Vector2, Vector3, Vector4 and Matrix. Nothing is read into, and an empty text written of, too few floats.
    virtual void WriteValue(ParamValueType type, std::string_view name, std::span<const float> values) = 0;
    virtual void ReadValue(ParamValueType type, std::string_view name, std::span<float> values) const = 0;

    // For what a reader finds wrong, and for an element that it knows and does not look into: see IXmlDoc.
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

// Stays in a child until the end of the scope.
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
