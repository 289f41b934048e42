#pragma once

#include "platform/SharedBlock.h"

#include <cstdint>
#include <string_view>

namespace kivo::game {

// Shared memory in which the client passes information to the crash reporter. It begins with a header of unsigned
// little-endian 32-bit numbers. Texts follow, and the header contains their offsets from the start of the block. The
// block exists until the client ends. Safe to use in a crash handler.
class CrashHandover {
public:
    static constexpr char kBlockName[] = "FaultpostMem";
    static constexpr char kEventName[] = "Local\\FaultpostEvent"; // the client's process id follows
    static constexpr uint32_t kBlockSize = 10 << 20;
    static constexpr uint32_t kHeaderSize = 212;

    // Offsets of the fields in the header. Some fields are always 0, because no client writes them: the parts of an
    // invalid-parameter report (36 to 48), the module table (76), and additional memory ranges for the dump (80 to
    // 211).
    enum class Field : uint32_t {
        HeaderSize = 0,
        FreeOffset = 4, // offset for the next text
        DumpType = 8,
        Version = 12,
        ProcessId = 16,
        ThreadId = 20,          // the thread that has crashed
        ExceptionPointers = 24, // address in the client
        Kind = 28,
        ExceptionCode = 32, // for CrashKind::Unhandled
        FloatingPointCode = 52,
        DumpLibrary = 56, // texts from here on
        DumpFile = 60,
        LogFile = 64,
        PlayerInfo = 68,
        RecentLines = 72,
        ModuleTable = 76, // a length, followed by the data
    };

    // Returns false if another client that crashed at the same time uses the block, or if there is not enough memory.
    bool Create();
    void Set(Field field, uint32_t value);
    // Appends the text's length (including the final zero), the text, and the zero. Text that does not fit is cut.
    void Append(Field field, std::string_view text);

private:
    uint32_t Get(Field field) const;

    platform::SharedBlock block_;
    uint8_t *bytes_ = nullptr;
};

} // namespace kivo::game
