#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

// Integers as text in a base from 2 to 36 (any other is 10), with small letters. Without an output: the number of
// characters, not counting the zero; else 0. With `negative`, a minus and the digits of the value's negation.
int netbase_num_format(uint64_t value, char *output, int base, int negative);
int netbase_num_format_s32(int32_t value, char *output, int base);
int netbase_num_format_s64(int64_t value, char *output, int base);
int netbase_num_format_u32(uint32_t value, char *output, int base);
int netbase_num_format_u64(uint64_t value, char *output, int base);

// With a base of 0 the text says which: "0x", "0b", "0" for octal. A number too large stops at the type's end; an
// unsigned one with a minus is 0. `end` is behind the last digit, or the text's start without any.
int32_t netbase_parse_long(const char *text, const char **end, int base);
uint32_t netbase_parse_ulong(const char *text, const char **end, int base);
int64_t netbase_parse_llong(const char *text, const char **end, int base);
uint64_t netbase_parse_ullong(const char *text, const char **end, int base);

// Integers as bytes, in the machine's order or the highest first. Each answers the position behind the number.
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
