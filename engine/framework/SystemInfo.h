#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Facts about the machine and its programs. Each is gathered on its first use.
namespace kivo::sys {

struct CpuInfo {
    uint32_t processorCount; // logical ones
    bool bigEndian;
    float mhz;        // 0 when the system does not tell
    std::string name; // empty when the system does not tell

    static const CpuInfo &Instance();
};

struct OsInfo {
    int32_t kind; // always 0
    uint32_t major;
    uint32_t minor;
    uint32_t build;
    std::string versionText; // "major.minor.build"
    std::string name;

    static const OsInfo &Instance();
};

bool IsBigEndian();

class MemoryInfo {
public:
    static MemoryInfo &Instance();

    // Full paths of the running programs, without those that this user may not look at.
    void GetProcessList(std::vector<std::string> &programs);
    uint64_t GetProcessMemoryUsed();   // bytes of this process that lie in memory; 0 when it cannot be read
    uint64_t GetTotalPhysicalMemory(); // bytes
};

const std::string &GetDeviceManufacturer();
const std::string &GetDeviceModel();

// The system's text for an error number (errno), in English. Copied into the buffer, cut at `size` bytes with its
// terminator; without a buffer into one of the calling thread's own, valid until its next call. Returns the buffer
// used.
char *FormatSystemError(int32_t code, char *buffer = nullptr, size_t size = 0);

} // namespace kivo::sys
