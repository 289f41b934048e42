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

// Loads a number from unaligned bytes in the given byte order.
template <WireNumber T>
T LoadNumber(const uint8_t *bytes, ByteOrder order = ByteOrder::Little) {
    using Bits = typename detail::UnsignedOf<sizeof(T)>::Type;
    Bits bits;
    std::memcpy(&bits, bytes, sizeof bits);
    if ((order == ByteOrder::Little) != (std::endian::native == std::endian::little)) bits = detail::SwapBytes(bits);
    return std::bit_cast<T>(bits);
}

// Reads binary data. The data must outlive the reader. If a read exceeds the data, it returns zeros or an empty range,
// and the reader stays in the failed state. So a parser can read a whole header and check Ok() once.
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

    // Returns the next `count` bytes without copying them. Empty if there are fewer.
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
    // Reads a text up to its terminating zero byte, which is skipped. The reader fails if there is none.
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

    // Returns a separate reader for a part of the data. It starts in the failed state if the part exceeds the data.
    ByteReader Part(uint64_t offset, uint64_t size) const {
        ByteReader part;
        part.order_ = order_;
        part.ok_ = ok_ && offset <= data_.size() && size <= data_.size() - offset;
        if (part.ok_) part.data_ = data_.subspan(size_t(offset), size_t(size));
        return part;
    }

    // For parsers that find an invalid value.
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
