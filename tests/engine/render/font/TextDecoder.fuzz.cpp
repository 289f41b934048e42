// Scripts and servers can send strings in any encoding, and truncated at any byte.
#include "engine/render/font/TextDecoder.h"
#include "tests/support/Fuzz.h"

#include <cstdlib>

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    return {"More than eight letters\n", "Grüße, 黑体 😀", "\xba\xda\xcc\xe5", {"A\0\xe9\0\0\0B\0", 8}};
}

void FuzzOne(std::span<const uint8_t> input) {
    const std::string_view text(reinterpret_cast<const char *>(input.data()), input.size());
    for (int32_t number = -1; number <= 10; ++number) {
        const auto encoding = foundation::Encoding(number);
        const std::u16string whole(render::DecodeText(text, encoding));
        const std::u16string_view cut = render::DecodeText(render::CutText(text, text.size() / 2, encoding), encoding);
        if (whole.size() > text.size() || (!whole.empty() && !whole.starts_with(cut))) std::abort();
    }
}
