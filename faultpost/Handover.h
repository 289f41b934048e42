#pragma once

#include "platform/Minidump.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace kivo::faultpost {

// A copy of what a crashed client has left in its shared block (engine/common/CrashHandover.h).
struct Handover {
    // Nothing when an offset or a length leads out of the block.
    static std::optional<Handover> Read(std::span<const uint8_t> block);
    // The block is closed again when this returns: the next client that crashes wants it.
    static std::optional<Handover> Fetch();

    platform::FailedProcess client;
    uint32_t dumpType;
    uint32_t exceptionCode;
    std::string dumpFile;
    std::string logFile;
    std::string commandLine; // of the report: address, project and info string
    std::string recentLines;
    std::string moduleTable;
};

} // namespace kivo::faultpost
