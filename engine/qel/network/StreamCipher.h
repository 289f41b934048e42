#pragma once

#include <array>
#include <cstdint>
#include <span>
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

// RC4: one stream, which every body of one direction goes through, in order.
class StreamCipher {
public:
    // Begins anew. An empty key is none.
    void SetKey(std::span<const uint8_t> key);
    bool HasKey() const { return hasKey_; }
    // In place. Hot.
    void Apply(std::span<uint8_t> bytes);

private:
    std::array<uint8_t, 256> state_{};
    uint8_t i_ = 0;
    uint8_t j_ = 0;
    bool hasKey_ = false;
};

} // namespace kivo::qel::network
