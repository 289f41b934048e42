#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Small helpers on byte texts. Letters and white space are those of ASCII: the locale stays "C", so bytes of 128 and
// above pass unchanged.
namespace kivo::sys {

char ToLower(char character);
char ToUpper(char character);
void ToLower(std::string &text);
void ToLower(char *text);
void ToUpper(std::string &text);
void ToUpper(char *text);
std::string ToLowerCopy(std::string_view text);
std::string ToUpperCopy(std::string_view text);

void Trim(std::string &text); // white space at both ends
std::string TrimCopy(std::string_view text);

bool Equals(std::string_view a, std::string_view b);
bool EqualsNoCase(std::string_view a, std::string_view b);
bool StartsWith(std::string_view text, std::string_view prefix);
bool StartsWithNoCase(std::string_view text, std::string_view prefix);
bool EndsWith(std::string_view text, std::string_view suffix);
bool EndsWithNoCase(std::string_view text, std::string_view suffix);

// Whether the word is the known one but for a slip: in capitals, or in one letter that is missing, added, another, or
// in its neighbour's place.
bool IsMisspelt(std::string_view word, std::string_view known);

// Every occurrence from the left; what was put in is not searched again. An empty search text changes nothing.
void ReplaceAll(std::string &text, std::string_view search, std::string_view replacement);
std::string ReplaceAllCopy(std::string_view text, std::string_view search, std::string_view replacement);
// The search goes on from the start of what was put in, so that "aa" by "a" turns "aaa" into "a". A replacement that
// holds the search text is put in once, as ReplaceAll does.
void ReplaceAllRescan(std::string &text, std::string_view search, std::string_view replacement);

// The pieces before each separator that are not empty, then the rest as it is. No piece before a separator, no rest:
// "abc" and ",a" give nothing at a comma, "a,,b," gives "a", "b" and "".
void Split(std::vector<std::string> &pieces, std::string_view text, std::string_view separator);
// Every piece, empty ones too, at any one of the delimiter characters. False when text or delimiters are empty or a
// delimiter is not ASCII.
bool SplitString(std::string_view text, std::string_view delimiters, std::vector<std::string> &pieces);
// The same at a separator text.
bool SplitStringBy(std::string_view text, std::string_view separator, std::vector<std::string> &pieces);
// The same, but for an empty piece behind the last separator.
std::vector<std::string> SplitPieces(std::string_view text, std::string_view separator);

std::shared_ptr<std::string> MakeSharedString(size_t count, char character);
std::shared_ptr<std::string> MakeSharedString(const char *text);

} // namespace kivo::sys
