#pragma once

#include "engine/utils/xml/BXmlValue.h"

#include <string_view>

namespace kivo::utils {

// A reference to a value in a document: text, or a typed value of the binary encoding.
class XmlValue {
public:
    XmlValue() = default; // no value
    // `text` ends with a zero byte.
    explicit XmlValue(std::string_view text) : text_(text) {}
    explicit XmlValue(bxml::BXmlValue typed) : typed_(typed) {}

    explicit operator bool() const { return text_.data() || typed_; }
    // Whether its text has no characters.
    bool IsEmpty() const {
        bool isEmpty = true;
        ReadText([&](std::string_view piece) { isEmpty &= piece.empty(); });
        return isEmpty;
    }

    // Reads text like common::ReadNumber, and bools as "true" and "false" in any letter case. False if the value cannot
    // be converted.
    common::ValueRead Read(bool &out) const;
    template <class Number>
    common::ValueRead Read(Number &out) const {
        return typed_ ? typed_.Read(out) : common::ReadNumber(text_, out);
    }
    template <class Add>
    bool ReadText(Add &&add) const {
        if (text_.data()) add(text_);
        return text_.data() || typed_.ReadText(add);
    }
    size_t ReadArray(std::span<float> out) const { return typed_.ReadArray(out); }

    // Returns the text in the document. Null for a typed value.
    const char *GetText() const { return text_.data(); }
    bxml::BXmlValue GetTyped() const { return typed_; }

private:
    std::string_view text_;
    bxml::BXmlValue typed_;
};

} // namespace kivo::utils
