/*
 * Builds the heap blocks that SharedString objects share, from plain or formatted text.
 */
#include "engine/common/SharedString.h"

#include "engine/framework/Format.h"

#include <cstdio>
#include <cstring>

namespace kivo::common {

SharedString::StringData::StringData(std::string_view text) { Copy(text); }

SharedString::StringData::StringData(const char *format, va_list arguments) {
    char buffer[kMaxFormatted + 1];
    int length = sys::FormatInto(buffer, sizeof buffer, format, arguments);
    if (length > 0 && length <= kMaxFormatted) Copy({buffer, size_t(length)});
}

SharedString::StringData::~StringData() {
    // An empty text still points to the static kEmpty, which must not be deleted.
    if (length_ > 0) delete[] text_;
}

void SharedString::StringData::Copy(std::string_view text) {
    if (text.empty()) return;
    char *copy = new char[text.size() + 1];
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = '\0';
    text_ = copy;
    length_ = int32_t(text.size());
}

void SharedString::Format(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The new text is complete before Hold releases the old one, because the arguments may point
    // into it. Hold takes over the first reference, so no AddRef is needed.
    auto *formatted = new StringData(format, arguments);
    va_end(arguments);
    Hold(formatted);
}

} // namespace kivo::common
