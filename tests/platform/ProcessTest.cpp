#include "platform/Process.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

using namespace platform;

TEST(Child, RunsInItsFolderAndLeavesNothingBehind) {
    kivo::tests::TempFolder folder;
    folder.Write("room/empty", "");
    const Child child = StartChild({"/bin/sh", "-c", "printf %s \"$0\" > said", "two words"}, "room");
    ASSERT_NE(child.id, 0);
    while (IsProcessAlive(child.id)) std::this_thread::yield();
    EXPECT_EQ(folder.Read("room/said"), "two words");
    while (std::filesystem::exists("/proc/" + std::to_string(child.id))) std::this_thread::yield();

    EXPECT_TRUE(IsProcessAlive(OwnProcess()));
    EXPECT_EQ(StartChild({"sh"}).error, kNoSuchFile) << "PATH is not searched";
}

TEST(RunProgram, GivesTheOutputsBeginningAndTheExitCode) {
    const char *script = R"(printf '%s|' "$0"; cat; printf error >&2; head -c 1000000 /dev/zero; exit 3)";
    const ProgramResult result = RunProgram({"/bin/sh", "-c", script, "a \"b\"; c"}, 15);
    EXPECT_EQ(result.output, std::string("a \"b\"; c|error") + '\0');
    EXPECT_EQ(result.exitCode, 3);
    EXPECT_EQ(result.startError, 0);
    EXPECT_EQ(RunProgram({"/no/such/program"}, 0).startError, kNoSuchFile);
}

TEST(RunProgram, EndsWithItsChildrenWhenTold) {
    std::stop_source stop;
    std::jthread teller([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        stop.request_stop();
    });
    EXPECT_EQ(RunProgram({"/bin/sh", "-c", "sleep 1000 & sleep 1000"}, 0, stop.get_token()).exitCode, 128 + 9);
}

// What a run and its next one write into the pipe whose end they get, in this order.
std::string HearRuns(void (*play)(int end)) {
    int ends[2];
    if (pipe(ends) != 0) return "no pipe";
    if (fork() == 0) play(ends[1]);
    close(ends[1]);
    std::string told;
    for (char letter; read(ends[0], &letter, 1) == 1;) told += letter;
    close(ends[0]);
    return told;
}
void EndAs(int end, std::string_view run) { _exit(write(end, run.data(), run.size()) != ssize_t(run.size())); }
void WaitAndEnd(int end) { EndAs(end, WaitForFormerRun(std::chrono::minutes(1)) ? "new" : "???"); }
void EndLate(int end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EndAs(end, "old ");
}

TEST(FormerRun, IsWaitedForAlsoWhileItEnds) {
    const auto play = [](int end) {
        const int former = getpid();
        setenv("KIVO_FORMER_RUN", std::to_string(former).c_str(), 1);
        // The new run has another parent already.
        if (fork() == 0) {
            if (fork() != 0) _exit(0);
            const std::string program = "/proc/" + std::to_string(former) + "/exe";
            while (access(program.c_str(), F_OK) == 0 || getppid() == former) std::this_thread::yield();
            WaitAndEnd(end);
        }
        // With its first thread the process has lost its memory, as far as others see, but not its files.
        std::thread(EndLate, end).detach();
        syscall(SYS_exit, 0);
    };
    EXPECT_EQ(HearRuns(play), "old new");
}

TEST(FormerRun, IsTheParentWhereAnOlderVersionTellsNothing) {
    const auto play = [](int end) {
        if (fork() == 0) WaitAndEnd(end);
        EndLate(end);
    };
    EXPECT_EQ(HearRuns(play), "old new");
}

TEST(FormerRun, IsThatWhichHasStartedTheNextOne) {
    setenv("KIVO_FORMER_RUN", "1", 1);
    kivo::tests::TempFolder folder;
    const Child child = StartNextRun({"/bin/sh", "-c", "env | grep KIVO_FORMER_RUN > said"}, "");
    unsetenv("KIVO_FORMER_RUN");
    ASSERT_NE(child.id, 0);
    while (IsProcessAlive(child.id)) std::this_thread::yield();
    EXPECT_EQ(folder.Read("said"), "KIVO_FORMER_RUN=" + std::to_string(OwnProcess()) + '\n');
}
