#include "engine/utils/xml/TextXmlTree.h"

#include "engine/framework/Utf16.h"

#include <algorithm>

namespace kivo::utils {

namespace {

constexpr uintptr_t kMaxStack = 256 * 1024; // bytes; threads have at least a few times as much
// A cut-off character at the end lets the parser step over the end of the text by up to so many bytes.
constexpr size_t kPadding = 4;
constexpr int kTabSize = 4;

// The stack grows downwards.
uintptr_t StackPosition() { return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)); }

// Counts the signs of equality in each tag, outside of quotes. Where the parser takes a comment or a declaration to end
// is hard to foretell, so every "<name" counts as the start of a tag. Of the tags that are open in the same kind of
// quote only the fullest matters.
bool HasCrowdedElement(std::string_view text) {
    if (text.size() / sizeof("a=") <= TextXmlTree::kMaxAttributes) return false; // too short for so many
    size_t unquoted = 0, inSingle = 0, inDouble = 0; // how many more signs are too many; 0: no such tag
    for (size_t at = 0; at + 1 < text.size(); ++at) {
        switch (text[at]) {
        case '\'':
            std::swap(unquoted, inSingle);
            break;
        case '"':
            std::swap(unquoted, inDouble);
            break;
        case '>':
            unquoted = 0;
            break;
        case '<':
            if (!unquoted && text[at + 1] != '!' && text[at + 1] != '?') unquoted = TextXmlTree::kMaxAttributes + 1;
            break;
        case '=':
            if (unquoted && --unquoted == 0) return true;
        }
    }
    return false;
}

// What references such as &#252; become: the parser takes UTF-8 only where the text names it. A text in another
// encoding, such as GBK, has bytes that are none.
TiXmlEncoding FindEncoding(std::string_view text) {
    const bool isMarked = text.starts_with("\uFEFF"); // the parser sees that itself, and saves it again
    std::u16string ignored;
    const bool isUtf8 = !isMarked && text.find("&#") != text.npos && sys::Utf8ToUtf16(text, ignored);
    return isUtf8 ? TIXML_ENCODING_UTF8 : TIXML_ENCODING_UNKNOWN;
}

} // namespace

bool TextXmlTree::ParseText(std::string_view text) {
    if (HasCrowdedElement(text)) {
        SetError(TIXML_ERROR_READING_ATTRIBUTES, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
        return false;
    }
    // Counting rows and columns is a tenth of the parser's work, and only an error or a slip has use for them.
    if (ParseCopy(text, 0)) {
        source_ = text;
        return true;
    }
    Clear();
    return ParseCopy(text, kTabSize);
}

std::unique_ptr<TextXmlTree> TextXmlTree::ParseRows() const {
    auto tree = std::make_unique<TextXmlTree>();
    tree->ParseCopy(source_, kTabSize);
    return tree;
}

bool TextXmlTree::ParseCopy(std::string_view text, int tabSize) {
    SetTabSize(tabSize);
    std::string copy;
    copy.reserve(text.size() + kPadding);
    copy.append(text).append(kPadding, '\0');
    text_ = &copy;
    stackStart_ = StackPosition();
    Parse(copy.c_str(), nullptr, FindEncoding(text));
    text_ = nullptr;
    // The parser stops without an error at the first text outside of an element.
    if (!RootElement()) SetError(TIXML_ERROR_DOCUMENT_EMPTY, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
    return !Error();
}

const TiXmlDocument *TextXmlTree::ToDocument() const {
    // An empty text is the one thing that ends the parser on all levels in order.
    if (text_ && stackStart_ - StackPosition() > kMaxStack) std::fill(text_->begin(), text_->end(), '\0');
    return this;
}

} // namespace kivo::utils
