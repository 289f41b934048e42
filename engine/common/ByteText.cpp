#include "engine/common/ByteText.h"

#include <cstdint>

namespace kivo::common {

constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

int HexDigitValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    const int letter = digit | 0x20;
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

std::string EncodeHex(std::string_view bytes, LetterCase letters) {
    const char *digits = letters == LetterCase::Lower ? "0123456789abcdef" : "0123456789ABCDEF";
    std::string text;
    for (uint8_t byte : bytes) text += {digits[byte >> 4], digits[byte & 15]};
    return text;
}

std::string DecodeHex(std::string_view text) {
    std::string bytes;
    int high = -1;
    for (char digit : text) {
        const int value = HexDigitValue(digit);
        if (value < 0) continue;
        if (high >= 0) bytes += char(high << 4 | value);
        high = high < 0 ? value : -1;
    }
    return bytes;
}

static std::string EncodePercentWhere(std::string_view text, bool (*isEncoded)(unsigned char byte)) {
    std::string encoded;
    for (const char byte : text)
        encoded += isEncoded(uint8_t(byte)) ? '%' + EncodeHex({&byte, 1}, LetterCase::Upper) : std::string(1, byte);
    return encoded;
}

std::string EncodePercent(std::string_view text) {
    return EncodePercentWhere(text, [](unsigned char byte) {
        const int letter = byte | 0x20;
        return !(byte >= '0' && byte <= '9') && !(letter >= 'a' && letter <= 'z');
    });
}

std::string EncodeBlanks(std::string_view address) {
    return EncodePercentWhere(address, [](unsigned char byte) { return byte <= ' ' || byte == 0x7F; });
}

std::string EncodeBase64(std::string_view bytes) {
    std::string text;
    for (size_t at = 0; at < bytes.size(); at += 3) {
        const std::string_view group = bytes.substr(at, 3);
        uint32_t bits = 0;
        for (size_t i = 0; i < group.size(); ++i) bits |= uint32_t(uint8_t(group[i])) << (16 - 8 * i);
        for (size_t i = 0; i < 4; ++i) text += i <= group.size() ? kBase64[bits >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

std::string DecodeBase64(std::string_view text) {
    std::string bytes;
    uint32_t bits = 0;
    int held = 0; // characters in the current group
    for (char character : text) {
        const bool isEnd = character == '=' && held >= 2;
        if (const size_t value = kBase64.find(character); value != kBase64.npos)
            bits |= uint32_t(value) << (18 - 6 * held++);
        if (!isEnd && held < 4) continue;
        for (int i = 0; i < held - 1; ++i) bytes += char(bits >> (16 - 8 * i));
        if (isEnd) break;
        bits = held = 0;
    }
    return bytes;
}

} // namespace kivo::common
