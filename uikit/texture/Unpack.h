#pragma once

#include "uikit/base/Data.h"

// Unpacks picture files that are packed with gzip or CCZ. CCZ is zlib data after a header:
//
//   0   "CCZ!"; "CCZp" is encrypted, and refused
//   4   compression, 0 for zlib    16 bits, big-endian like the rest
//   6   version, up to 2           16 bits
//   8   reserved                   32 bits
//   12  length when unpacked       32 bits

namespace cocos2d {

// Enough for a picture of 8192 x 8192 x 4 bytes with its mipmaps.
inline constexpr size_t kMaxUnpackedSize = size_t(384) << 20;

bool isPacked(std::span<const uint8_t> file);
// Empty if the file is not packed, is broken, or would be larger than the limit. Thread-safe.
Data unpack(std::span<const uint8_t> file, size_t limit = kMaxUnpackedSize);

} // namespace cocos2d
