/*
 * Turns seeds into keys, and runs the RC4 key schedule and keystream, whose XOR both encrypts and
 * decrypts. SetKey must come before Apply, which carries its two indices over from call to call.
 */
#include "engine/qel/network/StreamCipher.h"

#include <bit>
#include <numeric>

namespace kivo::qel::network {

std::vector<uint8_t> KeyScramble::MakeKey(std::string seed, bool isSalted) const {
    if (isSalted) seed += suffix;
    std::vector<uint8_t> key(seed.rbegin(), seed.rend());
    // rotations needs at least one entry, or the modulo divides by zero.
    for (size_t i = 0; i < key.size(); ++i) key[i] = std::rotr(key[i], rotations[i % rotations.size()]) ^ mask;
    return key;
}

void StreamCipher::SetKey(std::span<const uint8_t> key) {
    *this = {};
    hasKey_ = !key.empty();
    std::iota(state_.begin(), state_.end(), 0);
    uint8_t j = 0;
    // An empty key skips the loop, and with it a modulo by zero.
    for (size_t i = 0; hasKey_ && i < state_.size(); ++i) {
        j = uint8_t(j + state_[i] + key[i % key.size()]);
        std::swap(state_[i], state_[j]);
    }
}

void StreamCipher::Apply(std::span<uint8_t> bytes) {
    uint8_t i = i_, j = j_;
    for (uint8_t &byte : bytes) {
        const uint8_t a = state_[++i], b = state_[j += a];
        state_[i] = b;
        state_[j] = a;
        byte ^= state_[uint8_t(a + b)];
    }
    i_ = i;
    j_ = j;
}

} // namespace kivo::qel::network
