#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace kivo::common {

// The two steps of the cipher, for callers that store the state themselves. The key must not be empty. `i` and `j`
// start at 0.
void ScheduleRc4Key(std::span<uint8_t, 256> box, std::span<const uint8_t> key);
void ApplyRc4(std::span<uint8_t, 256> box, uint8_t &i, uint8_t &j, std::span<uint8_t> bytes);

// A key stream for one direction of a connection. All bytes must pass through it in order. Encrypting and decrypting is
// the same operation.
class Rc4 {
public:
    // Restarts the key stream. An empty key removes the key.
    void SetKey(std::span<const uint8_t> key);
    bool HasKey() const { return hasKey_; }
    // Changes the bytes in place. Hot path.
    void Apply(std::span<uint8_t> bytes) { ApplyRc4(box_, i_, j_, bytes); }

private:
    std::array<uint8_t, 256> box_{};
    uint8_t i_ = 0;
    uint8_t j_ = 0;
    bool hasKey_ = false;
};

} // namespace kivo::common
