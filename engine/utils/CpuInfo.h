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
    uint32_t features = 0; // Feature bits

    // Reads the processor's data at the first call. If the processor does not support this, the fields keep their
    // defaults.
    static const CpuInfo &Get();
};

// Returns the product name of a processor. Everything newer than the Pentium 4 is "Unknown".
std::string_view FindCpuName(std::string_view vendor, int family, int model);

} // namespace kivo::utils
