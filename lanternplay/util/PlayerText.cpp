/*
 * Small text helpers for paths, UTF conversion, trimming, URL queries and Base64, which keep no
 * state and return new values.
 */
#include "lanternplay/util/PlayerText.h"

#include "engine/common/ByteText.h"
#include "engine/framework/Path.h"
#include "engine/framework/Utf16.h"

#include <cctype>

namespace kivo::lanternplay {

std::string GetFileTitle(std::string_view path) { return framework::WithoutExtension(framework::FileNameOf(path)); }

std::string GetProgramDir() { return framework::GetExecutableDir().ToString(); }

std::u16string Utf8ToWide(std::string_view text) {
    std::u16string wide;
    sys::Utf8ToUtf16(text, wide);
    return wide;
}

std::string WideToNarrow(std::u16string_view text) {
    std::string narrow;
    sys::Utf16ToUtf8(text, narrow);
    return narrow;
}

std::string TrimChars(std::string_view text, std::string_view set) {
    const size_t first = text.find_first_not_of(set);
    // If all characters are in the set, or there are none, the result is empty. Trimming spaces
    // from "  ab " finds 2 and 3, so the length is 3 + 1 - 2 = 2.
    return first == text.npos ? "" : std::string(text.substr(first, text.find_last_not_of(set) + 1 - first));
}

NamedValues ParseQuery(std::string_view url) {
    NamedValues query;
    const size_t mark = url.rfind('?');
    if (mark == url.npos) return query;
    // Only the first '=' separates, so "a=1&b&c=2=3" gives a: "1", b: "" and c: "2=3".
    for (const std::string &piece : SplitPieces(url.substr(mark + 1), "&")) {
        const size_t equals = piece.find('=');
        query[piece.substr(0, equals)] = equals == piece.npos ? "" : piece.substr(equals + 1);
    }
    return query;
}

std::string GetMapValue(const NamedValues &map, const std::string &key, const std::string &otherwise) {
    const auto found = map.find(key);
    // A key with an empty value counts as found, so `otherwise` is not used for it.
    return found == map.end() ? otherwise : found->second;
}

std::string Base64Decode(std::string_view text) {
    std::string symbols(text);
    std::erase_if(symbols, [](unsigned char byte) { return !std::isalnum(byte) && byte != '+' && byte != '/'; });
    // Restores the padding that the filter removed: "Zg" becomes "Zg==", and three leftover
    // symbols get one '='. A single leftover symbol has only 6 bits, too few for a byte, and gets
    // none.
    const size_t rest = symbols.size() % 4;
    return common::DecodeBase64(symbols.append(rest > 1 ? 4 - rest : 0, '='));
}

} // namespace kivo::lanternplay
