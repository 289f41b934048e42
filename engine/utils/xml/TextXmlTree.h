#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <tinyxml.h>

namespace kivo::utils {

// A TinyXML document for text from outside. The parser recurses for each nested element. This class stops it with an
// error before the stack overflows, after some hundred levels. It also rejects text without a root element, and
// elements with thousands of attributes, which would take the parser seconds.
class TextXmlTree : public TiXmlDocument {
public:
    static constexpr size_t kMaxAttributes = 4096; // of one element

    // If this returns false, ErrorDesc(), ErrorRow(), and ErrorCol() describe the error.
    bool ParseText(std::string_view text);

    // Parses the text again, this time with the row of each element and attribute.
    std::unique_ptr<TextXmlTree> ParseRows() const;

    using TiXmlDocument::ToDocument;
    // The parser calls this at the start of every element, so the stack is checked here.
    const TiXmlDocument *ToDocument() const override;

private:
    bool ParseCopy(std::string_view text, int tabSize); // 0: without positions

    std::string source_;
    std::string *text_ = nullptr; // while parsing
    uintptr_t stackStart_ = 0;
};

} // namespace kivo::utils
