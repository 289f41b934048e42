#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// Well-known hash functions, for tables in memory. Packages and name maps use common::HashBytes instead.
namespace kivo::sys {

uint32_t MurmurHash2(const void *data, size_t size, uint32_t seed); // for any alignment; also called MurmurHashAligned2
uint32_t MurmurHash2A(const void *data, size_t size, uint32_t seed);
uint64_t MurmurHash64A(const void *data, size_t size, uint64_t seed);
uint64_t MurmurHash64B(const void *data, size_t size, uint64_t seed);

// These treat bytes as signed numbers.
uint32_t HashDjb2(std::string_view bytes);
uint32_t HashSdbm(std::string_view bytes);

// Updates an IEEE 802.3 CRC-32 with more bytes. The caller has to choose the start value, and to invert the final value
// if necessary.
void Crc32Update(uint32_t &value, const void *data, size_t size);

} // namespace kivo::sys
