#pragma once

#include "engine/common/memory/ValueBlock.h"
#include "engine/render/effect/IShaderSemantics.h"
#include "engine/render/resource/ITexture.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace kivo::render {

// Scripts use these values.
enum class ParamValueType : int32_t {
    None,
    Bool,
    Int,
    UInt,
    Color, // 0xAARRGGBB
    Float,
    Vector3,
    Vector4,
    Matrix,
    Texture,
    String, // at most 15 characters
    FloatArray,
    Vector4Array,
    Vector2
};

constexpr bool HoldsFloats(ParamValueType type) {
    using enum ParamValueType;
    return type >= Float && type <= Vector2 && type != Texture && type != String;
}

// Returns the number of 32-bit elements of a value. For vectors and matrices, it depends only on the type. For an array
// of n float4, `requested` and the result are 4 n.
constexpr uint32_t GetElementCount(ParamValueType type, uint32_t requested) {
    using enum ParamValueType;
    return type == Vector2 ? 2 : type == Vector3 ? 3 : type == Vector4 ? 4 : type == Matrix ? 16 : requested;
}

// Size in bytes.
constexpr uint32_t GetStorageSize(ParamValueType type, uint32_t count) {
    using enum ParamValueType;
    if (type == Texture) return sizeof(ITexture *);
    if (type == String) return 16;
    return HoldsFloats(type) && type != Float ? 4 * GetElementCount(type, count) : 4;
}

// Identifies a parameter by name or semantic: "Tex0" or ShaderSemantic::DiffuseMap. Use it only for arguments, because
// it does not own the name.
struct ParamKey {
    ParamKey(std::string_view name) : name(name) {}
    ParamKey(const std::string &name) : name(name) {}
    ParamKey(const char *name) : name(name ? name : "") {}
    ParamKey(ShaderSemantic semantic) : semantic(semantic), bySemantic(true) {}

    std::string_view name;
    ShaderSemantic semantic = ShaderSemantic::None;
    bool bySemantic = false;
};

// Refers to a typed value in a parameter table or a RuntimeParamValue. Cheap to copy, and valid as long as that memory
// is. Functions that do not match the type return false and change nothing. This includes all functions of an empty
// value, which stands for a missing parameter.
class ParamValue {
public:
    ParamValue() = default;
    // `data` is the memory of the value, which is not owned. Every change increases `version`.
    ParamValue(ParamValueType type, uint32_t count, std::byte *data, uint64_t *version)
        : type_(type), count_(count), data_(data), version_(version) {}

    explicit operator bool() const { return data_ != nullptr; }
    ParamValueType GetType() const { return type_; }
    uint32_t GetCount() const { return count_; }
    std::span<const std::byte> GetBytes() const { return {data_, data_ ? GetStorageSize(type_, count_) : 0}; }

    bool SetBool(bool value) {
        const uint32_t word = value;
        return type_ == ParamValueType::Bool && Write(&word, 4);
    }
    bool GetBool(bool &out) const { return type_ == ParamValueType::Bool && (out = data_[0] != std::byte{}, true); }
    // For Int, UInt, and Color.
    bool SetInt(int32_t value) { return HoldsInteger() && Write(&value, 4); }
    bool GetInt(int32_t &out) const { return HoldsInteger() && Read(&out, 4); }
    // Setting the same value again does not count as a change.
    bool SetFloat(float value) {
        return type_ == ParamValueType::Float && (std::memcmp(data_, &value, 4) == 0 || Write(&value, 4));
    }
    bool GetFloat(float &out) const { return type_ == ParamValueType::Float && Read(&out, 4); }

    // For all values that consist of floats. The setter accepts up to GetCount() floats, and the getter needs exactly
    // this number.
    bool SetFloats(const float *values, uint32_t count) {
        return count <= count_ && HasFloats(count) && Write(values, 4 * count);
    }
    bool GetFloats(float *out, uint32_t count) const {
        return count == count_ && HasFloats(count) && Read(out, 4 * count);
    }
    bool SetVector3(const float *values) { return SetFloats(values, 3); }
    bool GetVector3(float *out) const { return GetFloats(out, 3); }
    bool SetVector4(const float *values) { return SetFloats(values, 4); }
    bool GetVector4(float *out) const { return GetFloats(out, 4); }
    bool SetMatrix(const float *values) { return type_ == ParamValueType::Matrix && Write(values, 64); }
    bool GetMatrix(float *out) const { return type_ == ParamValueType::Matrix && Read(out, 64); }
    // The first rows of a Vector4Array or a Matrix.
    bool SetVector4Array(const float *values, uint32_t rows) { return HasRows(rows) && Write(values, 16 * rows); }
    bool GetVector4Array(float *out, uint32_t rows) const { return HasRows(rows) && Read(out, 16 * rows); }

    // The value keeps a reference to the texture, which may be null.
    bool SetTexture(ITexture *texture) {
        if (type_ != ParamValueType::Texture) return false;
        const TexturePtr previous(GetTexture()); // releases the value's old reference
        if (texture) texture->AddRef();
        return Write(&texture, sizeof texture);
    }
    // Does not add a reference. Null if there is no texture, and for values of another type.
    ITexture *GetTexture() const {
        ITexture *texture = nullptr;
        if (type_ == ParamValueType::Texture) Read(&texture, sizeof texture);
        return texture;
    }

    // Text that is too long is cut.
    bool SetString(std::string_view text) {
        char letters[GetStorageSize(ParamValueType::String, 1)] = {};
        text.copy(letters, sizeof letters - 1);
        return type_ == ParamValueType::String && Write(letters, sizeof letters);
    }
    const char *GetString() const {
        return type_ == ParamValueType::String ? reinterpret_cast<const char *>(data_) : nullptr;
    }

    // Copies a value of the same type and count. Returns false for others.
    bool Assign(const ParamValue &other) {
        if (!data_ || !other || type_ != other.type_ || count_ != other.count_) return false;
        if (type_ == ParamValueType::Texture) return SetTexture(other.GetTexture());
        return Write(other.data_, GetStorageSize(type_, count_));
    }

private:
    bool HoldsInteger() const { return type_ >= ParamValueType::Int && type_ <= ParamValueType::Color; }
    bool HasFloats(uint32_t count) const { return HoldsFloats(type_) && count <= GetStorageSize(type_, count_) / 4; }
    bool HasRows(uint32_t rows) const {
        return (type_ == ParamValueType::Matrix || type_ == ParamValueType::Vector4Array) && rows <= count_ / 4;
    }
    bool Write(const void *bytes, size_t size) {
        if (size) std::memmove(data_, bytes, size);
        ++*version_;
        return true;
    }
    bool Read(void *out, size_t size) const {
        if (size) std::memcpy(out, data_, size);
        return true;
    }

    ParamValueType type_ = ParamValueType::None;
    uint32_t count_ = 0;
    std::byte *data_ = nullptr;
    uint64_t *version_ = nullptr;
};

// A value that overrides a parameter in several tables. It is 0 at first. Draws with the tables to which it is attached
// use it instead of their own value for the parameter with this key. Shared by the tables and the code that changes it.
// Main thread.
class RuntimeParamValue final : public ParamValue {
public:
    // No effect has a larger parameter.
    static constexpr uint32_t kMaxCount = 256 * 1024;

    RuntimeParamValue(ParamKey key, ParamValueType type, uint32_t count)
        : name_(key.name), semantic_(key.semantic), bySemantic_(key.bySemantic) {
        count = GetElementCount(type, std::min(count, kMaxCount));
        const uint32_t size = GetStorageSize(type, count);
        if (size > sizeof inline_) block_ = common::AllocValueBlock(size);
        std::byte *data = size > sizeof inline_ ? static_cast<std::byte *>(block_) : inline_;
        if (data) ParamValue::operator=({type, count, data, &changes_});
    }
    ~RuntimeParamValue() {
        SetTexture(nullptr);
        common::FreeValueBlock(block_, GetBytes().size());
    }
    RuntimeParamValue(const RuntimeParamValue &) = delete;
    RuntimeParamValue &operator=(const RuntimeParamValue &) = delete;

    ParamKey GetKey() const { return bySemantic_ ? ParamKey(semantic_) : ParamKey(name_); }
    uint64_t GetVersion() const { return changes_; }

private:
    std::byte inline_[16] = {};
    void *block_ = nullptr;
    uint64_t changes_ = 0;
    const std::string name_;
    const ShaderSemantic semantic_;
    const bool bySemantic_;
};

using RuntimeParamValuePtr = std::shared_ptr<RuntimeParamValue>;

} // namespace kivo::render
