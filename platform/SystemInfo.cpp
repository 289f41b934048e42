#include "platform/SystemInfo.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sched.h>
#include <sstream>
#include <sys/utsname.h>
#include <thread>
#include <unistd.h>

namespace platform {
namespace fs = std::filesystem;

ProcessorFacts ReadProcessorFacts() {
    // Each line is "key<tabs>: value". The first processor stands for all.
    ProcessorFacts facts;
    cpu_set_t allowed;
    const bool isKnown = sched_getaffinity(0, sizeof allowed, &allowed) == 0;
    facts.count = isKnown ? unsigned(CPU_COUNT(&allowed)) : std::thread::hardware_concurrency();
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line) && !line.empty();) {
        size_t colon = line.find(':');
        std::string value = colon == line.npos ? "" : line.substr(colon + 1);
        if (line.starts_with("model name")) facts.name = value;
        if (line.starts_with("cpu MHz")) std::istringstream(value) >> facts.mhz; // in any locale
    }
    return facts;
}

SystemVersion ReadSystemVersion() {
    SystemVersion version;
    utsname names;
    if (uname(&names) == 0) {
        version.name = names.sysname;
        std::sscanf(names.release, "%u.%u.%u", &version.major, &version.minor, &version.build);
    }
    return version;
}

uint64_t ResidentMemory() {
    uint64_t all = 0, resident = 0; // in pages
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * uint64_t(sysconf(_SC_PAGESIZE));
}

uint64_t InstalledMemory() { return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)); }

std::vector<std::string> RunningPrograms() {
    std::vector<std::string> programs;
    std::error_code error;
    for (fs::directory_iterator entry("/proc", error); entry != fs::directory_iterator(); entry.increment(error)) {
        if (entry->path().filename().string().find_first_not_of("0123456789") != std::string::npos) continue;
        std::error_code unreadable;
        fs::path program = fs::read_symlink(entry->path() / "exe", unreadable);
        if (!program.empty()) programs.push_back(program.string());
    }
    return programs;
}

} // namespace platform
