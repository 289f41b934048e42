#pragma once

#include "engine/fx/Param.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

namespace kivo::fx {

// The value of an initializer in a kfx source: a text, or numbers of one type. Nested tuples become one flat list.
// Empty if there is no initializer.
class InitValue {
public:
    InitValue() = default;
    explicit InitValue(int32_t number) : value_(std::vector{number}) {}
    explicit InitValue(float number) : value_(std::vector{number}) {}
    explicit InitValue(std::string text) : value_(std::move(text)) {}

    bool IsEmpty() const { return value_.index() == 0; }
    // These return null or an empty list if the value has another type.
    const std::string *GetText() const { return std::get_if<std::string>(&value_); }
    std::span<const int32_t> GetIntegers() const { return GetNumbers<int32_t>(); }
    std::span<const float> GetFloats() const { return GetNumbers<float>(); }

    // The numbers in the form in which a parameter stores them. Null for a text.
    const void *Data() const;
    size_t ByteSize() const;
    // The first number in the form in which a state stores it. A float is returned as its bits.
    std::optional<uint32_t> GetFirstWord() const;

    // Converts integers to floats, or truncates floats to integers. Other combinations do not change the value.
    void ConvertTo(ParamType type);
    // Both must contain numbers. If their types differ, all become floats.
    void Append(InitValue other);

private:
    template <class Number>
    std::span<const Number> GetNumbers() const {
        auto *numbers = std::get_if<std::vector<Number>>(&value_);
        return numbers ? std::span<const Number>(*numbers) : std::span<const Number>();
    }

    std::variant<std::monostate, std::vector<int32_t>, std::vector<float>, std::string> value_;
};

} // namespace kivo::fx
