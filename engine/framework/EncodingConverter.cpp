/*
 * Converts text between encodings with iconv, and derives the system's encoding from the locale
 * variables. A converter owns one iconv descriptor for its lifetime, and Convert can be told to
 * skip invalid characters instead of stopping at them. ConvertText wraps this for whole strings,
 * while the factory hands out converters only if they could be opened.
 */
#include "engine/framework/EncodingConverter.h"

#include "engine/framework/Text.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <iconv.h>
#include <iterator>

namespace kivo::foundation {
namespace {

struct EncodingFacts {
    const char *name;   // for iconv
    size_t unit;        // bytes
    uint8_t firstTrail; // lowest second byte of a two-byte character; 0 if there are none
};
// Indexed by the numeric value of Encoding, so the order of the rows must match that of the
// enumeration.
constexpr EncodingFacts kEncodings[] = {
    {"ASCII", 1, 0},   {"ISO-8859-1", 1, 0}, {"UTF-8", 1, 0},     {"UTF-16LE", 2, 0}, {"UTF-32LE", 4, 0},
    {"UCS-2LE", 2, 0}, {"UCS-4LE", 4, 0},    {"EUC-CN", 1, 0xA1}, {"GBK", 1, 0x40},   {"CP936", 1, 0x40},
};

const EncodingFacts *FactsOf(Encoding encoding) {
    size_t number = size_t(encoding);
    // Values outside the table give null, which OpenConversion treats as unsupported.
    return number < std::size(kEncodings) ? &kEncodings[number] : nullptr;
}

void *OpenConversion(Encoding from, Encoding to) {
    const EncodingFacts *source = FactsOf(from), *target = FactsOf(to);
    if (!source || !target) return nullptr;
    // iconv_open expects the target first. Its error value -1 is turned into null, which is what
    // the destructor tests for.
    iconv_t descriptor = iconv_open(target->name, source->name);
    return descriptor == iconv_t(-1) ? nullptr : descriptor;
}

// Returns how many bytes to skip after an invalid character. A two-byte character is skipped as a whole, because its
// second byte would start another wrong character.
size_t GetInvalidSize(Encoding encoding, const char *input, size_t left) {
    const EncodingFacts &facts = *FactsOf(encoding);
    // In GBK, 0x81 0x20 is not a pair, because 0x20 is below 0x40. Only the first byte is skipped
    // and the space survives.
    bool isPair = facts.firstTrail && left > 1 && uint8_t(input[0]) > 0x80 && uint8_t(input[1]) >= facts.firstTrail;
    // The limit keeps the caller from moving past the end when less than a whole unit is left.
    return std::min(left, isPair ? 2 : facts.unit);
}

} // namespace

EncodingConverter::EncodingConverter(Encoding from, Encoding to) : descriptor_(OpenConversion(from, to)), from_(from) {}

EncodingConverter::~EncodingConverter() {
    if (descriptor_) iconv_close(descriptor_);
}

// Returns the number of bytes written, or 0 on failure. Empty input also gives 0, so only the
// status tells success from failure.
size_t EncodingConverter::Convert(const void *input, size_t inputSize, void *output, size_t capacity,
                                  ConvertStatus &status) {
    char *in = const_cast<char *>(static_cast<const char *>(input)); // iconv only changes the pointer
    char *out = static_cast<char *>(output);
    int error = 0;
    // iconv advances both pointers and reduces both sizes itself. After an invalid character has
    // been skipped, the next round therefore continues behind the output written so far.
    while (iconv(descriptor_, &in, &inputSize, &out, &capacity) == size_t(-1)) {
        error = errno;
        // Only invalid characters are skipped. A full output or a character cut off at the end of
        // the input (EINVAL) ends the conversion even when discarding is enabled.
        if (!discardInvalid_ || error != EILSEQ) break;
        size_t refused = GetInvalidSize(from_, in, inputSize);
        in += refused;
        inputSize -= refused;
        error = 0;
    }
    if (error == 0) {
        status = {ConvertStatus::Done, nullptr, out};
        return size_t(out - static_cast<char *>(output));
    }
    bool isInvalid = error == EILSEQ || error == EINVAL;
    status = {error == E2BIG ? ConvertStatus::OutputFull
              : isInvalid    ? ConvertStatus::InvalidInput
                             : ConvertStatus::OtherError,
              in, out};
    // Output from before the error may already be in the buffer. The pointers in the status show
    // how far both sides got.
    return 0;
}

// Returns the descriptor to its initial shift state, so that the next text does not depend on the
// previous one.
void EncodingConverter::Reset() { iconv(descriptor_, nullptr, nullptr, nullptr, nullptr); }

// The output is only changed on success. Text with equal encodings is copied without checking
// whether it is valid.
bool ConvertText(std::string_view text, Encoding from, Encoding to, std::string &output) {
    if (from == to) {
        output = text;
        return true;
    }
    EncodingConverter converter(from, to);
    if (!converter.IsOpen()) return false;
    std::string converted(text.size() * 4, '\0'); // no encoding needs more than four bytes for one input byte
    ConvertStatus status;
    converted.resize(converter.Convert(text.data(), text.size(), converted.data(), converted.size(), status));
    if (status.code != ConvertStatus::Done) return false;
    output = std::move(converted);
    return true;
}

} // namespace kivo::foundation

namespace kivo::sys {

using foundation::Encoding;
using foundation::EncodingConverter;

TextConverterFactory &TextConverterFactory::Instance() {
    static TextConverterFactory factory;
    return factory;
}

// Null means either that no conversion is needed or that it is not supported. The caller has to
// compare the encodings to tell which.
std::shared_ptr<EncodingConverter> TextConverterFactory::Create(Encoding from, Encoding to) {
    if (from == to) return nullptr;
    auto converter = std::make_shared<EncodingConverter>(from, to);
    return converter->IsOpen() ? converter : nullptr;
}

Encoding GetSystemEncoding() {
    // A locale looks like "language_COUNTRY.charset". The first variable that is set is used.
    for (const char *variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char *locale = std::getenv(variable);
        if (!locale || !*locale) continue;
        std::string charset = ToUpperCopy(locale);
        // "EN_US.UTF-8" becomes "UTF-8". Without a dot, npos + 1 wraps to 0, so nothing is erased
        // and a locale such as "C" is compared as a whole.
        charset.erase(0, charset.find('.') + 1);
        if (charset == "UTF-8" || charset == "UTF8") return Encoding::Utf8;
        if (charset == "GBK" || charset == "CP936") return Encoding::Cp936;
        // A variable that is set ends the search even if its charset is not known here. With
        // LC_ALL=C, a LANG of "en_US.UTF-8" is not looked at, and the result is Latin1.
        break;
    }
    return Encoding::Latin1;
}

} // namespace kivo::sys
