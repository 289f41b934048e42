#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <tinyxml.h>

namespace kivo::utils {

// TinyXML's document for text from outside. The parser calls itself for each nested element; here it stops, with an
// error, before that takes up the stack (after some hundred levels). It also refuses an element with thousands of
// attributes, which takes the parser seconds, and a text without a root.
class TextXmlTree : public TiXmlDocument {
public:
    static constexpr size_t kMaxAttributes = 4096; // of one element

    // False: ErrorDesc(), ErrorRow() and ErrorCol() tell why.
    bool ParseText(std::string_view text);

    // The same once more, with the row of each element and attribute.
    std::unique_ptr<TextXmlTree> ParseRows() const;

    using TiXmlDocument::ToDocument;
    // The parser asks for it at the start of every element.
    const TiXmlDocument *ToDocument() const override;

private:
    bool ParseCopy(std::string_view text, int tabSize); // 0: without positions

    std::string source_;
    std::string *text_ = nullptr; // while parsing
    uintptr_t stackStart_ = 0;
};

} // namespace kivo::utils
