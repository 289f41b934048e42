#pragma once

#include <string>
#include <string_view>

// Bytes as printable text, and back. The readers skip every character outside their alphabet.
namespace kivo::common {

enum class LetterCase { Lower, Upper };

int HexDigitValue(char digit); // -1 for another character
std::string EncodeHex(std::string_view bytes, LetterCase letters);
std::string DecodeHex(std::string_view text); // a last digit without its partner is dropped

// RFC 4648: the standard alphabet, padded with "=", in one line.
std::string EncodeBase64(std::string_view bytes);
// Padding ends the text; a last group that is neither whole nor padded is dropped.
std::string DecodeBase64(std::string_view text);

// For a value in an address: every byte but ASCII letters and digits as "%" and two digits.
std::string EncodePercent(std::string_view text);
// For an address that is complete but for blanks and control characters in it.
std::string EncodeBlanks(std::string_view address);

// The digest of RFC 1321 in 32 digits. For names and for peers that ask for it: it keeps no secret.
std::string Md5Hex(std::string_view bytes, LetterCase letters = LetterCase::Lower);

} // namespace kivo::common
