#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::qel::network {

// How a seed becomes a key; the servers have the same numbers.
struct KeyScramble {
    // The seed, with the suffix when it is salted, backwards; each byte rotated right, then masked.
    std::vector<uint8_t> MakeKey(std::string seed, bool isSalted) const;

    std::string suffix = "kivo";
    std::vector<uint8_t> rotations = {0}; // bits, for byte after byte and then from the first again
    uint8_t mask = 0;
};

} // namespace kivo::qel::network
