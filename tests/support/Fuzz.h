#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// The functions that a fuzz target (NAME.fuzz.cpp) provides. The driver first runs every seed unchanged, then mutations
// of the seeds, for KIVO_FUZZ_SECONDS (default: 2). Any crash or sanitizer report fails the test. The input that caused
// it is saved as fuzz-failure.bin in the current folder.

// Returns small valid inputs. Their mutations reach deeper than random bytes.
std::vector<std::string> FuzzSeeds();

// Feeds one input to the reader under test.
void FuzzOne(std::span<const uint8_t> input);
