#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace kivo::foundation {

// Scripts and fonts know the encodings by these numbers. Units of more than a byte are little-endian.
enum class Encoding : int32_t { Ascii, Latin1, Utf8, Utf16, Utf32, Ucs2, Ucs4, EucCn, Gbk, Cp936 };

struct ConvertStatus {
    enum Code : int32_t { Done = 0, OutputFull = 1, InvalidInput = 2, OtherError = 4 };

    Code code;
    const char *inputReached; // the first byte not converted; null when all are
    char *outputReached;      // past the last byte written
};

// Converts texts from one encoding to another. It keeps a shift state between calls and serves one thread at a time.
class EncodingConverter {
public:
    EncodingConverter(Encoding from, Encoding to);
    ~EncodingConverter();
    EncodingConverter(const EncodingConverter &) = delete;
    EncodingConverter &operator=(const EncodingConverter &) = delete;

    bool IsOpen() const { return descriptor_ != nullptr; } // false when there is no way between the two

    // Returns the bytes written; 0 on any failure, though what was converted before it stands in the output. An
    // incomplete character at the end of the input is invalid.
    size_t Convert(const void *input, size_t inputSize, void *output, size_t capacity, ConvertStatus &status);
    void Reset();

    // While set, characters that are invalid or have no counterpart are left out and stop nothing.
    void SetDiscardInvalid(bool discard) { discardInvalid_ = discard; }
    bool GetDiscardInvalid() const { return discardInvalid_; }

private:
    void *descriptor_;
    Encoding from_;
    bool discardInvalid_ = false;
};

// A whole text in one go; false, with `output` unchanged, when part of it cannot be converted.
bool ConvertText(std::string_view text, Encoding from, Encoding to, std::string &output);

} // namespace kivo::foundation

namespace kivo::sys {

class TextConverterFactory {
public:
    static TextConverterFactory &Instance();

    // Empty when both are the same or there is no way between them.
    std::shared_ptr<foundation::EncodingConverter> Create(foundation::Encoding from, foundation::Encoding to);
};

// What the user's environment says that texts are written in: CP936, UTF-8 or, for all else, ISO-8859-1.
foundation::Encoding GetSystemEncoding();

} // namespace kivo::sys
