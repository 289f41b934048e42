/*
 * Checks what the process learns about its processor, system, memory and running programs, and the
 * texts for system errors. Values that differ between machines are compared with bounds or with
 * each other instead of fixed numbers.
 */
#include "engine/framework/SystemInfo.h"

#include "engine/framework/Path.h"

#include <gmock/gmock.h>

#include <cerrno>
#include <memory>

namespace kivo::sys {
namespace {

TEST(SystemInfo, DescribesTheProcessor) {
    const CpuInfo &cpu = CpuInfo::Instance();
    EXPECT_GE(cpu.processorCount, 1u);
    EXPECT_FALSE(cpu.bigEndian);
    EXPECT_FALSE(cpu.name.starts_with(' '));
#ifdef __x86_64__
    // A name and a clock rate are required on x86-64 only; other processors may leave them out.
    EXPECT_FALSE(cpu.name.empty());
    EXPECT_GT(cpu.mhz, 100);
#endif
}

TEST(SystemInfo, DescribesTheOperatingSystem) {
    const OsInfo &os = OsInfo::Instance();
    EXPECT_EQ(os.name, "Linux");
    EXPECT_GE(os.major, 3u);
    EXPECT_THAT(os.versionText, testing::StartsWith(std::to_string(os.major) + "." + std::to_string(os.minor) + "."));
}

TEST(SystemInfo, MeasuresMemory) {
    MemoryInfo &memory = MemoryInfo::Instance();
    uint64_t before = memory.GetProcessMemoryUsed();
    // 64 MiB, of which the count must show at least 32 MiB.
    constexpr size_t kBlock = 64 << 20;
    auto block = std::make_unique<char[]>(kBlock); // filled with zeros, so all of it is in use
    // The system's count is less exact with more cores.
    EXPECT_GE(memory.GetProcessMemoryUsed(), before + kBlock / 2);
    EXPECT_GT(memory.GetTotalPhysicalMemory(), memory.GetProcessMemoryUsed());
}

TEST(SystemInfo, ListsRunningPrograms) {
    std::vector<std::string> programs{"old"};
    MemoryInfo::Instance().GetProcessList(programs);
    // The test's own program is certainly running, so its path must be listed.
    EXPECT_THAT(programs, testing::Contains(framework::GetExecutablePath().ToString()));
    EXPECT_THAT(programs, testing::Not(testing::Contains("old")));
}

TEST(SystemInfo, FormatsErrors) {
    EXPECT_STREQ(FormatSystemError(ENOENT), "No such file or directory");
    // Room for seven characters and the final zero, so the text is cut after "No such".
    char buffer[8];
    EXPECT_EQ(FormatSystemError(ENOENT, buffer, sizeof buffer), buffer);
    EXPECT_STREQ(buffer, "No such");
}

} // namespace
} // namespace kivo::sys
