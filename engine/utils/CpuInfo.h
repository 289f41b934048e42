#pragma once

#include <cstdint>
#include <string_view>

namespace kivo::utils {

struct CpuInfo {
    enum Feature : uint32_t { MMX = 1, SSE = 2, SSE2 = 4, Amd3DNow = 8 };

    char vendor[13] = ""; // "GenuineIntel"
    std::string_view name = "Unknown";
    int family = 0;
    int model = 0;
    int stepping = 0;
    uint32_t features = 0; // of Feature

    // Asks the processor once. A processor that has no such answers leaves the record as it is made.
    static const CpuInfo &Get();
};

// The name under which a processor was sold; "Unknown" for all that came after the Pentium 4.
std::string_view FindCpuName(std::string_view vendor, int family, int model);

} // namespace kivo::utils
