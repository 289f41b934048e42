#pragma once

#include "engine/framework/EncodingConverter.h"
#include "engine/script/Value.h"

namespace kivo::python {

// Text from a script: a string, whose encoding is a separate argument, or a unicode object, which does not need one.
// May contain zero bytes, as the wide encodings do.
struct EncodedText {
    std::string bytes;
    bool isUnicode = false;

    foundation::Encoding GetEncoding(foundation::Encoding encoding) const {
        return isUnicode ? foundation::Encoding::Utf8 : encoding;
    }
};
template <>
struct Value<EncodedText> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, EncodedText>;
    static EncodedText Read(PyObject *value, const char *error) {
        return {Value<std::string>::Read(value, error), bool(PyUnicode_Check(value))};
    }
};

} // namespace kivo::python
