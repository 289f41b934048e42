#include "engine/script/GbkText.h"

#include "engine/framework/EncodingConverter.h"

#include <deque>

namespace kivo::python {

const char *ToGbk(const char *text) {
    static auto &texts = *new std::deque<std::string>;
    foundation::ConvertText(text, foundation::Encoding::Utf8, foundation::Encoding::Gbk, texts.emplace_back());
    return texts.back().c_str();
}

} // namespace kivo::python
