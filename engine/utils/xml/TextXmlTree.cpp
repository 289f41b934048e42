#include "engine/utils/xml/TextXmlTree.h"

#include "engine/framework/Utf16.h"

#include <algorithm>

namespace kivo::utils {

namespace {

constexpr uintptr_t kMaxStack = 256 * 1024; // bytes; threads have at least a few times as much
// If the text ends with an incomplete character, the parser reads up to this many bytes past the end.
constexpr size_t kPadding = 4;
constexpr int kTabSize = 4;

// The stack grows downwards.
uintptr_t StackPosition() { return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)); }

// Counts the equals signs in each tag, outside of quotes. It is hard to predict where the parser ends a comment or a
// declaration, so every "<name" counts as the start of a tag. If several tags are open in the same kind of quotes, only
// the one with the most equals signs matters.
bool HasTooManyAttributes(std::string_view text) {
    if (text.size() / sizeof("a=") <= TextXmlTree::kMaxAttributes) return false; // too short for that many
    size_t unquoted = 0, inSingle = 0, inDouble = 0; // equals signs until there are too many; 0: no open tag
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

// Returns the encoding for references such as &#252;. The parser only uses UTF-8 if it is told to. Text in another
// encoding, such as GBK, contains bytes that are not valid UTF-8.
TiXmlEncoding FindEncoding(std::string_view text) {
    const bool isMarked = text.starts_with("\uFEFF"); // the parser detects this mark itself, and saves it again
    std::u16string ignored;
    const bool isUtf8 = !isMarked && text.find("&#") != text.npos && sys::Utf8ToUtf16(text, ignored);
    return isUtf8 ? TIXML_ENCODING_UTF8 : TIXML_ENCODING_UNKNOWN;
}

} // namespace

bool TextXmlTree::ParseText(std::string_view text) {
    if (HasTooManyAttributes(text)) {
        SetError(TIXML_ERROR_READING_ATTRIBUTES, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
        return false;
    }
    // Parse without rows and columns first. Counting them takes 10 % of the time, and is only needed for messages.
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
    // Clearing the text is the only way to stop the parser cleanly on all levels.
    if (text_ && stackStart_ - StackPosition() > kMaxStack) std::fill(text_->begin(), text_->end(), '\0');
    return this;
}

} // namespace kivo::utils
