/*
 * Hashes bytes in little-endian words of four. Each word changes two running values that depend on
 * each other, and Finish mixes in two constants before it joins them with XOR.
 */
#include "engine/common/Hash.h"

#include "engine/common/ByteReader.h"

#include <bit>
#include <cstring>

namespace kivo::common {
namespace {

// Two multiplicative hashes with end-around carry. Each uses the other one in its key, together with a mask that
// rotates by one bit per step.
class NameHasher {
public:
    void Mix(uint32_t word) {
        mask_ = std::rotl(mask_, 1);
        uint32_t key = 0x267B0B11u ^ mask_;
        x_ ^= word;
        y_ ^= word;
        // The OR forces some bits on and the AND forces others off, so the factor is never 0. Both
        // products are computed before x_ or y_ is replaced, because each needs the other's
        // current value.
        uint64_t xProduct = uint64_t(x_) * (((key + y_) | 0x02040801u) & 0xBFEF7FDFu);
        uint64_t yProduct = uint64_t(y_) * (((key + x_) | 0x00804021u) & 0x7DFEFBFFu);

        uint32_t high = uint32_t(xProduct >> 32);
        // Folds the high half back into the low one. A product of 0x100000005 gives 5 + 1 + 1 = 7.
        uint64_t sum = uint64_t(uint32_t(xProduct)) + high + (high != 0);
        x_ = uint32_t(sum) + uint32_t(sum >> 32);

        high = uint32_t(yProduct >> 32);
        // Here the high half counts twice, and the bit lost by the shift comes back as 1.
        sum = uint64_t(uint32_t(yProduct)) + uint32_t(high << 1) + (high >> 31);
        y_ = uint32_t(sum) + 2 * uint32_t(sum >> 32);
    }

    uint32_t Finish() {
        Mix(0x9BE74448u);
        Mix(0x66F42C48u);
        return x_ ^ y_;
    }

private:
    uint32_t mask_ = 0xF4FA8928u;
    uint32_t x_ = 0x37A8470Eu;
    uint32_t y_ = 0x7758B42Bu;
};

} // namespace

uint32_t HashString(const char *text) { return text ? HashBytes(text, std::strlen(text)) : 0; }

uint32_t HashBytes(const void *data, size_t length) {
    NameHasher hasher;
    auto bytes = static_cast<const uint8_t *>(data);
    for (; length >= 4; bytes += 4, length -= 4) hasher.Mix(LoadNumber<uint32_t>(bytes));
    // The last one to three bytes are filled up with zeros.
    if (length) {
        uint8_t tail[4] = {};
        std::memcpy(tail, bytes, length);
        hasher.Mix(LoadNumber<uint32_t>(tail));
    }
    return hasher.Finish();
}

} // namespace kivo::common
