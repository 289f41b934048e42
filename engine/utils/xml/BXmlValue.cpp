/*
 * Converts encoded values, a type byte followed by the data, to the type that a reader asks for,
 * and overwrites them in place. Reads accept related types; their two flags tell whether there was
 * a conversion and whether a Float kept its value as an integer. Without a conversion, `out` stays
 * unchanged. Writes accept only the stored type, so the size of the data never changes.
 */
#include "engine/utils/xml/BXmlValue.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/Truncate.h"

#include <algorithm>

namespace bxml {

using kivo::common::Truncate;
using kivo::common::ValueRead;

ValueRead BXmlValue::Read(bool &out) const {
    switch (Type()) {
    case ValueType::Int:
    case ValueType::UInt:
        out = Data<uint32_t>() != 0;
        return {true, true};
    case ValueType::Bool:
        out = Data<uint8_t>() != 0;
        return {true, true};
    default:
        return {};
    }
}

ValueRead BXmlValue::Read(int32_t &out) const {
    // Floats are handled here because the unsigned overload keeps only the lower 32 bits of a
    // 64-bit integer. 2.5 gives 2, with the second flag false.
    if (Type() == ValueType::Float) {
        out = Truncate<int32_t>(Data<float>());
        return {true, float(out) == Data<float>()};
    }
    uint32_t bits;
    if (!Read(bits)) return {};
    out = int32_t(bits);
    return {true, true};
}

ValueRead BXmlValue::Read(uint32_t &out) const {
    switch (Type()) {
    case ValueType::Int:
    case ValueType::UInt:
        out = Data<uint32_t>();
        return {true, true};
    case ValueType::Bool:
        out = Data<uint8_t>();
        return {true, true};
    case ValueType::Float: {
        const auto whole = Truncate<int64_t>(Data<float>());
        out = uint32_t(whole); // -2.5 gives the bits of -2
        // Compares `whole` and not `out`, so -2.0 counts as exact although `out` is 4294967294.
        return {true, float(whole) == Data<float>()};
    }
    default:
        return {};
    }
}

ValueRead BXmlValue::Read(float &out) const {
    switch (Type()) {
    case ValueType::Int:
        out = float(Data<int32_t>());
        return {true, true};
    case ValueType::UInt:
        out = float(Data<uint32_t>());
        return {true, true};
    case ValueType::Float:
        out = Data<float>();
        return {true, true};
    default:
        return {};
    }
}

size_t BXmlValue::ReadArray(std::span<float> out) const {
    if (Type() != ValueType::FloatArray) return 0;
    const size_t count = Data<uint32_t>();
    for (size_t i = 0; i < std::min(count, out.size()); ++i) out[i] = ArrayElement(i);
    // This is the stored count, even if `out` is shorter: five floats read into a span of three
    // fill it and return 5.
    return count;
}

template <class T>
bool BXmlValue::WriteAs(ValueType type, T value) {
    if (Type() != type) return false;
    kivo::common::StoreNumber(encoded_ + 1, value);
    return true;
}

bool BXmlValue::Write(bool value) { return WriteAs(ValueType::Bool, uint8_t(value)); }
bool BXmlValue::Write(int32_t value) { return WriteAs(ValueType::Int, value); }
bool BXmlValue::Write(uint32_t value) { return WriteAs(ValueType::UInt, value); }
bool BXmlValue::Write(float value) { return WriteAs(ValueType::Float, value); }

} // namespace bxml
