#pragma once

#include <string>
#include <string_view>

// Converts bytes to printable text, and back. The Decode functions skip characters that are not in their alphabet.
namespace kivo::common {

enum class LetterCase { Lower, Upper };

int HexDigitValue(char digit); // -1 for other characters
std::string EncodeHex(std::string_view bytes, LetterCase letters);
std::string DecodeHex(std::string_view text); // ignores an incomplete pair at the end

// As in RFC 4648: the standard alphabet, padded with "=", on one line.
std::string EncodeBase64(std::string_view bytes);
// Padding ends the text. An incomplete group at the end is ignored unless it is padded.
std::string DecodeBase64(std::string_view text);

// For values in a URL. Replaces every byte except ASCII letters and digits with "%" and two digits.
std::string EncodePercent(std::string_view text);
// For a complete URL. Only replaces spaces and control characters.
std::string EncodeBlanks(std::string_view address);

// Returns the MD5 digest (RFC 1321) as 32 digits. For names, and for peers that require it. Not secure.
std::string Md5Hex(std::string_view bytes, LetterCase letters = LetterCase::Lower);

} // namespace kivo::common
