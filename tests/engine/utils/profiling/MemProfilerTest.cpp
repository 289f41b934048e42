#include "engine/utils/profiling/MemProfiler.h"

#include "engine/framework/Thread.h"
#include "engine/utils/profiling/MemMonitor.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Input.h"
#include "platform/KeyHook.h"
#include "platform/Library.h"
#include "platform/Message.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::utils {
namespace {

// Simulates an allocation of the calling thread.
struct Memory {
    uint32_t allocated;
    void Allocate(uint32_t bytes) { MemProfiler::Instance().Notify(&(allocated += bytes)); }
};

void PressAltAndF(int number) {
    constexpr intptr_t released = platform::keybits::AltHeld | platform::keybits::Released;
    platform::PostMessage(0, platform::message::SysKeyUp, uintptr_t(platform::key::F1 + number - 1), released);
}

TEST(MemProfilerTest, ReportsTheMemoryOfEachLoad) {
    tests::TempFolder folder;
    MemProfiler &profiler = MemProfiler::Instance();
    profiler.BeginLoad("early", MemLoadKind::Model);
    profiler.Enable(3, true);
    EXPECT_EQ(profiler.EndLoad(), 0u); // this load began before the profiler was enabled

    Memory memory{.allocated = UINT32_MAX - 60}; // the count overflows during the test
    memory.Allocate(0);
    profiler.BeginLoad("hero.gim", MemLoadKind::Model);
    memory.Allocate(30);
    for (auto [name, size] : {std::pair("skin.dds", 100u), {"glow.dds", 50u}}) {
        profiler.BeginLoad(name, MemLoadKind::Texture);
        memory.Allocate(size);
        EXPECT_EQ(profiler.EndLoad(), size);
    }
    profiler.BeginLoad("broken.sfx", MemLoadKind::Sfx);
    profiler.AbortLoad();
    EXPECT_EQ(profiler.EndLoad(), 30u);

    std::thread loader([&] {
        Memory other{};
        for (int i = 0; i < 100; ++i) {
            profiler.BeginLoad("song", MemLoadKind::SharedObject);
            other.Allocate(1);
            profiler.EndLoad();
        }
    });
    profiler.DumpLoader();
    loader.join();

    PressAltAndF(5);
    PressAltAndF(6);
    PressAltAndF(7);
    PressAltAndF(8);
    PressAltAndF(9);
    auto message = platform::TakeMessage();
    ASSERT_TRUE(message);
    EXPECT_EQ(message->wParam, uintptr_t(platform::key::F1 + 8)); // the profiler has handled the others
    platform::SetKeyHook(nullptr);
    EXPECT_FALSE(folder.Read("memory_info.csv").empty());
    auto getCalls = reinterpret_cast<const char *(*)()>(platform::FindExport("heapsentry.dll", "GetCalls"));
    EXPECT_STREQ(getCalls(), "Enable 3\nDump haha\nPrintStats\n");

    XmlDoc report;
    ASSERT_TRUE(report.LoadFile("Loader_Memory.xml"));
    EXPECT_STREQ(report->GetAttributeStr("", "all_alloc_size"), "280");
    ASSERT_EQ(report->GetChildCount(), 2);
    // The report is sorted by thread id. The system may use small ids again, so the order can vary.
    XmlDoc mine = report->GetChild("", 0), loaders = report->GetChild("", 1);
    if (mine->GetAttributeStr("", "thread_id") != std::to_string(sys::CurrentThreadId())) std::swap(mine, loaders);
    EXPECT_STREQ(mine->GetAttributeStr("", "sum_alloc_size"), "180");
    EXPECT_STREQ(mine->GetAttributeStr("Model", "alloc_size"), "30");
    EXPECT_STREQ(mine->GetAttributeStr("Model", "sum_alloc_size"), "180");
    EXPECT_STREQ(mine->GetAttributeStr("Model/Texture", "name"), "skin.dds");
    EXPECT_EQ(mine->GetChildCount("Model"), 2);
    EXPECT_EQ(loaders->GetChildCount(), 100);
}

TEST(MemMonitorTest, LogsTheGrowthOfMemory) {
    tests::CapturedLog log;
    MemMonitor monitor("Init world");
    monitor.Stop();
    EXPECT_TRUE(log.Lines().empty());
    monitor.Start();
    constexpr size_t size = 32 << 20;
    const std::string used(size, 'x');
    monitor.Stop();
    const auto lines = log.Lines();
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_TRUE(lines[0].text.starts_with("[MEMORY MONITOR] Init world - Start : ")) << lines[0].text;
    double megabytes = 0;
    EXPECT_EQ(std::sscanf(lines[2].text.c_str(), "[MEMORY MONITOR] Init world used %lf (MB)", &megabytes), 1);
    EXPECT_GT(megabytes, 16); // the system's count is inexact, especially with many cores
}

} // namespace
} // namespace kivo::utils
