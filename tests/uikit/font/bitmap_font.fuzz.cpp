#include "tests/support/Fuzz.h"
#include "tests/support/uikit/KitFiles.h"
#include "uikit/font/FontFNT.h"

std::vector<std::string> FuzzSeeds() {
    const kivo::tests::BitmapFontFile font{
        20, {"a b.png", "c.png"}, {{97, 4, 8, 8, 8, -1, 6, 10, 0}, {65535, 0, 0, 0, 0, 0, 0, 9, 1}}, {{97, 98, -2}}};
    return {font.Bytes(), "\xEF\xBB\xBF"
                          "common lineHeight=2147483647\npage file=\"\nchar id=1.5 x= =\n"};
}

void FuzzOne(std::span<const uint8_t> input) {
    if (auto parsed =
            cocos2d::BMFontConfiguration::parse({reinterpret_cast<const char *>(input.data()), input.size()}, "fuzz"))
        cocos2d::FontFNT(std::move(*parsed)).getKerning(97, 98);
}
