#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace kivo::fx {

class Annotation;

// Numbers as stored in compiled effects.
enum class ParamType : uint32_t { None, Int, Float, Bool, Texture, String };

// What a parameter is, without its value. The pointers lead into the parameter.
struct ParamDesc {
    const char *name;
    const char *semantic;
    ParamType type;
    uint32_t dimension1;           // elements a row: 1 to 4
    uint32_t dimension2;           // rows: the array length, times the row count of a matrix
    uint32_t size;                 // bytes of the value storage
    const Annotation *annotations; // may be null
};

// A named, typed value of an effect or of an annotation.
class Param {
public:
    // No value storage grows beyond this.
    static constexpr uint64_t kMaxSize = 1024 * 1024;

    Param() = default;
    explicit Param(std::string name) : name_(std::move(name)) {}

    // Gives the parameter new, zeroed storage. Int, Float and Bool hold dimension1 x dimension2 numbers (a bool is one
    // byte), at least one and at most kMaxSize bytes; Texture and String have no dimension above 1. The dimensions are
    // wide so that a caller can multiply row count and array length without wrapping, and a negative length is refused.
    // On false the reason is logged and the parameter has no type.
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

    // By type: int32_t, float or bool numbers, one std::string, or the texture object that the renderer stored.
    const std::shared_ptr<void> &GetData() const { return value_; }
    // The source gives it one, if only zero. What comes from the compiled form counts as if it did.
    bool HasOwnValue() const { return hasOwnValue_; }
    void SetHasOwnValue() { hasOwnValue_ = true; }
    // Shares storage made elsewhere, which must be as large; type, dimensions and size stay. Null lets go of it: a
    // texture is gone then, anything else has new storage of its own, for devices read it without a question.
    void SetData(std::shared_ptr<void> value);
    // Assigns the value of a String parameter; others ignore it.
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
