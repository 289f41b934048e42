/*
 * Computes hashes and a CRC-32 over raw bytes. The Murmur functions consume their input word by
 * word through TakeWord, which advances the pointer and reduces the remaining size together, then
 * blend each word into the state and finish with shifts and multiplications. The two string hashes
 * share one polynomial loop, and the CRC is left to zlib. All arithmetic is unsigned and wraps
 * around on purpose.
 */
#include "engine/framework/ByteHash.h"

#include <bit>
#include <cstring>
#include <zlib.h>

namespace kivo::sys {
namespace {

static_assert(std::endian::native == std::endian::little, "the hashes are defined over little-endian words");

// Reads the next word. If fewer bytes are left, the rest is filled with zeros.
template <class Word>
Word TakeWord(const uint8_t *&bytes, size_t &left) {
    // Starting from zero provides the padding: the last bytes 01 02 03 become 0x00030201. Copying
    // with memcpy permits any alignment, and with nothing left the result is 0.
    Word word = 0;
    size_t taken = left < sizeof word ? left : sizeof word;
    std::memcpy(&word, bytes, taken);
    bytes += taken;
    left -= taken;
    return word;
}

constexpr uint32_t kMultiplier = 0x5BD1E995;

uint32_t Scramble(uint32_t word) {
    word *= kMultiplier;
    // Multiplication only carries upwards, so the shift brings the top bits back down to affect
    // the low ones.
    word ^= word >> 24;
    return word * kMultiplier;
}
// The product is formed before the XOR. Changing this order would change every hash built on it.
uint32_t Mix(uint32_t hash, uint32_t word) { return hash * kMultiplier ^ Scramble(word); }

uint32_t Finish(uint32_t hash) {
    hash ^= hash >> 13;
    hash *= kMultiplier;
    return hash ^ hash >> 15;
}

template <uint32_t multiplier>
uint32_t Polynomial(std::string_view bytes, uint32_t hash) {
    // The explicit sign makes results equal on platforms where char is unsigned. Byte 0xFF adds
    // 0xFFFFFFFF, which is the same as subtracting 1.
    for (char byte : bytes) hash = hash * multiplier + uint32_t(int32_t(static_cast<signed char>(byte)));
    return hash;
}

} // namespace

uint32_t MurmurHash2(const void *data, size_t size, uint32_t seed) {
    auto bytes = static_cast<const uint8_t *>(data);
    // The size has to be taken here, because TakeWord counts it down.
    uint32_t hash = seed ^ uint32_t(size);
    while (size >= 4) hash = Mix(hash, TakeWord<uint32_t>(bytes, size));
    // The tail is combined without Scramble, and not at all if it is empty. MurmurHash2A differs
    // in both points.
    if (size) hash = (hash ^ TakeWord<uint32_t>(bytes, size)) * kMultiplier;
    return Finish(hash);
}

uint32_t MurmurHash2A(const void *data, size_t size, uint32_t seed) {
    auto bytes = static_cast<const uint8_t *>(data);
    uint32_t hash = seed, length = uint32_t(size);
    while (size >= 4) hash = Mix(hash, TakeWord<uint32_t>(bytes, size));
    hash = Mix(hash, TakeWord<uint32_t>(bytes, size)); // the tail is included even if it is empty
    // The length separates inputs that look alike after padding, such as "a" and "a" followed by a
    // zero byte, which give the same tail word.
    return Finish(Mix(hash, length));
}

uint64_t MurmurHash64A(const void *data, size_t size, uint64_t seed) {
    constexpr uint64_t kWide = 0xC6A4A7935BD1E995;
    auto bytes = static_cast<const uint8_t *>(data);
    uint64_t hash = seed ^ size * kWide;
    while (size >= 8) {
        uint64_t word = TakeWord<uint64_t>(bytes, size) * kWide;
        word ^= word >> 47;
        hash = (hash ^ word * kWide) * kWide;
    }
    if (size) hash = (hash ^ TakeWord<uint64_t>(bytes, size)) * kWide;
    hash = (hash ^ hash >> 47) * kWide;
    return hash ^ hash >> 47;
}

uint64_t MurmurHash64B(const void *data, size_t size, uint64_t seed) {
    auto bytes = static_cast<const uint8_t *>(data);
    uint32_t lanes[2] = {uint32_t(seed) ^ uint32_t(size), uint32_t(seed >> 32)};
    int lane = 0;
    // The words alternate between the lanes: of 12 bytes, the first and third word go to lane 0
    // and the second to lane 1.
    for (; size >= 4; lane ^= 1) lanes[lane] = Mix(lanes[lane], TakeWord<uint32_t>(bytes, size));
    // The tail goes to lane 1 even if lane 0 would be next.
    if (size) lanes[1] = (lanes[1] ^ TakeWord<uint32_t>(bytes, size)) * kMultiplier;

    auto [first, second] = lanes;
    // Each step uses the half that the previous one has just changed, so the order of these four
    // lines matters.
    first = (first ^ second >> 18) * kMultiplier;
    second = (second ^ first >> 22) * kMultiplier;
    first = (first ^ second >> 17) * kMultiplier;
    second = (second ^ first >> 19) * kMultiplier;
    return uint64_t(first) << 32 | second;
}

// For "a" this gives 5381 * 33 + 97 = 177670.
uint32_t HashDjb2(std::string_view bytes) { return Polynomial<33>(bytes, 5381); }
uint32_t HashSdbm(std::string_view bytes) { return Polynomial<65599>(bytes, 0); }

void Crc32Update(uint32_t &value, const void *data, size_t size) {
    // Cancels the inversions that zlib does before and after. Skips empty data, because zlib restarts if the pointer is
    // null.
    if (size) value = ~uint32_t(crc32_z(~value, static_cast<const Bytef *>(data), size));
}

} // namespace kivo::sys
