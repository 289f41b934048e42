/*
 * Converts, joins, and exposes the flat number lists of initializers. The variant holds one type
 * at a time, so the span of any other type is empty, and most methods test for that instead of for
 * the type.
 */
#include "engine/fx/InitValue.h"

#include "engine/common/Truncate.h"

#include <cstring>

namespace kivo::fx {

const void *InitValue::Data() const {
    return GetFloats().empty() ? static_cast<const void *>(GetIntegers().data()) : GetFloats().data();
}

// At most one of the spans has elements: three floats give 0 + 12 bytes. A text gives 0.
size_t InitValue::ByteSize() const { return GetIntegers().size_bytes() + GetFloats().size_bytes(); }

std::optional<uint32_t> InitValue::GetFirstWord() const {
    uint32_t word;
    if (ByteSize() < sizeof(word)) return std::nullopt;
    std::memcpy(&word, Data(), sizeof(word));
    return word;
}

void InitValue::ConvertTo(ParamType type) {
    if (type == ParamType::Int && !GetFloats().empty()) {
        std::vector<int32_t> integers;
        for (float number : GetFloats()) integers.push_back(common::Truncate<int32_t>(number));
        value_ = std::move(integers);
    } else if (type == ParamType::Float && !GetIntegers().empty()) {
        // A float has 24 significant bits, so large integers are rounded: 16777217 becomes
        // 16777216.
        value_ = std::vector<float>(GetIntegers().begin(), GetIntegers().end());
    }
}

void InitValue::Append(InitValue other) {
    // Appending {0.5} to {1, 2} first converts the integers, and the result is {1.0, 2.0, 0.5}.
    if (value_.index() != other.value_.index()) {
        ConvertTo(ParamType::Float);
        other.ConvertTo(ParamType::Float);
    }
    auto append = [](auto &numbers, const auto &more) { numbers.insert(numbers.end(), more.begin(), more.end()); };
    if (auto *integers = std::get_if<std::vector<int32_t>>(&value_))
        append(*integers, other.GetIntegers());
    else
        append(std::get<std::vector<float>>(value_), other.GetFloats());
}

} // namespace kivo::fx
