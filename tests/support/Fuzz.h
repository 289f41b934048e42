#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// What a fuzz target (NAME.fuzz.cpp) provides. The driver runs every seed as it is, then mutations of
// the seeds for KIVO_FUZZ_SECONDS (2 without it). Any crash or sanitizer report fails the test; the
// input that caused it lies in fuzz-failure.bin in the current folder.

// Small valid inputs; mutations of them reach deeper than random bytes do.
std::vector<std::string> FuzzSeeds();

// Feeds one input to the reader under test.
void FuzzOne(std::span<const uint8_t> input);
