#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Information about the machine and its processes. It is collected at the first call.
namespace kivo::sys {

struct CpuInfo {
    uint32_t processorCount; // logical processors
    bool bigEndian;
    float mhz;        // 0 if unknown
    std::string name; // empty if unknown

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

    // Returns the full paths of the running programs, except those that this user may not access.
    void GetProcessList(std::vector<std::string> &programs);
    uint64_t GetProcessMemoryUsed();   // resident bytes of this process; 0 if unknown
    uint64_t GetTotalPhysicalMemory(); // bytes
};

const std::string &GetDeviceManufacturer();
const std::string &GetDeviceModel();

// Returns the English description of an error number (errno). Copies it to `buffer`, and cuts it to `size` bytes
// including the final zero. Without a buffer, uses one that belongs to the thread and is valid until the next call.
// Returns the buffer that was used.
char *FormatSystemError(int32_t code, char *buffer = nullptr, size_t size = 0);

} // namespace kivo::sys
