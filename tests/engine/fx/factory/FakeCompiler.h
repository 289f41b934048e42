#pragma once

#include "tests/engine/fx/support/FxTestSupport.h"

namespace kivo::fx::test {

// What the compiler of this program makes of a source: nothing, an effect that it says was cut short, or, of any other
// text, test::MakeRichEffect.
constexpr char kBrokenSource[] = "broken", kCutSource[] = "cut";
inline int compiledSources = 0;

} // namespace kivo::fx::test
