#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::qel::network {

// Converts a seed to a key. The servers use the same values.
struct KeyScramble {
    // Adds the suffix if `isSalted`, reverses the bytes, rotates each of them to the right, and XORs it with the mask.
    std::vector<uint8_t> MakeKey(std::string seed, bool isSalted) const;

    std::string suffix = "kivo";
    std::vector<uint8_t> rotations = {0}; // bits for each byte; starts again after the last one
    uint8_t mask = 0;
};

} // namespace kivo::qel::network
