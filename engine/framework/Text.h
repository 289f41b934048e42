#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Functions for byte strings. They only change ASCII letters and white space. The locale is always "C", so bytes from
// 128 on do not change.
namespace kivo::sys {

char ToLower(char character);
char ToUpper(char character);
void ToLower(std::string &text);
void ToLower(char *text);
void ToUpper(std::string &text);
void ToUpper(char *text);
std::string ToLowerCopy(std::string_view text);
std::string ToUpperCopy(std::string_view text);

void Trim(std::string &text); // removes white space at both ends
std::string TrimCopy(std::string_view text);

bool Equals(std::string_view a, std::string_view b);
bool EqualsNoCase(std::string_view a, std::string_view b);
bool StartsWith(std::string_view text, std::string_view prefix);
bool StartsWithNoCase(std::string_view text, std::string_view prefix);
bool EndsWith(std::string_view text, std::string_view suffix);
bool EndsWithNoCase(std::string_view text, std::string_view suffix);

// Whether the word is almost the known word. It may differ in case, or in one letter that is missing, added, wrong, or
// swapped with its neighbor.
bool IsMisspelled(std::string_view word, std::string_view known);

// Replaces all occurrences from left to right. Does not search the replacements. Does nothing if `search` is empty.
void ReplaceAll(std::string &text, std::string_view search, std::string_view replacement);
std::string ReplaceAllCopy(std::string_view text, std::string_view search, std::string_view replacement);
// After each replacement, continues the search at its start. So replacing "aa" with "a" changes "aaa" to "a". If the
// replacement contains the search text, this works like ReplaceAll.
void ReplaceAllRescan(std::string &text, std::string_view search, std::string_view replacement);

// Returns the pieces before each separator, except empty ones, and then the remaining text unchanged. If there are no
// pieces before a separator, returns nothing. Examples with a comma: "abc" and ",a" give nothing, "a,,b," gives "a",
// "b", and "".
void Split(std::vector<std::string> &pieces, std::string_view text, std::string_view separator);
// Splits the text at each of the delimiter characters. Includes empty pieces. Returns false if the text or the
// delimiters are empty, or if a delimiter is not ASCII.
bool SplitString(std::string_view text, std::string_view delimiters, std::vector<std::string> &pieces);
// The same with a string as separator.
bool SplitStringBy(std::string_view text, std::string_view separator, std::vector<std::string> &pieces);
// The same, but without an empty piece after the last separator.
std::vector<std::string> SplitPieces(std::string_view text, std::string_view separator);

std::shared_ptr<std::string> MakeSharedString(size_t count, char character);
std::shared_ptr<std::string> MakeSharedString(const char *text);

} // namespace kivo::sys
