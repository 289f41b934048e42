#pragma once

#include "engine/common/ByteReader.h"
#include "engine/common/NumberText.h"

#include <cstring>

namespace bxml {

enum class ValueType : uint8_t { None = 0, String = 1, Int = 2, Bool = 3, UInt = 4, Float = 5, FloatArray = 6 };

// A reference to a typed value in a decoder's copy of the file. The decoder has checked that the value is complete. A
// value is a type byte, followed by the data (String: characters and a zero byte; Bool: one byte; Int, UInt, Float: 4
// bytes; FloatArray: a 32-bit count and the floats).
class BXmlValue {
public:
    BXmlValue() = default; // no value
    explicit BXmlValue(uint8_t *encoded) : encoded_(encoded) {}

    explicit operator bool() const { return encoded_ != nullptr; }

    // Returns false if the type cannot be converted. Int and UInt are converted without changing their 32 bits, floats
    // are truncated.
    kivo::common::ValueRead Read(bool &out) const;
    kivo::common::ValueRead Read(int32_t &out) const;
    kivo::common::ValueRead Read(uint32_t &out) const;
    kivo::common::ValueRead Read(float &out) const;
    // Copies as many floats as fit. Returns the size of the array, or 0 if the value is not a FloatArray.
    size_t ReadArray(std::span<float> out) const;
    // Calls `add` with one piece of the value's text after the other, so that no memory is allocated. False if the
    // value has no text.
    template <class Add>
    bool ReadText(Add &&add) const;

    // Returns false if the value has another type.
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
