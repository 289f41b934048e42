#include "engine/framework/EncodingConverter.h"
#include "tests/support/Fuzz.h"

#include <cstdlib>

using namespace kivo::foundation;

std::vector<std::string> FuzzSeeds() { return {"\x82\u4E2D\u6587 text", "\x58\xD6\xD0\xCE\xC4 text"}; }

// The first byte chooses the encodings, the rest is text. With invalid characters left out, every text that does not
// end within a character is converted to its end. For iconv a character of UTF-8 has up to six bytes.
void FuzzOne(std::span<const uint8_t> input) {
    if (input.empty()) return;
    auto converter =
        kivo::sys::TextConverterFactory::Instance().Create(Encoding(input[0] & 15), Encoding(input[0] >> 4));
    if (!converter) return;
    converter->SetDiscardInvalid(true);
    std::string output(input.size() * 4, '\0');
    ConvertStatus status;
    size_t size = converter->Convert(input.data() + 1, input.size() - 1, output.data(), output.size(), status);
    bool atEnd = status.code == ConvertStatus::Done ||
                 (status.code == ConvertStatus::InvalidInput &&
                  reinterpret_cast<const char *>(input.data() + input.size()) - status.inputReached < 6);
    if (!atEnd || size > output.size()) std::abort();
}
