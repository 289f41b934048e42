/*
 * Shuffles a table of 256 bytes by a key, then keeps shuffling it while drawing one byte of key
 * stream per data byte, which is XORed in.
 */
#include "engine/common/Rc4.h"

#include <numeric>

namespace kivo::common {

void ScheduleRc4Key(std::span<uint8_t, 256> box, std::span<const uint8_t> key) {
    std::iota(box.begin(), box.end(), 0);
    uint8_t j = 0;
    // Without a key the table stays in ascending order, and the modulo never divides by zero.
    for (size_t i = 0; !key.empty() && i < box.size(); ++i) {
        j = uint8_t(j + box[i] + key[i % key.size()]);
        std::swap(box[i], box[j]);
    }
}

void ApplyRc4(std::span<uint8_t, 256> box, uint8_t &keptI, uint8_t &keptJ, std::span<uint8_t> bytes) {
    uint8_t i = keptI, j = keptJ; // local copies, because writing a byte could change the originals
    for (uint8_t &byte : bytes) {
        const uint8_t a = box[++i], b = box[j += a];
        box[i] = b;
        box[j] = a;
        byte ^= box[uint8_t(a + b)];
    }
    keptI = i;
    keptJ = j;
}

void Rc4::SetKey(std::span<const uint8_t> key) {
    *this = {};
    hasKey_ = !key.empty();
    ScheduleRc4Key(box_, key);
}

} // namespace kivo::common
