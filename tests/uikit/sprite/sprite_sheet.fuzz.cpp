#include "tests/support/Fuzz.h"
#include "tests/support/uikit/KitFiles.h"
#include "uikit/file/PropertyList.h"
#include "uikit/sprite/SpriteSheet.h"

std::vector<std::string> FuzzSeeds() {
    return {kivo::tests::SheetFile{"a.png",
                                   {{"a", "{{0,0},{4,4}}"}, {"b", "{ {1.5, 2}, {3e2,4} }", true, "{-1,1}", "{8,8}"}}}
                .Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    const auto sheet = cocos2d::SpriteSheet::parse(
        cocos2d::parsePropertyList({reinterpret_cast<const char *>(input.data()), input.size()}, "fuzz").asValueMap(),
        "fuzz");
    if (!sheet) return;
    for (const auto &frame : sheet->frames)
        if (!(frame.rect.size.width >= 0 && std::isfinite(frame.rect.origin.x) && std::isfinite(frame.offset.y)))
            std::abort();
}
