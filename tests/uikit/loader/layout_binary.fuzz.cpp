/*
 * Fuzzes the layout loader under the name "layout.csb", starting from one compiled layout.
 */
#include "tests/support/Fuzz.h"
#include "tests/uikit/loader/LayoutFuzzing.h"

std::vector<std::string> FuzzSeeds() { return {kivo::tests::CompiledLayout(kivo::tests::kLayoutWithEverything)}; }

void FuzzOne(std::span<const uint8_t> input) { cocos2d::fuzzLayout("layout.csb", input); }
