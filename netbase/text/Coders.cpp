#include "netbase/text/Coders.h"

#include "engine/common/ByteText.h"
#include "engine/common/Rc4.h"
#include "netbase/Inside.h"

#include <cstring>

namespace kivo::netbase {

namespace {

constexpr std::string_view kBase32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";

std::string_view BytesOf(const void *input, int length) {
    return TextOf(static_cast<const char *>(input), std::max(length, 0));
}
int WriteBytes(void *output, const std::string &bytes) {
    return int(bytes.copy(static_cast<char *>(output), bytes.size()));
}

// Includes the final zero, and line breaks that the caller may want to insert.
int RoomFor(int64_t characters) { return int(characters + (characters - 1) / 76 + 1); }

} // namespace

uint32_t netbase_text_hash(const char *bytes, int length) {
    auto hash = uint32_t(length);
    for (int step = length / 32 + 1, i = length; length > 0 && i >= step; i -= step)
        hash ^= (hash << 5) + (hash >> 2) + uint32_t(int8_t(bytes[i - 1]));
    return hash;
}

int netbase_hex_encode(const void *input, int length, char *output) {
    if (!input || !output) return int(2 * int64_t(length));
    return WriteBytes(output, common::EncodeHex(BytesOf(input, length), common::LetterCase::Upper));
}

int netbase_hex_decode(const char *input, int length, void *output) {
    return !input || !output ? length / 2 : WriteBytes(output, common::DecodeHex(BytesOf(input, length)));
}

int netbase_base32_encode(const void *input, int length, char *output) {
    if (length <= 0) return 0;
    if (!input || !output) return RoomFor((int64_t(length) + 4) / 5 * 8);
    std::string text;
    uint32_t bits = 0;
    int held = 0;
    for (uint8_t byte : BytesOf(input, length)) {
        bits = bits << 8 | byte;
        for (held += 8; held >= 5; held -= 5) text += kBase32[bits >> (held - 5) & 31];
    }
    if (held) text += kBase32[bits << (5 - held) & 31];
    text.resize((text.size() + 7) / 8 * 8, '=');
    return WriteText(output, text);
}

int netbase_base32_decode(const char *input, int length, void *output) {
    if (length <= 0) return 0;
    if (!input || !output) return int((int64_t(length) + 15) / 8 * 5);
    std::string bytes;
    uint32_t bits = 0;
    int held = 0;
    for (char character : BytesOf(input, length)) {
        const size_t value = kBase32.find(char(Upper(character)));
        if (value == kBase32.npos) continue;
        bits = bits << 5 | uint32_t(value);
        if ((held += 5) >= 8) bytes += char(bits >> (held -= 8));
    }
    return WriteBytes(output, bytes);
}

int netbase_base64_encode(const void *input, int length, char *output) {
    if (length <= 0) return 0;
    if (!input || !output) return RoomFor((int64_t(length) + 2) / 3 * 4);
    return WriteText(output, common::EncodeBase64(BytesOf(input, length)));
}

int netbase_base64_decode(const char *input, int length, void *output) {
    if (length <= 0) return 0;
    if (!input || !output) return int((int64_t(length) + 7) / 4 * 3);
    return WriteBytes(output, common::DecodeBase64(BytesOf(input, length)));
}

void netbase_rc4_setup(uint8_t box[256], int *i, int *j, const void *key, int keyLength) {
    *i = *j = key && keyLength > 0 ? 0 : -1;
    if (*i == 0)
        common::ScheduleRc4Key(std::span<uint8_t, 256>(box, 256),
                               {static_cast<const uint8_t *>(key), size_t(keyLength)});
}

void netbase_rc4_crypt(uint8_t box[256], int *i, int *j, const void *input, void *output, int length) {
    if (length <= 0) return;
    std::memmove(output, input, length);
    if (*i < 0 || *j < 0) return;
    auto first = uint8_t(*i), second = uint8_t(*j);
    common::ApplyRc4(std::span<uint8_t, 256>(box, 256), first, second,
                     {static_cast<uint8_t *>(output), size_t(length)});
    *i = first;
    *j = second;
}

} // namespace kivo::netbase
