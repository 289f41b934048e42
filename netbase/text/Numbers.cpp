#include "netbase/text/Numbers.h"

#include "engine/common/ByteReader.h"
#include "netbase/Inside.h"

#include <charconv>
#include <cstring>
#include <limits>

namespace kivo::netbase {

namespace {

using common::ByteOrder;
static_assert(std::endian::native == std::endian::little);

template <class Number>
Number Parse(const char *text, const char **end, int base) {
    StoreResult(end, text);
    if (!text || base < 0 || base == 1 || base > 36) return 0;
    const char *next = text + std::strspn(text, " \t\n\v\f\r");
    const auto skip = [&](char sign) { return *next == sign && ++next; };
    skip('+');
    const bool isNegative = skip('-');
    skip('+');

    const char mark = *next == '0' ? char(Upper(next[1])) : 0;
    const int prefixed = mark == 'X' ? 16 : mark == 'B' ? 2 : 0;
    if (base == 0) base = prefixed ? prefixed : *next == '0' ? 8 : 10;
    if (base == prefixed) next += 2;

    uint64_t magnitude = UINT64_MAX; // kept if the number is too large
    const char *last = next;
    while (Upper(*last) >= '0' && Upper(*last) <= 'Z') ++last;
    last = std::from_chars(next, last, magnitude, base).ptr;
    if (last == next) return 0;
    StoreResult(end, last);
    const auto largest = uint64_t(std::numeric_limits<Number>::max());
    if (!isNegative) return Number(std::min(magnitude, largest));
    return std::is_signed_v<Number> ? Number(0 - std::min(magnitude, largest + 1)) : 0;
}

template <class Number>
const char *Get(const char *position, Number *value, ByteOrder order) {
    *value = common::LoadNumber<Number>(reinterpret_cast<const uint8_t *>(position), order);
    return position + sizeof(Number);
}

template <class Number>
char *Put(char *position, Number value, ByteOrder order) {
    std::memcpy(position, &value, sizeof value);
    if (order == ByteOrder::Big) std::reverse(position, position + sizeof value);
    return position + sizeof value;
}

} // namespace

int netbase_num_format(uint64_t value, char *output, int base, int negative) {
    char text[65] = "-";
    const char *end = std::to_chars(text + !!negative, std::end(text), negative ? 0 - value : value,
                                    base >= 2 && base <= 36 ? base : 10)
                          .ptr;
    if (!output) return int(end - text);
    WriteText(output, {text, end});
    return 0;
}

int netbase_num_format_s32(int32_t value, char *output, int base) {
    return netbase_num_format_s64(value, output, base);
}
int netbase_num_format_s64(int64_t value, char *output, int base) {
    return netbase_num_format(uint64_t(value), output, base, value < 0);
}
int netbase_num_format_u32(uint32_t value, char *output, int base) {
    return netbase_num_format(value, output, base, 0);
}
int netbase_num_format_u64(uint64_t value, char *output, int base) {
    return netbase_num_format(value, output, base, 0);
}

int32_t netbase_parse_long(const char *text, const char **end, int base) { return Parse<int32_t>(text, end, base); }
uint32_t netbase_parse_ulong(const char *text, const char **end, int base) { return Parse<uint32_t>(text, end, base); }
int64_t netbase_parse_llong(const char *text, const char **end, int base) { return Parse<int64_t>(text, end, base); }
uint64_t netbase_parse_ullong(const char *text, const char **end, int base) { return Parse<uint64_t>(text, end, base); }

const char *netbase_get_u8(const char *position, uint8_t *value) { return Get(position, value, ByteOrder::Little); }
const char *netbase_get_u16(const char *position, uint16_t *value) { return Get(position, value, ByteOrder::Little); }
const char *netbase_get_u16_be(const char *position, uint16_t *value) { return Get(position, value, ByteOrder::Big); }
const char *netbase_get_u32(const char *position, uint32_t *value) { return Get(position, value, ByteOrder::Little); }
const char *netbase_get_u32_be(const char *position, uint32_t *value) { return Get(position, value, ByteOrder::Big); }
char *netbase_put_u8(char *position, uint8_t value) { return Put(position, value, ByteOrder::Little); }
char *netbase_put_u16(char *position, uint16_t value) { return Put(position, value, ByteOrder::Little); }
char *netbase_put_u16_be(char *position, uint16_t value) { return Put(position, value, ByteOrder::Big); }
char *netbase_put_u32(char *position, uint32_t value) { return Put(position, value, ByteOrder::Little); }
char *netbase_put_u32_be(char *position, uint32_t value) { return Put(position, value, ByteOrder::Big); }

uint32_t netbase_min_u(uint32_t a, uint32_t b) { return std::min(a, b); }

} // namespace kivo::netbase
