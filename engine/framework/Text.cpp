#include "engine/framework/Text.h"

#include <algorithm>
#include <bitset>

namespace kivo::sys {
namespace {

constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";

bool SameLetter(char a, char b) { return ToUpper(a) == ToUpper(b); }

} // namespace

char ToLower(char character) { return character >= 'A' && character <= 'Z' ? char(character + 'a' - 'A') : character; }
char ToUpper(char character) { return character >= 'a' && character <= 'z' ? char(character + 'A' - 'a') : character; }

void ToLower(std::string &text) {
    for (char &character : text) character = ToLower(character);
}
void ToLower(char *text) {
    for (; *text; ++text) *text = ToLower(*text);
}
void ToUpper(std::string &text) {
    for (char &character : text) character = ToUpper(character);
}
void ToUpper(char *text) {
    for (; *text; ++text) *text = ToUpper(*text);
}
std::string ToLowerCopy(std::string_view text) {
    std::string copy(text);
    ToLower(copy);
    return copy;
}
std::string ToUpperCopy(std::string_view text) {
    std::string copy(text);
    ToUpper(copy);
    return copy;
}

void Trim(std::string &text) { text = TrimCopy(text); }
std::string TrimCopy(std::string_view text) {
    size_t begin = text.find_first_not_of(kWhiteSpace);
    if (begin == text.npos) return {};
    return std::string(text.substr(begin, text.find_last_not_of(kWhiteSpace) + 1 - begin));
}

bool Equals(std::string_view a, std::string_view b) { return a == b; }
bool EqualsNoCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, SameLetter); }
bool StartsWith(std::string_view text, std::string_view prefix) { return text.starts_with(prefix); }
bool StartsWithNoCase(std::string_view text, std::string_view prefix) {
    return EqualsNoCase(text.substr(0, prefix.size()), prefix);
}
bool EndsWith(std::string_view text, std::string_view suffix) { return text.ends_with(suffix); }
bool EndsWithNoCase(std::string_view text, std::string_view suffix) {
    return text.size() >= suffix.size() && EqualsNoCase(text.substr(text.size() - suffix.size()), suffix);
}

bool IsMisspelled(std::string_view word, std::string_view known) {
    if (EqualsNoCase(word, known)) return word != known;
    const auto same = size_t(std::ranges::mismatch(word, known).in1 - word.begin());
    word.remove_prefix(same), known.remove_prefix(same);
    while (!word.empty() && !known.empty() && word.back() == known.back())
        word.remove_suffix(1), known.remove_suffix(1);
    const bool areSwapped = word.size() == 2 && known.size() == 2 && word[0] == known[1] && word[1] == known[0];
    return areSwapped || std::max(word.size(), known.size()) == 1;
}

void ReplaceAll(std::string &text, std::string_view search, std::string_view replacement) {
    text = ReplaceAllCopy(text, search, replacement);
}

std::string ReplaceAllCopy(std::string_view text, std::string_view search, std::string_view replacement) {
    std::string result;
    size_t from = 0;
    if (!search.empty()) {
        for (size_t at; (at = text.find(search, from)) != text.npos; from = at + search.size()) {
            result += text.substr(from, at - from);
            result += replacement;
        }
    }
    return result += text.substr(from);
}

void ReplaceAllRescan(std::string &text, std::string_view search, std::string_view replacement) {
    if (replacement.find(search) != replacement.npos) return ReplaceAll(text, search, replacement);
    for (size_t at = 0; (at = text.find(search, at)) != text.npos;) text.replace(at, search.size(), replacement);
}

void Split(std::vector<std::string> &pieces, std::string_view text, std::string_view separator) {
    std::vector<std::string> all;
    pieces.clear();
    if (!SplitStringBy(text, separator, all)) return;
    std::string rest = std::move(all.back());
    all.pop_back();
    std::erase(all, "");
    if (all.empty()) return;
    pieces = std::move(all);
    pieces.push_back(std::move(rest));
}

bool SplitString(std::string_view text, std::string_view delimiters, std::vector<std::string> &pieces) {
    pieces.clear();
    if (text.empty() || delimiters.empty()) return false;
    std::bitset<128> ends;
    for (unsigned char delimiter : delimiters) {
        if (delimiter >= ends.size()) return false;
        ends.set(delimiter);
    }
    size_t from = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        unsigned char character = static_cast<unsigned char>(text[at]);
        if (character >= ends.size() || !ends[character]) continue;
        pieces.emplace_back(text.substr(from, at - from));
        from = at + 1;
    }
    pieces.emplace_back(text.substr(from));
    return true;
}

bool SplitStringBy(std::string_view text, std::string_view separator, std::vector<std::string> &pieces) {
    pieces.clear();
    if (text.empty() || separator.empty()) return false;
    size_t from = 0;
    for (size_t at; (at = text.find(separator, from)) != text.npos; from = at + separator.size())
        pieces.emplace_back(text.substr(from, at - from));
    pieces.emplace_back(text.substr(from));
    return true;
}

std::vector<std::string> SplitPieces(std::string_view text, std::string_view separator) {
    std::vector<std::string> pieces;
    SplitStringBy(text, separator, pieces);
    if (!pieces.empty() && pieces.back().empty()) pieces.pop_back();
    return pieces;
}

std::shared_ptr<std::string> MakeSharedString(size_t count, char character) {
    return std::make_shared<std::string>(count, character);
}
std::shared_ptr<std::string> MakeSharedString(const char *text) { return std::make_shared<std::string>(text); }

} // namespace kivo::sys
