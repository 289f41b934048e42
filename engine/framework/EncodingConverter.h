#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace kivo::foundation {

// Scripts and fonts use these values. Encodings with larger units are little-endian.
enum class Encoding : int32_t { Ascii, Latin1, Utf8, Utf16, Utf32, Ucs2, Ucs4, EucCn, Gbk, Cp936 };

struct ConvertStatus {
    enum Code : int32_t { Done = 0, OutputFull = 1, InvalidInput = 2, OtherError = 4 };

    Code code;
    const char *inputReached; // the first byte that was not converted, or null
    char *outputReached;      // the end of the output
};

// Converts text between two encodings. It keeps a shift state between calls, so it is not thread-safe.
class EncodingConverter {
public:
    EncodingConverter(Encoding from, Encoding to);
    ~EncodingConverter();
    EncodingConverter(const EncodingConverter &) = delete;
    EncodingConverter &operator=(const EncodingConverter &) = delete;

    bool IsOpen() const { return descriptor_ != nullptr; } // false if this conversion is not supported

    // Returns the number of bytes written, or 0 on any failure. In that case, the output still contains the text before
    // the error. An incomplete character at the end of the input is invalid.
    size_t Convert(const void *input, size_t inputSize, void *output, size_t capacity, ConvertStatus &status);
    void Reset();

    // If set, characters that are invalid or do not exist in the target encoding are skipped. Otherwise they stop the
    // conversion.
    void SetDiscardInvalid(bool discard) { discardInvalid_ = discard; }
    bool GetDiscardInvalid() const { return discardInvalid_; }

private:
    void *descriptor_;
    Encoding from_;
    bool discardInvalid_ = false;
};

// Converts a whole text. If a part of it cannot be converted, returns false and does not change `output`.
bool ConvertText(std::string_view text, Encoding from, Encoding to, std::string &output);

} // namespace kivo::foundation

namespace kivo::sys {

class TextConverterFactory {
public:
    static TextConverterFactory &Instance();

    // Returns null if both encodings are the same, or if the conversion is not supported.
    std::shared_ptr<foundation::EncodingConverter> Create(foundation::Encoding from, foundation::Encoding to);
};

// The encoding for text in the user's environment: CP936, UTF-8, or in all other cases ISO-8859-1.
foundation::Encoding GetSystemEncoding();

} // namespace kivo::sys
