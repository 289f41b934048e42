#include "platform/AddressSpace.h"

#include "platform/minidump/DumpedProcess.h"

#include <fstream>
#include <set>
#include <string>

namespace platform {

static std::vector<MemoryRegion> ReadRegions(const minidump::DumpedProcess &process) {
    using Kind = MemoryRegion::Kind;
    std::set<std::string> images;
    minidump::Mapping mapping;
    for (minidump::MappingReader mappings(process); mappings.Next(mapping);)
        if (mapping.isExecutable) images.insert(mapping.path);
    std::vector<MemoryRegion> regions;
    for (minidump::MappingReader mappings(process); mappings.Next(mapping) && mapping.start <= kMaxAddress;) {
        const Kind kind = !*mapping.path ? Kind::Private : images.contains(mapping.path) ? Kind::Image : Kind::Mapped;
        regions.push_back(
            {mapping.start, mapping.end - mapping.start, kind, mapping.isReadable || mapping.isExecutable});
    }
    return regions;
}

AddressSpace ReadAddressSpace(int process) {
    AddressSpace space{ReadRegions(minidump::DumpedProcess(process))};
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);) { // "VmRSS:     1234 kB"
        const uint64_t bytes = std::strtoull(line.c_str() + line.find(':') + 1, nullptr, 10) << 10;
        if (line.starts_with("VmRSS:")) space.workingSet = bytes;
        if (line.starts_with("RssAnon:") || line.starts_with("VmSwap:")) space.privateUsage += bytes;
    }
    return space;
}

} // namespace platform
