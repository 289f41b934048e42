/*
 * Runs the cursor reader on mutated still and animated cursors, looking only for crashes.
 */
#include "CursorFiles.h"

#include "engine/toolkit/CursorFile.h"
#include "tests/support/Fuzz.h"

using namespace kivo::toolkit;

std::vector<std::string> FuzzSeeds() { return {TwoColorCursor(), AlphaCursor(), AnimatedCursor()}; }

void FuzzOne(std::span<const uint8_t> input) { ReadCursorFile(input); }
