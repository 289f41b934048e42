#pragma once

#include "platform/SharedBlock.h"

#include <cstdint>
#include <string_view>

namespace kivo::game {

// The shared block in which the client tells the crash reporter what it has to know. It begins with a header of 32-bit
// numbers, unsigned and little-endian; texts follow it, and the header has their offsets from the start of the block.
// The block is there until its writer ends. Works in a crash handler.
class CrashHandover {
public:
    static constexpr char kBlockName[] = "FaultpostMem";
    static constexpr char kEventName[] = "Local\\FaultpostEvent"; // the client's process id follows
    static constexpr uint32_t kBlockSize = 10 << 20;
    static constexpr uint32_t kHeaderSize = 212;

    // Offsets of the header's fields. What no client writes stays 0: the parts of an invalid-parameter report (36 to
    // 48), the module table (76), and further ranges of memory for the dump (80 to 211).
    enum class Field : uint32_t {
        HeaderSize = 0,
        FreeOffset = 4, // where the next text goes
        DumpType = 8,
        Version = 12,
        ProcessId = 16,
        ThreadId = 20,          // of the one that failed
        ExceptionPointers = 24, // address in the client
        Kind = 28,
        ExceptionCode = 32, // of CrashKind::Unhandled
        FloatingPointCode = 52,
        DumpLibrary = 56, // texts from here on
        DumpFile = 60,
        LogFile = 64,
        PlayerInfo = 68,
        RecentLines = 72,
        ModuleTable = 76, // a length and so many bytes
    };

    // False when a client that crashed at the same time has the block, or there is no room for it.
    bool Create();
    void Set(Field field, uint32_t value);
    // Its length with the final zero, the text, and the zero. What no longer fits is cut.
    void Append(Field field, std::string_view text);

private:
    uint32_t Get(Field field) const;

    platform::SharedBlock block_;
    uint8_t *bytes_ = nullptr;
};

} // namespace kivo::game
