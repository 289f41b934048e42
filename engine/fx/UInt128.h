#pragma once

#include <bit>
#include <compare>
#include <concepts>
#include <cstdint>
#include <stdexcept>

namespace kivo::fx {

// An unsigned 128-bit number for packed state keys, based on the compiler's own type. Unlike that, shifting by 128 or
// more gives 0, and dividing by 0 throws an exception.
class UInt128 {
public:
    __extension__ using Native = unsigned __int128;

    constexpr UInt128() = default;
    constexpr UInt128(std::unsigned_integral auto lower) : value_(lower) {}
    constexpr UInt128(uint64_t upper, uint64_t lower) : value_(Native(upper) << 64 | lower) {}
    // Sign-extended to only 64 bits: -1 becomes 2^64 - 1.
    constexpr UInt128(int32_t value) : value_(uint64_t(int64_t(value))) {}

    constexpr uint64_t Upper() const { return uint64_t(value_ >> 64); }
    constexpr uint64_t Lower() const { return uint64_t(value_); }
    // Number of significant bits: 0 for 0, 128 when bit 127 is set.
    constexpr int Bits() const { return Upper() ? 64 + std::bit_width(Upper()) : std::bit_width(Lower()); }

    explicit constexpr operator bool() const { return value_ != 0; }
    explicit constexpr operator uint8_t() const { return uint8_t(value_); }
    explicit constexpr operator uint16_t() const { return uint16_t(value_); }
    explicit constexpr operator uint32_t() const { return uint32_t(value_); }
    explicit constexpr operator uint64_t() const { return uint64_t(value_); }

    constexpr UInt128 &operator&=(UInt128 other) { return Set(value_ & other.value_); }
    constexpr UInt128 &operator|=(UInt128 other) { return Set(value_ | other.value_); }
    constexpr UInt128 &operator^=(UInt128 other) { return Set(value_ ^ other.value_); }
    constexpr UInt128 &operator<<=(UInt128 n) { return Set(n.value_ < 128 ? value_ << n.Lower() : 0); }
    constexpr UInt128 &operator>>=(UInt128 n) { return Set(n.value_ < 128 ? value_ >> n.Lower() : 0); }
    constexpr UInt128 &operator+=(UInt128 other) { return Set(value_ + other.value_); }
    constexpr UInt128 &operator-=(UInt128 other) { return Set(value_ - other.value_); }
    constexpr UInt128 &operator*=(UInt128 other) { return Set(value_ * other.value_); }
    constexpr UInt128 &operator/=(UInt128 other) { return Set(value_ / other.Divisor()); }
    constexpr UInt128 &operator%=(UInt128 other) { return Set(value_ % other.Divisor()); }

    constexpr UInt128 operator~() const { return UInt128().Set(~value_); }
    constexpr UInt128 &operator++() { return Set(value_ + 1); }
    constexpr UInt128 &operator--() { return Set(value_ - 1); }
    constexpr UInt128 operator++(int) {
        UInt128 old = *this;
        ++*this;
        return old;
    }
    constexpr UInt128 operator--(int) {
        UInt128 old = *this;
        --*this;
        return old;
    }

    friend constexpr UInt128 operator&(UInt128 a, UInt128 b) { return a &= b; }
    friend constexpr UInt128 operator|(UInt128 a, UInt128 b) { return a |= b; }
    friend constexpr UInt128 operator^(UInt128 a, UInt128 b) { return a ^= b; }
    friend constexpr UInt128 operator<<(UInt128 a, UInt128 n) { return a <<= n; }
    friend constexpr UInt128 operator>>(UInt128 a, UInt128 n) { return a >>= n; }
    friend constexpr UInt128 operator+(UInt128 a, UInt128 b) { return a += b; }
    friend constexpr UInt128 operator-(UInt128 a, UInt128 b) { return a -= b; }
    friend constexpr UInt128 operator*(UInt128 a, UInt128 b) { return a *= b; }
    friend constexpr UInt128 operator/(UInt128 a, UInt128 b) { return a /= b; }
    friend constexpr UInt128 operator%(UInt128 a, UInt128 b) { return a %= b; }
    friend constexpr bool operator==(UInt128, UInt128) = default;
    friend constexpr std::strong_ordering operator<=>(UInt128 a, UInt128 b) {
        return a.value_ < b.value_   ? std::strong_ordering::less
               : a.value_ > b.value_ ? std::strong_ordering::greater
                                     : std::strong_ordering::equal;
    }

private:
    constexpr UInt128 &Set(Native value) {
        value_ = value;
        return *this;
    }
    constexpr Native Divisor() const {
        if (!value_) throw std::runtime_error("Error: division or modulus by 0");
        return value_;
    }

    Native value_ = 0;
};

} // namespace kivo::fx
