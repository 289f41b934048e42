#include "engine/framework/SystemInfo.h"

#include "engine/framework/Text.h"
#include "platform/SystemInfo.h"

#include <bit>
#include <cstdio>
#include <system_error>

namespace kivo::sys {

const CpuInfo &CpuInfo::Instance() {
    static const CpuInfo info = [] {
        platform::ProcessorFacts facts = platform::ReadProcessorFacts();
        return CpuInfo{facts.count, IsBigEndian(), float(facts.mhz), TrimCopy(facts.name)};
    }();
    return info;
}

const OsInfo &OsInfo::Instance() {
    static const OsInfo info = [] {
        platform::SystemVersion version = platform::ReadSystemVersion();
        std::string text =
            std::to_string(version.major) + '.' + std::to_string(version.minor) + '.' + std::to_string(version.build);
        return OsInfo{0, version.major, version.minor, version.build, text, version.name};
    }();
    return info;
}

bool IsBigEndian() { return std::endian::native == std::endian::big; }

MemoryInfo &MemoryInfo::Instance() {
    static MemoryInfo info;
    return info;
}

void MemoryInfo::GetProcessList(std::vector<std::string> &programs) { programs = platform::RunningPrograms(); }
uint64_t MemoryInfo::GetProcessMemoryUsed() { return platform::ResidentMemory(); }
uint64_t MemoryInfo::GetTotalPhysicalMemory() { return platform::InstalledMemory(); }

const std::string &GetDeviceManufacturer() {
    static const std::string manufacturer = "pc";
    return manufacturer;
}
const std::string &GetDeviceModel() {
    static const std::string model = "pc";
    return model;
}

char *FormatSystemError(int32_t code, char *buffer, size_t size) {
    thread_local char own[1024];
    if (!buffer) {
        buffer = own;
        size = sizeof own;
    }
    std::snprintf(buffer, size, "%s", std::generic_category().message(code).c_str());
    return buffer;
}

} // namespace kivo::sys
