/*
 * Manages the typed storage behind a parameter. SetType is the one place that allocates by type
 * and sets the dimensions and size. SetData and SetString then replace or fill the value without
 * changing that description.
 */
#include "engine/fx/Param.h"

#include "engine/fx/EffectLog.h"

namespace kivo::fx {
namespace {

// Returns numbers that are set to zero.
std::shared_ptr<void> MakeStorage(ParamType type, size_t count) {
    switch (type) {
    case ParamType::Int:
        return std::make_shared<int32_t[]>(count);
    case ParamType::Float:
        return std::make_shared<float[]>(count);
    // Bool is the only other type for which SetType calls this.
    default:
        return std::make_shared<bool[]>(count);
    }
}

bool IsSingle(uint64_t dimension1, uint64_t dimension2) { return dimension1 <= 1 && dimension2 <= 1; }

} // namespace

bool Param::SetType(ParamType type, uint64_t dimension1, uint64_t dimension2) {
    // Comes first, so that each failure below leaves a parameter without type or storage.
    Reset();
    switch (type) {
    case ParamType::Int:
    case ParamType::Float:
    case ParamType::Bool: {
        uint64_t elementSize = type == ParamType::Bool ? sizeof(bool) : sizeof(int32_t);
        uint64_t mostElements = kMaxSize / elementSize;
        // Dividing avoids a product that could overflow, and the test for zero must come before
        // it. For floats, mostElements is 262144: 4 x 65536 passes, 4 x 65537 does not. A negative
        // length arrives as a huge number and fails too.
        if (!dimension1 || !dimension2 || dimension1 > mostElements || dimension2 > mostElements / dimension1) {
            LogError("A param can't hold %lld x %lld values!", static_cast<long long>(dimension1),
                     static_cast<long long>(dimension2));
            return false;
        }
        value_ = MakeStorage(type, dimension1 * dimension2);
        size_ = uint32_t(elementSize * dimension1 * dimension2);
        break;
    }
    case ParamType::Texture:
        if (!IsSingle(dimension1, dimension2)) {
            LogError("texture type do not support multi-dimension or array!");
            return false;
        }
        break;
    case ParamType::String:
        if (!IsSingle(dimension1, dimension2)) {
            LogError("string type do not support multi-dimension or array!");
            return false;
        }
        value_ = std::make_shared<std::string>();
        break;
    default:
        LogError("Unknown Param Type %d", int(type));
        return false;
    }
    type_ = type;
    dimension1_ = uint32_t(dimension1);
    dimension2_ = uint32_t(dimension2);
    return true;
}

void Param::Reset() {
    type_ = ParamType::None;
    dimension1_ = dimension2_ = size_ = 0;
    value_.reset();
}

void Param::GetDesc(ParamDesc *desc) const {
    *desc = {name_.c_str(), semantic_.c_str(), type_, dimension1_, dimension2_, size_, annotations_.get()};
}

void Param::SetData(std::shared_ptr<void> value) {
    // SetType takes its arguments by value, so they survive the Reset that clears these members. A
    // texture has size 0 and simply becomes empty.
    if (!value && (size_ || type_ == ParamType::String))
        SetType(type_, dimension1_, dimension2_);
    else
        value_ = std::move(value);
}

void Param::SetString(const char *text) {
    // Writes into the existing string, so everyone who shares this storage sees the new text.
    if (type_ == ParamType::String && value_) *static_cast<std::string *>(value_.get()) = text;
}

} // namespace kivo::fx
