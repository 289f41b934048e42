#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

// Formats an integer in a base from 2 to 36 with lower-case letters; any other base means 10. If `output` is null,
// returns the number of characters without the final zero, otherwise 0. If `negative` is true, writes a minus sign and
// the digits of -value.
int netbase_num_format(uint64_t value, char *output, int base, int negative);
int netbase_num_format_s32(int32_t value, char *output, int base);
int netbase_num_format_s64(int64_t value, char *output, int base);
int netbase_num_format_u32(uint32_t value, char *output, int base);
int netbase_num_format_u64(uint64_t value, char *output, int base);

// If `base` is 0, the prefix determines it: "0x", "0b", or "0" for octal. Values that are too large are clamped.
// Negative numbers become 0 if the type is unsigned. `end` is set to the first character after the number, or to the
// start of the text if there is none.
int32_t netbase_parse_long(const char *text, const char **end, int base);
uint32_t netbase_parse_ulong(const char *text, const char **end, int base);
int64_t netbase_parse_llong(const char *text, const char **end, int base);
uint64_t netbase_parse_ullong(const char *text, const char **end, int base);

// Read and write integers in host byte order or, with the suffix _be, big-endian. Return the position after the number.
const char *netbase_get_u8(const char *position, uint8_t *value);
const char *netbase_get_u16(const char *position, uint16_t *value);
const char *netbase_get_u16_be(const char *position, uint16_t *value);
const char *netbase_get_u32(const char *position, uint32_t *value);
const char *netbase_get_u32_be(const char *position, uint32_t *value);
char *netbase_put_u8(char *position, uint8_t value);
char *netbase_put_u16(char *position, uint16_t value);
char *netbase_put_u16_be(char *position, uint16_t value);
char *netbase_put_u32(char *position, uint32_t value);
char *netbase_put_u32_be(char *position, uint32_t value);

uint32_t netbase_min_u(uint32_t a, uint32_t b);

NETBASE_END

} // namespace kivo::netbase
