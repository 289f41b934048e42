#include "tests/support/Fuzz.h"
#include "tests/uikit/loader/LayoutFuzzing.h"

std::vector<std::string> FuzzSeeds() {
    return {
        kivo::tests::kLayoutWithEverything,
        R"({nodeTree: {classname: "CircleListView", x: -1e38, y: inf, direction: 200, itemsMargin: -5, /* c */ children: [
                {classname: "Text", text: "\u00e9\n", rich: true, fontSize: 0x1p3}, {classname: "Widget", tag: null}]}})"};
}

// The seed refers to "nested.json", so with this name it contains itself.
void FuzzOne(std::span<const uint8_t> input) { cocos2d::fuzzLayout("nested.json", input); }
