#pragma once

#include <cstdint>
#include <span>

namespace kivo::filesystem {

// The compression of a file in an archive. The values up to Lzo2a are stored in kpk archives.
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
    Deflate, // no zlib header and checksum; used in zip archives
};

// Returns false if packed data of this size can never become that large. Used to reject files that would only fill the
// memory.
bool IsPlausibleSize(uint32_t packedSize, uint32_t unpackedSize);

struct Unpacked {
    bool complete; // the output is filled completely, and no input is left
    int32_t code;  // return code of the compression library
};
// Checks the bounds for all algorithms. Hot path: only allocates memory at the first call on each thread.
Unpacked Decompress(Compression compression, std::span<const uint8_t> packed, std::span<uint8_t> out);

} // namespace kivo::filesystem
