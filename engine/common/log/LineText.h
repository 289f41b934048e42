#pragma once

#include "engine/framework/Format.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace kivo::common {

// The text of one log line. It is formatted on the stack, and cut after 4095 characters.
class LineText {
public:
    LineText(const char *format, va_list arguments) { Append(format, arguments); }
    LineText(std::string_view start, const char *format, va_list arguments) {
        std::memcpy(text_, start.data(), start.size());
        length_ = start.size();
        Append(format, arguments);
    }

    std::string_view View() const { return {text_, length_}; }
    const char *CStr() const { return text_; }

private:
    static constexpr size_t kCapacity = 4096;

    void Append(const char *format, va_list arguments) {
        int wanted = sys::FormatInto(text_ + length_, kCapacity - length_, format, arguments);
        if (wanted > 0) length_ = std::min(length_ + size_t(wanted), kCapacity - 1);
        text_[length_] = 0;
    }

    size_t length_ = 0;
    char text_[kCapacity];
};

} // namespace kivo::common
