/*
 * Fills a shared block with a header of numbers and a growing row of texts. Create must succeed
 * first, because the other methods write through its mapped pointer.
 */
#include "engine/common/CrashHandover.h"

#include "engine/common/ByteWriter.h"

#include <algorithm>

namespace kivo::game {

using common::StoreNumber;

bool CrashHandover::Create() {
    if (!block_.CreateNew(kBlockName, kBlockSize)) return false;
    bytes_ = static_cast<uint8_t *>(block_.Map(0, kBlockSize));
    if (!bytes_) return false;
    Set(Field::HeaderSize, kHeaderSize);
    Set(Field::FreeOffset, kHeaderSize);
    Set(Field::Version, 1);
    return true;
}

void CrashHandover::Set(Field field, uint32_t value) { StoreNumber(bytes_ + uint32_t(field), value); }

uint32_t CrashHandover::Get(Field field) const {
    uint32_t value = 0;
    for (size_t i = 0; i < sizeof value; ++i) value |= uint32_t(bytes_[uint32_t(field) + i]) << (8 * i);
    return value;
}

// With the free offset at 212, "abc" stores the length 4 at 212 and the characters from 216. The
// zero is at 219, and the next text starts at 220.
void CrashHandover::Append(Field field, std::string_view text) {
    constexpr uint32_t frame = sizeof(uint32_t) + 1;
    uint32_t start = Get(Field::FreeOffset);
    // Without room for a length and a zero, the field stays unchanged. The subtraction below would
    // also wrap around.
    if (kBlockSize - start < frame) return;
    size_t length = std::min<size_t>(text.size(), kBlockSize - start - frame);
    StoreNumber(bytes_ + start, uint32_t(length + 1));
    text.copy(reinterpret_cast<char *>(bytes_ + start + sizeof(uint32_t)), length); // the final zero exists already
    Set(field, start);
    Set(Field::FreeOffset, uint32_t(start + frame + length));
}

} // namespace kivo::game
