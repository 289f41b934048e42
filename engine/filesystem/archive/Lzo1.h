#pragma once

#include <cstdint>
#include <span>

namespace kivo::filesystem {

enum class Lzo1Variant { Lzo1, Lzo1a };

// Decodes the two oldest LZO algorithms, because the library does not check bounds for them. Returns false if the data
// is damaged or does not fill the output exactly.
bool DecompressLzo1(Lzo1Variant variant, std::span<const uint8_t> packed, std::span<uint8_t> out);

} // namespace kivo::filesystem
