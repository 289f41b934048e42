#include "lanternplay/util/PlayerText.h"

#include "engine/common/ByteText.h"
#include "engine/framework/EncodingConverter.h"
#include "platform/Files.h"

#include <cctype>

namespace kivo::lanternplay {

using foundation::Encoding;

static constexpr const char *kSeparators = "\\/";

std::string GetDirPart(std::string_view path) { return std::string(path.substr(0, path.find_last_of(kSeparators))); }

std::string GetFileNamePart(std::string_view path) {
    return std::string(path.substr(path.find_last_of(kSeparators) + 1));
}

std::string GetFileTitle(std::string_view path) {
    const std::string name = GetFileNamePart(path);
    return name.substr(0, name.rfind('.'));
}

std::string GetProgramDir() { return GetDirPart(platform::ProgramPath()); }

std::u16string Utf8ToWide(std::string_view text) {
    std::string bytes;
    ConvertText(text, Encoding::Utf8, Encoding::Utf16, bytes);
    std::u16string wide(bytes.size() / 2, 0);
    std::memcpy(wide.data(), bytes.data(), wide.size() * 2);
    return wide;
}

std::string WideToNarrow(std::u16string_view text) {
    std::string narrow;
    ConvertText({reinterpret_cast<const char *>(text.data()), text.size() * 2}, Encoding::Utf16, Encoding::Utf8,
                narrow);
    return narrow;
}

std::vector<std::string> SplitString(std::string_view delimiter, std::string_view text) {
    std::vector<std::string> pieces;
    for (size_t end; !delimiter.empty() && (end = text.find(delimiter)) != text.npos;) {
        pieces.emplace_back(text.substr(0, end));
        text.remove_prefix(end + delimiter.size());
    }
    if (!text.empty()) pieces.emplace_back(text);
    return pieces;
}

std::string TrimChars(std::string_view text, std::string_view set) {
    const size_t first = text.find_first_not_of(set);
    return first == text.npos ? "" : std::string(text.substr(first, text.find_last_not_of(set) + 1 - first));
}

TextMap ParseQuery(std::string_view url) {
    TextMap query;
    const size_t mark = url.rfind('?');
    if (mark == url.npos) return query;
    for (const std::string &piece : SplitString("&", url.substr(mark + 1))) {
        const size_t equals = piece.find('=');
        query[piece.substr(0, equals)] = equals == piece.npos ? "" : piece.substr(equals + 1);
    }
    return query;
}

std::string GetMapValue(const TextMap &map, const std::string &key, const std::string &otherwise) {
    const auto found = map.find(key);
    return found == map.end() ? otherwise : found->second;
}

std::string UrlEncode(std::string_view text) {
    std::string encoded;
    for (const unsigned char byte : text)
        encoded += std::isalnum(byte) ? std::string(1, char(byte)) : Format("%%%02X", byte);
    return encoded;
}

std::string Base64Decode(std::string_view text) {
    std::string symbols(text);
    std::erase_if(symbols, [](unsigned char byte) { return !std::isalnum(byte) && byte != '+' && byte != '/'; });
    const size_t rest = symbols.size() % 4;
    return common::DecodeBase64(symbols.append(rest > 1 ? 4 - rest : 0, '='));
}

} // namespace kivo::lanternplay
