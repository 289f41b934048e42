#pragma once

#include "engine/common/ByteReader.h"
#include "engine/common/NumberText.h"

#include <cstring>

namespace bxml {

enum class ValueType : uint8_t { None = 0, String = 1, Int = 2, Bool = 3, UInt = 4, Float = 5, FloatArray = 6 };

// A typed value in place inside the file image of a decoder, which has checked that it lies there whole: the type
// byte, then its data (String: bytes and a zero; Bool: one byte; Int, UInt, Float: 4 bytes; FloatArray: a 32-bit
// count and the floats).
class BXmlValue {
public:
    BXmlValue() = default; // no value
    explicit BXmlValue(uint8_t *encoded) : encoded_(encoded) {}

    explicit operator bool() const { return encoded_ != nullptr; }

    // False when the type does not convert. An Int and a UInt share their 32 bits, a float is truncated.
    kivo::common::ValueRead Read(bool &out) const;
    kivo::common::ValueRead Read(int32_t &out) const;
    kivo::common::ValueRead Read(uint32_t &out) const;
    kivo::common::ValueRead Read(float &out) const;
    // Copies what fits and answers how many there are; 0 when this is no FloatArray.
    size_t ReadArray(std::span<float> out) const;
    // Hands the value's text to `add` piece by piece, so that it gets anywhere without the heap. False: no text.
    template <class Add>
    bool ReadText(Add &&add) const;

    // Only a value of the same type is overwritten.
    bool Write(bool value);
    bool Write(int32_t value);
    bool Write(uint32_t value);
    bool Write(float value);

private:
    ValueType Type() const { return encoded_ ? ValueType(*encoded_) : ValueType::None; }
    template <class T>
    T Data(size_t offset = 0) const {
        return kivo::common::LoadNumber<T>(encoded_ + 1 + offset);
    }
    float ArrayElement(size_t index) const { return Data<float>(4 + 4 * index); }
    template <class T>
    bool WriteAs(ValueType type, T value);

    uint8_t *encoded_ = nullptr;
};

template <class Add>
bool BXmlValue::ReadText(Add &&add) const {
    using kivo::common::NumberText;
    switch (Type()) {
    case ValueType::String:
        add(std::string_view(reinterpret_cast<const char *>(encoded_ + 1)));
        return true;
    case ValueType::Int:
        add(NumberText(Data<int32_t>()).View());
        return true;
    case ValueType::Bool:
        add(std::string_view(Data<uint8_t>() ? "TRUE" : "FALSE"));
        return true;
    case ValueType::UInt:
        add(NumberText(Data<uint32_t>()).View());
        return true;
    case ValueType::Float:
        add(NumberText(Data<float>()).View());
        return true;
    case ValueType::FloatArray:
        for (size_t i = 0; i < Data<uint32_t>(); ++i) {
            if (i) add(std::string_view(","));
            add(NumberText(ArrayElement(i)).View());
        }
        return true;
    default:
        return false;
    }
}

} // namespace bxml
