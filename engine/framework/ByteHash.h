#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// Published hashes of byte ranges, for tables in memory. What packages and name maps store is common::HashBytes.
namespace kivo::sys {

uint32_t MurmurHash2(const void *data, size_t size, uint32_t seed); // at any address; also called MurmurHashAligned2
uint32_t MurmurHash2A(const void *data, size_t size, uint32_t seed);
uint64_t MurmurHash64A(const void *data, size_t size, uint64_t seed);
uint64_t MurmurHash64B(const void *data, size_t size, uint64_t seed);

// Each byte counts as a signed number.
uint32_t HashDjb2(std::string_view bytes);
uint32_t HashSdbm(std::string_view bytes);

// CRC-32 of IEEE 802.3 over more bytes. The caller gives the start value and inverts the last one, where it wants that.
void Crc32Update(uint32_t &value, const void *data, size_t size);

} // namespace kivo::sys
