#pragma once

#include "platform/Minidump.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace kivo::faultpost {

// A copy of the data that a crashed client has written to its shared memory block, see engine/common/CrashHandover.h.
struct Handover {
    // Returns nothing if an offset or a size points outside the block.
    static std::optional<Handover> Read(std::span<const uint8_t> block);
    // Closes the block before it returns, because the next client that crashes needs it.
    static std::optional<Handover> Fetch();

    platform::FailedProcess client;
    uint32_t dumpType;
    uint32_t exceptionCode;
    std::string dumpFile;
    std::string logFile;
    std::string commandLine; // arguments for the report: URL, project, and info string
    std::string recentLines;
    std::string moduleTable;
};

} // namespace kivo::faultpost
