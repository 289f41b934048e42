/*
 * Derives a key as long as the seed, including the suffix if salted.
 */
#include "engine/qel/network/KeyScramble.h"

#include <bit>

namespace kivo::qel::network {

std::vector<uint8_t> KeyScramble::MakeKey(std::string seed, bool isSalted) const {
    if (isSalted) seed += suffix;
    std::vector<uint8_t> key(seed.rbegin(), seed.rend());
    // `rotations` must not be empty, since its size is the divisor. Positions count after the
    // reversal.
    for (size_t i = 0; i < key.size(); ++i) key[i] = std::rotr(key[i], rotations[i % rotations.size()]) ^ mask;
    return key;
}

} // namespace kivo::qel::network
