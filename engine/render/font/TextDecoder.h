#pragma once

#include "engine/framework/EncodingConverter.h"

namespace kivo::render {

// Returns the 16-bit characters of a string, up to the first zero. Empty if the string is not valid in its encoding.
// The result is valid until the next call. Main thread only. Allocates only when its buffer has to grow.
std::u16string_view DecodeText(std::string_view text, foundation::Encoding encoding);

// Returns at most `length` bytes of a string, without splitting a character.
std::string_view CutText(std::string_view text, size_t length, foundation::Encoding encoding);

} // namespace kivo::render
