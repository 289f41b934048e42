#pragma once

#include <cstdint>
#include <span>

namespace kivo::filesystem {

// How a member is packed. The values up to Lzo2a stand in kpk archives.
enum class Compression : uint32_t {
    Stored,
    Zlib,
    Lz4,
    Lzo1,
    Lzo1a,
    Lzo1b,
    Lzo1c,
    Lzo1f,
    Lzo1x,
    Lzo1y,
    Lzo1z,
    Lzo2a,
    Deflate, // without the head and checksum of zlib; zip members
};

// False when no packed data of that size can unpack to so much: whoever claims it only wants the memory.
bool IsPlausibleSize(uint32_t packedSize, uint32_t unpackedSize);

struct Unpacked {
    bool complete; // all of the output is filled, with nothing left over
    int32_t code;  // what the algorithm's library says
};
// Bounds-checked for every algorithm. Hot: allocates nothing after a thread's first call.
Unpacked Decompress(Compression compression, std::span<const uint8_t> packed, std::span<uint8_t> out);

} // namespace kivo::filesystem
