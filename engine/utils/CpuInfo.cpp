/*
 * Reads the vendor, model numbers and features of an x86 processor with the cpuid instruction and
 * looks up its product name in a table. Get runs Identify at its first call and then returns the
 * same stored result. On other architectures, Identify returns the defaults.
 */
#include "engine/utils/CpuInfo.h"

#include <cstring>

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#endif

namespace kivo::utils {

namespace {

// Matches one vendor and family and a range of models that includes both ends.
struct CpuName {
    std::string_view vendor;
    int family; // -1 matches any
    int firstModel;
    int lastModel;
    std::string_view name;
};

constexpr int kAnyModel = 0xFF;
// The first match wins, so a narrower range must precede one that overlaps it. Models in a gap,
// such as AMD family 5 model 4, stay "Unknown".
constexpr CpuName kNames[] = {
    {"AuthenticAMD", 4, 0, kAnyModel, "AMD Am486"},
    {"AuthenticAMD", 5, 0, 3, "AMD K5"},
    {"AuthenticAMD", 5, 6, 7, "AMD K6"},
    {"AuthenticAMD", 5, 8, 8, "AMD K6-2"},
    {"AuthenticAMD", 5, 9, 15, "AMD K6-3"},
    {"AuthenticAMD", 6, 0, kAnyModel, "AMD ATHLON"},
    {"GenuineIntel", 4, 0, 1, "Intel 486DX"},
    {"GenuineIntel", 4, 2, 2, "Intel 486SX"},
    {"GenuineIntel", 4, 3, 3, "Intel 486DX2"},
    {"GenuineIntel", 4, 4, 4, "Intel 486SL"},
    {"GenuineIntel", 4, 5, 5, "Intel 486SX2"},
    {"GenuineIntel", 4, 7, 7, "Intel 486DX2E"},
    {"GenuineIntel", 4, 8, 8, "Intel 486DX4"},
    {"GenuineIntel", 5, 1, 3, "Intel Pentium"},
    {"GenuineIntel", 5, 4, 4, "Intel Pentium-MMX"},
    {"GenuineIntel", 6, 1, 1, "Intel Pentium-Pro"},
    {"GenuineIntel", 6, 3, 3, "Intel Pentium-II"},
    {"GenuineIntel", 6, 5, 5, "Intel Pentium-II"},
    {"GenuineIntel", 6, 6, 6, "Intel Celeron"},
    {"GenuineIntel", 6, 7, 8, "Intel Pentium-III"},
    {"GenuineIntel", 6, 10, 10, "Intel Pentium-III"},
    {"GenuineIntel", 15, 0, 4, "Intel Pentium-4"},
    {"CyrixInstead", -1, 0, kAnyModel, "Cyrix"},
    {"CentaurHauls", -1, 0, kAnyModel, "Centaur"},
};

#if defined(__x86_64__) || defined(__i386__)
CpuInfo Identify() {
    CpuInfo info;
    unsigned a, b, c, d;
    if (!__get_cpuid(0, &a, &b, &c, &d)) return info;
    // The instruction returns the text in the order b, d, c: "Genu", "ineI", "ntel". The 13th byte
    // stays 0 and ends the string.
    std::memcpy(info.vendor, &b, 4);
    std::memcpy(info.vendor + 4, &d, 4);
    std::memcpy(info.vendor + 8, &c, 4);
    __get_cpuid(1, &a, &b, &c, &d);
    // For example, 0x306A9 gives stepping 9, family 6 and model 10; the extension below adds 3 <<
    // 4, which makes model 58.
    info.stepping = a & 15;
    info.family = a >> 8 & 15;
    info.model = a >> 4 & 15;
    // Newer processors extend both numbers with more bits.
    if (info.family == 6 || info.family == 15) info.model += (a >> 16 & 15) << 4;
    // Must follow the model's extension, which tests the family before this addition.
    if (info.family == 15) info.family += a >> 20 & 0xFF;
    info.features = (d >> 23 & 1) * CpuInfo::MMX | (d >> 25 & 1) * CpuInfo::SSE | (d >> 26 & 1) * CpuInfo::SSE2;
    // Asks for an extended function that older processors lack; the flag then stays unset.
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) info.features |= (d >> 31) * CpuInfo::Amd3DNow;
    info.name = FindCpuName(info.vendor, info.family, info.model);
    return info;
}
#else
CpuInfo Identify() { return {}; }
#endif

} // namespace

std::string_view FindCpuName(std::string_view vendor, int family, int model) {
    for (const CpuName &cpu : kNames) {
        if (cpu.vendor == vendor && (cpu.family == family || cpu.family < 0) && model >= cpu.firstModel &&
            model <= cpu.lastModel)
            return cpu.name;
    }
    return "Unknown";
}

const CpuInfo &CpuInfo::Get() {
    // The language runs this initialization once, even if several threads arrive together.
    static const CpuInfo info = Identify();
    return info;
}

} // namespace kivo::utils
