#include "engine/render/font/TextDecoder.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Format.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace kivo::render {
namespace {

using foundation::Encoding;
using foundation::EncodingConverter;

bool IsWide(Encoding encoding) { return encoding >= Encoding::Utf16 && encoding <= Encoding::Ucs4; }

// Converts ASCII text, which is the same in all encodings that are not wide. False if the text has other characters.
bool WidenAscii(std::string_view text, char16_t *out) {
    using Bytes [[gnu::vector_size(8)]] = uint8_t;
    using Characters [[gnu::vector_size(16)]] = char16_t;
    uint64_t all = 0;
    for (; text.size() >= sizeof(Bytes); text.remove_prefix(sizeof(Bytes)), out += sizeof(Bytes)) {
        Bytes bytes;
        std::memcpy(&bytes, text.data(), sizeof bytes);
        all |= std::bit_cast<uint64_t>(bytes);
        const auto characters = __builtin_convertvector(bytes, Characters);
        std::memcpy(out, &characters, sizeof characters);
    }
    for (const char byte : text) all |= *out++ = uint8_t(byte);
    return (all & 0x8080808080808080) == 0;
}

// Returns the number of bytes written. 0 if the text is not valid, or has a character that `to` does not have.
size_t ConvertTo(Encoding to, std::string_view text, Encoding from, void *out, size_t capacity) {
    static auto *const converters = new std::array<std::unique_ptr<EncodingConverter>[2], size_t(Encoding::Cp936) + 1>;
    std::unique_ptr<EncodingConverter> &converter = (*converters)[size_t(from)][to == Encoding::Ucs2];
    if (!converter) converter = std::make_unique<EncodingConverter>(from, to);
    if (!converter->IsOpen()) return 0;
    converter->Reset();
    foundation::ConvertStatus status;
    return converter->Convert(text.data(), text.size(), out, capacity, status);
}

// Returns the number of characters. Characters beyond 16 bits, such as emojis, become U+FFFD, the replacement
// character.
size_t Convert(std::string_view text, Encoding encoding, std::u16string &out) {
    if (const size_t size = ConvertTo(Encoding::Ucs2, text, encoding, out.data(), out.size() * 2)) return size / 2;
    static auto &wide = *new std::u32string;
    if (wide.size() < text.size()) wide.resize(text.size());
    const size_t count = ConvertTo(Encoding::Utf32, text, encoding, wide.data(), wide.size() * 4) / 4;
    std::transform(wide.data(), wide.data() + count, out.data(),
                   [](char32_t code) { return code > 0xFFFF ? u'\xFFFD' : char16_t(code); });
    return count;
}

std::u16string_view Decode(std::string_view text, Encoding encoding) {
    if (text.empty() || encoding < Encoding::Ascii || encoding > Encoding::Cp936) return {};
    static auto &characters = *new std::u16string;
    if (characters.size() < text.size()) characters.resize(text.size());
    if (!IsWide(encoding)) {
        text = text.substr(0, text.find('\0'));
        return {characters.data(),
                WidenAscii(text, characters.data()) ? text.size() : Convert(text, encoding, characters)};
    }
    if (encoding == Encoding::Ucs2) std::memcpy(characters.data(), text.data(), text.size());
    const std::u16string_view all(characters.data(),
                                  encoding == Encoding::Ucs2 ? text.size() / 2 : Convert(text, encoding, characters));
    return all.substr(0, all.find(u'\0'));
}

} // namespace

std::u16string_view DecodeText(std::string_view text, Encoding encoding) {
    const std::u16string_view characters = Decode(text, encoding);
    if (characters.empty() && !text.empty() && text[0])
        common::LogErrorOnce(sys::Format("The string \"%s\" is not valid in its encoding, so it is not shown",
                                         std::string(text).c_str()));
    return characters;
}

std::string_view CutText(std::string_view text, size_t length, Encoding encoding) {
    constexpr size_t longestCharacter = 4;
    for (size_t less = 0; text.size() > length && less < std::min(longestCharacter, length); ++less)
        if (!Decode(text.substr(0, length - less), encoding).empty()) return text.substr(0, length - less);
    return text.substr(0, length);
}

} // namespace kivo::render
