// Reads the shared block of a crashed client, and the same bytes as the command line that such a block can contain.
#include "faultpost/Handover.h"
#include "engine/common/ByteWriter.h"
#include "platform/CommandLine.h"
#include "tests/support/Fuzz.h"

std::vector<std::string> FuzzSeeds() {
    kivo::common::ByteWriter block;
    block.WriteZeros(80);
    for (size_t field = 60; field < 80; field += 4) block.Overwrite<uint32_t>(field, 80);
    const std::string line = R"("http://host/a" tamo "uid:1,a:\"b\\"" c")";
    block.Write<uint32_t>(uint32_t(line.size()));
    return {block.Bytes() + line, line};
}

void FuzzOne(std::span<const uint8_t> input) {
    kivo::faultpost::Handover::Read(input);
    platform::SplitCommandLine({reinterpret_cast<const char *>(input.data()), input.size()});
}
