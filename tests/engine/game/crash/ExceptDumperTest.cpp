#include "engine/game/crash/ExceptDumper.h"

#include "engine/common/ByteReader.h"
#include "engine/common/CrashHandover.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/log/Log.h"
#include "platform/Thread.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include <unistd.h>

namespace kivo::game {
namespace {

using testing::HasSubstr;

// Returns the names of the dumps in the folder.
std::vector<std::string> DumpsIn(const std::string &folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (const auto &entry : std::filesystem::directory_iterator(folder, error))
        names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
}

void CrashWith(const DumpSettings &settings, void (*crash)()) {
    ExceptDumper &dumper = ExceptDumper::Instance();
    dumper.InstallFilter();
    dumper.Configure(settings);
    common::ILog &log = common::Log::Instance();
    common::g_interfaces.log = &log;
    log.AddOutput(log.GetOutput(common::LogOutputIndex::File));
    crash();
}

void Access() {
    auto *volatile nowhere = reinterpret_cast<volatile int *>(64); // unmapped memory
    *nowhere = 0;
}

[[gnu::noinline]] int Recurse(int depth) {
    volatile char room[1024] = {};
    return depth < 0 ? room[0] : Recurse(depth + 1) + room[1];
}

void OverflowElsewhere() {
    auto overflow = [](void *) { return int32_t(Recurse(0)); };
    platform::JoinThread(platform::StartThread(overflow, nullptr));
}

// At the second call, glibc holds the lock of the heap, and aborts. It only takes the lock if there is another thread.
void FreeTwice() {
    std::thread([] { sys::Sleep(60'000); }).detach();
    constexpr size_t beyondThreadCaches = 5000;
    void *volatile block = std::malloc(beyondThreadCaches);
    void *volatile barrier = std::malloc(beyondThreadCaches);
    void *volatile again = block;
    std::free(block);
    std::free(again);
    std::free(barrier);
}

TEST(ExceptDumperDeathTest, WritesADumpForACrashInsideTheHeap) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The sanitizer has a heap of its own";
#endif
    tests::TempFolder folder;
    // The lock also prevents the message box, so the process ends after a while.
    EXPECT_EXIT(CrashWith({.folder = "dumps", .showDialog = false}, FreeTwice), testing::KilledBySignal(SIGALRM), "");
    ASSERT_EQ(DumpsIn("dumps").size(), 1u);
    EXPECT_THAT(folder.Read("log.txt"), HasSubstr(DumpsIn("dumps").front()));
    EXPECT_GT(std::filesystem::file_size("dumps/" + DumpsIn("dumps").front()), 10000u);
}

TEST(ExceptDumperDeathTest, EndsTheProcessByTheKindOfCrash) {
    struct {
        const char *name;
        DumpSettings settings;
        void (*crash)();
        std::function<bool(int)> end;
        size_t dumps;
    } cases[] = {
        {"abort", {}, std::abort, testing::ExitedWithCode(0), 1},
        {"access violation", {}, Access, testing::KilledBySignal(SIGSEGV), 1},
        {"signal from outside", {}, [] { std::raise(SIGSEGV); }, testing::KilledBySignal(SIGSEGV), 1},
        {"stack overflow on another thread", {}, OverflowElsewhere, testing::ExitedWithCode(0), 1},
        {"start-up error",
         {},
         [] { ExceptDumper::Instance().HandleException({.kind = CrashKind::InitError}, "why"); },
         testing::ExitedWithCode(0),
         0},
        {"start-up error that is kept",
         {},
         [] {
             ExceptDumper::Instance().SetReportStartupErrors(true);
             ExceptDumper::Instance().HandleException({.kind = CrashKind::InitError}, "why");
         },
         testing::ExitedWithCode(0),
         1},
        {"no dumps", {.type = -1}, std::abort, testing::KilledBySignal(SIGTRAP), 0},
        {"no filter",
         {},
         [] {
             ExceptDumper::Instance().RemoveFilter();
             std::abort();
         },
         testing::KilledBySignal(SIGABRT),
         0},
    };
    for (auto &c : cases) {
        SCOPED_TRACE(c.name);
        tests::TempFolder folder;
        c.settings.folder = "dumps";
        EXPECT_EXIT(CrashWith(c.settings, c.crash), c.end, "");
        EXPECT_EQ(DumpsIn("dumps").size(), c.dumps);
    }
}

TEST(ExceptDumperDeathTest, LogsTheExceptionAndReplacesAnInvalidFolder) {
    tests::TempFolder folder;
    const std::string absolute = folder.Path() / "far";
    EXPECT_EXIT(CrashWith({.folder = absolute, .showDialog = false}, [] { __builtin_trap(); }),
                testing::ExitedWithCode(0), "");
    EXPECT_EQ(DumpsIn("far").size(), 1u);
    EXPECT_THAT(folder.Read("log.txt"), HasSubstr("Exception Code: 4,"));

    EXPECT_EXIT(CrashWith({.folder = "/proc/none", .showDialog = false}, std::abort), testing::ExitedWithCode(0), "");
    EXPECT_THAT(DumpsIn("."), testing::Contains(testing::EndsWith(".dmp")));
}

TEST(ExceptDumperDeathTest, WritesADumpForEachOfTwoSimultaneousCrashes) {
    tests::TempFolder folder;
    // The call returns when both processes have ended.
    EXPECT_EXIT(CrashWith({.folder = "dumps"}, [] { static_cast<void>(fork()), std::abort(); }),
                testing::ExitedWithCode(0), "");
    ASSERT_EQ(DumpsIn("dumps").size(), 2u);
    for (const std::string &name : DumpsIn("dumps")) EXPECT_GT(std::filesystem::file_size("dumps/" + name), 10000u);
}

TEST(CrashHandoverTest, StoresTextsWithTheirLengthsAfterTheHeader) {
    using Field = CrashHandover::Field;
    CrashHandover handover;
    // All clients on the machine use the same name, so a client that crashes in another test can block it for a moment.
    ASSERT_TRUE(tests::Eventually([&] { return handover.Create(); }));
    handover.Set(Field::Kind, 11);
    handover.Append(Field::DumpFile, "abc");
    handover.Append(Field::PlayerInfo, "");

    platform::SharedBlock reporter;
    ASSERT_TRUE(reporter.Open("FaultpostMem"));
    ASSERT_EQ(reporter.Size(), 0xA00000u);
    common::ByteReader block(reporter.Map(0, reporter.Size()), reporter.Size());
    auto word = [&](uint64_t offset) { return block.Part(offset, 4).Read<uint32_t>(); };
    EXPECT_EQ(word(0), 212u);
    EXPECT_EQ(word(4), 212u + 8 + 5);
    EXPECT_EQ(word(28), 11u);
    EXPECT_EQ(word(60), 212u);
    EXPECT_EQ(block.Part(212, 8).ReadText(8), std::string_view("\4\0\0\0abc\0", 8));
    EXPECT_EQ(word(68), 220u);
    EXPECT_EQ(word(220), 1u);
    EXPECT_EQ(word(76), 0u);

    CrashHandover second; // as if another client crashed at the same time
    EXPECT_FALSE(second.Create());

    // Texts that are too long are truncated at the end of the block.
    handover.Append(Field::RecentLines, std::string(0xA00000, 'x'));
    EXPECT_EQ(word(4), 0xA00000u);
    handover.Append(Field::LogFile, "no room");
    EXPECT_EQ(word(64), 0u);
    platform::SharedBlock::Unmap(const_cast<uint8_t *>(block.Data().data()), block.Size());
}

} // namespace
} // namespace kivo::game
