#include "engine/fx/CheckCode.h"

namespace kivo::fx {
namespace {

constexpr char kDigits[] = "0123456789ABCDEF";

int DigitValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
    if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
    return -1;
}

} // namespace

bool ParseCheckCode(std::string_view text, CheckCode *code) {
    CheckCode parsed;
    if (text.size() < 2 * parsed.size()) return false;
    for (size_t i = 0; i < parsed.size(); ++i) {
        int high = DigitValue(text[2 * i]), low = DigitValue(text[2 * i + 1]);
        if (high < 0 || low < 0) return false;
        parsed[i] = uint8_t(high << 4 | low);
    }
    *code = parsed;
    return true;
}

std::string FormatCheckCode(const CheckCode &code) {
    std::string text;
    for (uint8_t byte : code) {
        text += kDigits[byte >> 4];
        text += kDigits[byte & 15];
    }
    return text;
}

} // namespace kivo::fx
