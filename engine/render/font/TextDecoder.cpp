#include "engine/render/font/TextDecoder.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace kivo::render {
namespace {

using foundation::Encoding;
using foundation::EncodingConverter;

bool IsWide(Encoding encoding) { return encoding >= Encoding::Utf16 && encoding <= Encoding::Ucs4; }

bool IsAscii(std::string_view text) { return std::reduce(text.begin(), text.end(), 0, std::bit_or()) >> 7 == 0; }

// Answers the number of characters.
size_t Convert(std::string_view text, Encoding encoding, std::u16string &out) {
    static auto *const converters = new std::unique_ptr<EncodingConverter>[size_t(Encoding::Cp936) + 1];
    std::unique_ptr<EncodingConverter> &converter = converters[size_t(encoding)];
    if (!converter) converter = std::make_unique<EncodingConverter>(encoding, Encoding::Ucs2);
    if (!converter->IsOpen()) return 0;
    converter->Reset();
    foundation::ConvertStatus status;
    return converter->Convert(text.data(), text.size(), out.data(), out.size() * 2, status) / 2;
}

} // namespace

std::u16string_view DecodeText(std::string_view text, Encoding encoding) {
    if (text.empty() || encoding < Encoding::Ascii || encoding > Encoding::Cp936) return {};
    static auto &characters = *new std::u16string;
    if (characters.size() < text.size()) characters.resize(text.size());
    size_t count = text.size();
    if (encoding == Encoding::Ucs2)
        std::memcpy(characters.data(), text.data(), (count /= 2) * 2);
    else if (!IsWide(encoding) && IsAscii(text)) // as most are, and the converter is slow
        std::ranges::copy(text, characters.begin());
    else
        count = Convert(text, encoding, characters);
    const std::u16string_view all(characters.data(), count);
    return all.substr(0, all.find(u'\0'));
}

std::string_view CutText(std::string_view text, size_t length, Encoding encoding) {
    constexpr size_t longestCharacter = 4;
    for (size_t less = 0; text.size() > length && less < std::min(longestCharacter, length); ++less)
        if (!DecodeText(text.substr(0, length - less), encoding).empty()) return text.substr(0, length - less);
    return text.substr(0, length);
}

} // namespace kivo::render
