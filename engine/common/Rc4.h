#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace kivo::common {

// The cipher's two steps, for a caller that keeps the state in a record of its own. The key is not empty; i and j begin
// at 0.
void ScheduleRc4Key(std::span<uint8_t, 256> box, std::span<const uint8_t> key);
void ApplyRc4(std::span<uint8_t, 256> box, uint8_t &i, uint8_t &j, std::span<uint8_t> bytes);

// One key stream, which all bytes of one direction go through, in order. The same call enciphers and deciphers.
class Rc4 {
public:
    // Begins anew. An empty key is none.
    void SetKey(std::span<const uint8_t> key);
    bool HasKey() const { return hasKey_; }
    // In place. Hot.
    void Apply(std::span<uint8_t> bytes) { ApplyRc4(box_, i_, j_, bytes); }

private:
    std::array<uint8_t, 256> box_{};
    uint8_t i_ = 0;
    uint8_t j_ = 0;
    bool hasKey_ = false;
};

} // namespace kivo::common
