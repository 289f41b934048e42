#include "platform/Process.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <future>
#include <sys/time.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace platform;

TEST(Child, RunsInItsFolderAndLeavesNoZombie) {
    kivo::tests::TempFolder folder;
    folder.Write("room/empty", "");
    const Child child = StartChild({"/bin/sh", "-c", "printf %s \"$0\" > said", "two words"}, "room");
    ASSERT_NE(child.id, 0);
    while (IsProcessAlive(child.id)) std::this_thread::yield();
    EXPECT_EQ(folder.Read("room/said"), "two words");
    while (std::filesystem::exists("/proc/" + std::to_string(child.id))) std::this_thread::yield();

    EXPECT_TRUE(IsProcessAlive(CurrentProcessId()));
    EXPECT_EQ(StartChild({"sh"}).error, kNoSuchFile) << "PATH is not searched";
}

TEST(RunProgram, ReturnsTheStartOfTheOutputAndTheExitCode) {
    const char *script = R"(printf '%s|' "$0"; cat; printf error >&2; head -c 1000000 /dev/zero; exit 3)";
    const ProgramResult result = RunProgram({"/bin/sh", "-c", script, "a \"b\"; c"}, 15);
    EXPECT_EQ(result.output, std::string("a \"b\"; c|error") + '\0');
    EXPECT_EQ(result.exitCode, 3);
    EXPECT_EQ(result.startError, 0);
    EXPECT_EQ(RunProgram({"/no/such/program"}, 0).startError, kNoSuchFile);
}

TEST(RunProgram, StopAlsoEndsItsChildren) {
    std::stop_source stop;
    std::jthread teller([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        stop.request_stop();
    });
    EXPECT_EQ(RunProgram({"/bin/sh", "-c", "sleep 1000 & sleep 1000"}, 0, stop.get_token()).exitCode, 128 + 9);
}

TEST(ExecProgram, KeepsTheProcessIdAndOnlyTheStandardFiles) {
    kivo::tests::TempFolder folder;
    folder.Write("room/empty", "");
    const int child = fork();
    if (child == 0) {
        std::FILE *said = std::fopen("room/said", "w");
        std::fputs("old ", said);
        dup2(fileno(said), 50);
        int ends[2];
        std::FILE *pipe = ::pipe(ends) == 0 ? fdopen(ends[0], "r") : nullptr;
        std::thread([&] { flockfile(pipe); }).join(); // keeps the pipe locked, like a thread that waits for a line
        std::promise<void> begins;
        std::thread writer([&] { // keeps the file locked, like a thread that writes a lot
            flockfile(said);
            begins.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            std::fputs("late ", said);
            funlockfile(said);
        });
        begins.get_future().wait();
        const itimerval soon{.it_value = {.tv_usec = 20'000}}; // a signal after this much processor time
        setitimer(ITIMER_VIRTUAL, &soon, nullptr);
        DisablePipeLocking();
        _exit(ExecProgram({"/bin/sh", "-c", R"(
            i=0; while [ $i -lt 50000 ]; do i=$((i+1)); done
            [ -e /proc/$$/fd/50 ] || echo new $$ >> said)"},
                          "room"));
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(folder.Read("room/said"), "old late new " + std::to_string(child) + '\n');
}
