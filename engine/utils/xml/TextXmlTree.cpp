#include "engine/utils/xml/TextXmlTree.h"

#include <algorithm>

namespace kivo::utils {

namespace {

constexpr uintptr_t kMaxStack = 256 * 1024; // bytes; threads have at least a few times as much
// A cut-off character at the end lets the parser step over the end of the text by up to so many bytes.
constexpr size_t kPadding = 4;

// The stack grows downwards.
uintptr_t StackPosition() { return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)); }

} // namespace

bool TextXmlTree::ParseText(std::string_view text) {
    std::string copy;
    copy.reserve(text.size() + kPadding);
    copy.append(text).append(kPadding, '\0');
    text_ = &copy;
    stackStart_ = StackPosition();
    Parse(copy.c_str(), nullptr, TIXML_ENCODING_UNKNOWN);
    text_ = nullptr;
    return !Error();
}

const TiXmlDocument *TextXmlTree::ToDocument() const {
    // An empty text is the one thing that ends the parser on all levels in order.
    if (text_ && stackStart_ - StackPosition() > kMaxStack) std::fill(text_->begin(), text_->end(), '\0');
    return this;
}

} // namespace kivo::utils
