#include "engine/script/GbkText.h"

#include "engine/framework/EncodingConverter.h"

#include <algorithm>
#include <deque>

namespace kivo::python {

const char *ToGbk(const char *text) {
    if (!text || std::ranges::all_of(std::string_view(text), [](char c) { return uint8_t(c) < 0x80; })) return text;
    static auto &texts = *new std::deque<std::string>;
    foundation::ConvertText(text, foundation::Encoding::Utf8, foundation::Encoding::Gbk, texts.emplace_back());
    return texts.back().c_str();
}

} // namespace kivo::python
