// Sends any commands of a performance viewer to the real charts.
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/PerfSocketSender.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace std::literals;

std::vector<std::string> FuzzSeeds() { return {"\0120001\1\0010008Update 5\0010006GPU -1\00300017\0140002\0x"s}; }

void FuzzOne(std::span<const uint8_t> input) {
    static const utils::Utils services;
    while (const size_t used = utils::RunViewerCommand(input, &services)) input = input.subspan(used);
}
