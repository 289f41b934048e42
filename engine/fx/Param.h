#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace kivo::fx {

class Annotation;

// These values are stored in compiled effects.
enum class ParamType : uint32_t { None, Int, Float, Bool, Texture, String };

// Describes a parameter without its value. The pointers are only valid as long as the parameter.
struct ParamDesc {
    const char *name;
    const char *semantic;
    ParamType type;
    uint32_t dimension1;           // elements per row: 1 to 4
    uint32_t dimension2;           // array length times the number of rows in a matrix
    uint32_t size;                 // bytes of the value storage
    const Annotation *annotations; // may be null
};

// A named and typed value of an effect or annotation.
class Param {
public:
    // Limit for the storage of a value, in bytes.
    static constexpr uint64_t kMaxSize = 1024 * 1024;

    Param() = default;
    explicit Param(std::string name) : name_(std::move(name)) {}

    // Gives the parameter new storage, set to zero. Int, Float, and Bool hold dimension1 x dimension2 numbers: at least
    // one, and at most kMaxSize bytes. A bool takes one byte. For Texture and String, no dimension may exceed 1. The
    // dimensions have 64 bits, so that callers can multiply the number of rows by the array length without overflow,
    // and so that negative lengths are rejected. On failure, logs the reason and returns false, and the parameter has
    // no type.
    bool SetType(ParamType type, uint64_t dimension1, uint64_t dimension2);
    void Reset();

    const std::string &GetName() const { return name_; }
    void SetName(const std::string &name) { name_ = name; }
    const std::string &GetSemantic() const { return semantic_; }
    void SetSemantic(const std::string &semantic) { semantic_ = semantic; }
    const std::shared_ptr<Annotation> &GetAnnotations() const { return annotations_; }
    void SetAnnotations(std::shared_ptr<Annotation> annotations) { annotations_ = std::move(annotations); }

    ParamType GetType() const { return type_; }
    uint32_t GetDimension1() const { return dimension1_; }
    uint32_t GetDimension2() const { return dimension2_; }
    uint32_t GetSize() const { return size_; }
    void GetDesc(ParamDesc *desc) const;

    // Depends on the type: int32_t, float, or bool numbers, one std::string, or the texture object that the renderer
    // has stored.
    const std::shared_ptr<void> &GetData() const { return value_; }
    // Whether the source sets a value, even if it is zero. Always true for parameters from the compiled form.
    bool HasOwnValue() const { return hasOwnValue_; }
    void SetHasOwnValue() { hasOwnValue_ = true; }
    // Shares existing storage, which must have the same size. Type, dimensions, and size do not change. Null releases
    // the storage: textures are then empty, but other types get new storage, because devices read it without checking.
    void SetData(std::shared_ptr<void> value);
    // Sets the value of a String parameter. Ignored for other types.
    void SetString(const char *text);

    size_t GetMemorySize() const { return sizeof(Param) + size_; }

private:
    std::string name_;
    std::string semantic_;
    ParamType type_ = ParamType::None;
    uint32_t dimension1_ = 0;
    uint32_t dimension2_ = 0;
    std::shared_ptr<void> value_;
    uint32_t size_ = 0;
    bool hasOwnValue_ = false;
    std::shared_ptr<Annotation> annotations_;
};

} // namespace kivo::fx
