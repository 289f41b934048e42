#include "engine/utils/xml/TextXmlTree.h"

#include <algorithm>

namespace kivo::utils {

namespace {

constexpr uintptr_t kMaxStack = 256 * 1024; // bytes; threads have at least a few times as much
// A cut-off character at the end lets the parser step over the end of the text by up to so many bytes.
constexpr size_t kPadding = 4;
constexpr int kTabSize = 4;

// The stack grows downwards.
uintptr_t StackPosition() { return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)); }

// Counts the signs of equality in each tag, outside of quotes.
bool HasCrowdedElement(std::string_view text) {
    if (text.size() / sizeof("a=") <= TextXmlTree::kMaxAttributes) return false; // too short for so many
    auto skipTo = [&](std::string_view end) { text.remove_prefix(std::min(text.find(end), text.size())); };
    for (skipTo("<"); !text.empty(); skipTo("<")) {
        if (text.starts_with("<!") || text.starts_with("<?")) {
            skipTo(text.starts_with("<!--") ? "-->" : text.starts_with("<![CDATA[") ? "]]>" : ">");
            continue;
        }
        size_t attributes = 0;
        char quote = 0;
        for (; !text.empty() && (quote || text[0] != '>'); text.remove_prefix(1)) {
            if (text[0] == quote)
                quote = 0;
            else if (!quote && (text[0] == '"' || text[0] == '\''))
                quote = text[0];
            else if (!quote && text[0] == '=' && ++attributes > TextXmlTree::kMaxAttributes)
                return true;
        }
    }
    return false;
}

} // namespace

bool TextXmlTree::ParseText(std::string_view text) {
    if (HasCrowdedElement(text)) {
        SetError(TIXML_ERROR_READING_ATTRIBUTES, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
        return false;
    }
    // Counting rows and columns is a tenth of the parser's work, and only an error has use for them.
    if (ParseCopy(text, 0)) return true;
    Clear();
    return ParseCopy(text, kTabSize);
}

bool TextXmlTree::ParseCopy(std::string_view text, int tabSize) {
    SetTabSize(tabSize);
    std::string copy;
    copy.reserve(text.size() + kPadding);
    copy.append(text).append(kPadding, '\0');
    text_ = &copy;
    stackStart_ = StackPosition();
    Parse(copy.c_str(), nullptr, TIXML_ENCODING_UNKNOWN);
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
