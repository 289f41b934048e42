#pragma once

#include "engine/framework/EncodingConverter.h"

namespace kivo::render {

// The 16-bit characters of a string, up to the first zero; none when it is not valid in its encoding. They last until
// the next call. Main thread; allocates only to grow.
std::u16string_view DecodeText(std::string_view text, foundation::Encoding encoding);

// The first bytes of a string, without a character that the cut would break.
std::string_view CutText(std::string_view text, size_t length, foundation::Encoding encoding);

} // namespace kivo::render
