#pragma once

#include "engine/fx/Param.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

namespace kivo::fx {

// What an initializer of a kfx source holds: a text, or numbers of one kind (tuples of tuples are one flat list). Empty
// where the source has no initializer.
class InitValue {
public:
    InitValue() = default;
    explicit InitValue(int32_t number) : value_(std::vector{number}) {}
    explicit InitValue(float number) : value_(std::vector{number}) {}
    explicit InitValue(std::string text) : value_(std::move(text)) {}

    bool IsEmpty() const { return value_.index() == 0; }
    // Null, or an empty list, when the value is of another kind.
    const std::string *GetText() const { return std::get_if<std::string>(&value_); }
    std::span<const int32_t> GetIntegers() const { return GetNumbers<int32_t>(); }
    std::span<const float> GetFloats() const { return GetNumbers<float>(); }

    // The numbers as a parameter stores them; none of a text.
    const void *Data() const;
    size_t ByteSize() const;
    // The first number as a state stores it: a float gives its bits.
    std::optional<uint32_t> GetFirstWord() const;

    // Integers to Float by value, floats to Int without their fraction; nothing else changes.
    void ConvertTo(ParamType type);
    // Both must hold numbers; when the kinds differ, all become floats.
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
