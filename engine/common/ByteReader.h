#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

namespace kivo::common {

enum class ByteOrder { Little, Big };

namespace detail {

template <size_t size>
struct UnsignedOf;
template <>
struct UnsignedOf<1> {
    using Type = uint8_t;
};
template <>
struct UnsignedOf<2> {
    using Type = uint16_t;
};
template <>
struct UnsignedOf<4> {
    using Type = uint32_t;
};
template <>
struct UnsignedOf<8> {
    using Type = uint64_t;
};

template <class Bits>
constexpr Bits SwapBytes(Bits bits) {
    if constexpr (sizeof(Bits) == 2) return __builtin_bswap16(bits);
    if constexpr (sizeof(Bits) == 4) return __builtin_bswap32(bits);
    if constexpr (sizeof(Bits) == 8) return __builtin_bswap64(bits);
    return bits;
}

} // namespace detail

template <class T>
concept WireNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&!std::same_as<T, bool> && sizeof(T) <= 8;

// Loads one number from unaligned bytes in the given order.
template <WireNumber T>
T LoadNumber(const uint8_t *bytes, ByteOrder order = ByteOrder::Little) {
    using Bits = typename detail::UnsignedOf<sizeof(T)>::Type;
    Bits bits;
    std::memcpy(&bits, bytes, sizeof bits);
    if ((order == ByteOrder::Little) != (std::endian::native == std::endian::little)) bits = detail::SwapBytes(bits);
    return std::bit_cast<T>(bits);
}

// Reads a binary format from a range of bytes that it borrows. A read that does not fit gives zeros or
// an empty range and makes the reader fail for good, so a parser may read a whole header and ask once.
class ByteReader {
public:
    ByteReader() = default;
    explicit ByteReader(std::span<const uint8_t> data, ByteOrder order = ByteOrder::Little)
        : data_(data), order_(order) {}
    ByteReader(const void *data, size_t size, ByteOrder order = ByteOrder::Little)
        : ByteReader({static_cast<const uint8_t *>(data), size}, order) {}

    template <WireNumber T>
    T Read() {
        std::span<const uint8_t> bytes = ReadBytes(sizeof(T));
        return bytes.empty() ? T{} : LoadNumber<T>(bytes.data(), order_);
    }
    template <WireNumber T>
    bool Read(T &out) {
        out = Read<T>();
        return ok_;
    }

    // The next `count` bytes in place; empty when they are not all there.
    std::span<const uint8_t> ReadBytes(uint64_t count) {
        if (!ok_ || count > Remaining()) {
            ok_ = false;
            return {};
        }
        std::span<const uint8_t> bytes = data_.subspan(position_, size_t(count));
        position_ += size_t(count);
        return bytes;
    }
    std::string_view ReadText(uint64_t count) {
        std::span<const uint8_t> bytes = ReadBytes(count);
        return {reinterpret_cast<const char *>(bytes.data()), bytes.size()};
    }
    // A text that ends with a zero byte, which is taken too; without one the reader fails.
    std::string_view ReadZeroTerminated() {
        const void *end = ok_ && Remaining() ? std::memchr(data_.data() + position_, 0, Remaining()) : nullptr;
        if (!end) {
            ok_ = false;
            return {};
        }
        std::string_view text = ReadText(uint64_t(static_cast<const uint8_t *>(end) - data_.data()) - position_);
        ++position_;
        return text;
    }

    bool Skip(uint64_t count) {
        ReadBytes(count);
        return ok_;
    }
    bool Seek(uint64_t position) {
        if (position > data_.size()) ok_ = false;
        if (ok_) position_ = size_t(position);
        return ok_;
    }

    // A reader of its own over a part of the data; failed when the part does not lie inside.
    ByteReader Part(uint64_t offset, uint64_t size) const {
        ByteReader part;
        part.order_ = order_;
        part.ok_ = ok_ && offset <= data_.size() && size <= data_.size() - offset;
        if (part.ok_) part.data_ = data_.subspan(size_t(offset), size_t(size));
        return part;
    }

    // For a parser that finds a value it can't accept.
    void Fail() { ok_ = false; }

    bool Ok() const { return ok_; }
    size_t Position() const { return position_; }
    size_t Remaining() const { return data_.size() - position_; }
    size_t Size() const { return data_.size(); }
    std::span<const uint8_t> Data() const { return data_; }

private:
    std::span<const uint8_t> data_;
    size_t position_ = 0;
    ByteOrder order_ = ByteOrder::Little;
    bool ok_ = true;
};

} // namespace kivo::common
