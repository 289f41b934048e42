#pragma once

#include "engine/common/ByteReader.h"

#include <string>

namespace kivo::common {

// Stores a number in unaligned bytes in the given byte order.
template <WireNumber T>
void StoreNumber(uint8_t *bytes, T value, ByteOrder order = ByteOrder::Little) {
    using Bits = typename detail::UnsignedOf<sizeof(T)>::Type;
    const Bits bits = std::bit_cast<Bits>(value);
    for (size_t i = 0; i < sizeof(T); ++i) {
        size_t shift = 8 * (order == ByteOrder::Little ? i : sizeof(T) - 1 - i);
        bytes[i] = uint8_t(bits >> shift);
    }
}

// Writes binary data, number by number, to a growing buffer.
class ByteWriter {
public:
    explicit ByteWriter(ByteOrder order = ByteOrder::Little) : order_(order) {}

    template <WireNumber T>
    void Write(std::type_identity_t<T> value) {
        size_t at = bytes_.size();
        bytes_.resize(at + sizeof(T));
        Overwrite<T>(at, value);
    }
    void WriteBytes(const void *data, size_t size) { bytes_.append(static_cast<const char *>(data), size); }
    void WriteBytes(std::span<const uint8_t> data) { WriteBytes(data.data(), data.size()); }
    void WriteText(std::string_view text) { bytes_.append(text); }
    void WriteZeros(size_t count) { bytes_.append(count, '\0'); }
    void AlignTo(size_t step) { WriteZeros((step - bytes_.size() % step) % step); }

    // Replaces a number that was written before its value was known.
    template <WireNumber T>
    void Overwrite(size_t position, std::type_identity_t<T> value) {
        StoreNumber<T>(reinterpret_cast<uint8_t *>(&bytes_[position]), value, order_);
    }

    // Keeps the memory.
    void Clear() { bytes_.clear(); }

    size_t Size() const { return bytes_.size(); }
    const std::string &Bytes() const { return bytes_; }
    std::string Take() { return std::move(bytes_); }

private:
    std::string bytes_;
    ByteOrder order_;
};

} // namespace kivo::common
