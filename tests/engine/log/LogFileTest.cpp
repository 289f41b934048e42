#include "engine/log/LogFile.h"

#include "engine/framework/Path.h"
#include "tests/support/DiskLimit.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace kivo::common {
namespace {

namespace fs = std::filesystem;

struct LogFileTest : testing::Test {
    tests::TempFolder folder;

    // Simulates a whole run of a program that logs one line.
    void RunOnce(std::string_view text) {
        LogFile file;
        file.Open();
        file.Write(0, {}, text);
    }
};

TEST_F(LogFileTest, WritesLinesImmediately) {
    LogFile file;
    EXPECT_EQ(file.GetPath(), "");
    file.Open();
    EXPECT_EQ(file.GetPath(), (folder.Path() / "log.txt").string());
    file.Write(0, "[time] ", "a");
    file.Write(0, {}, "b\nc\n");
    file.Write(0, {}, "");
    EXPECT_EQ(folder.Read("log.txt"), "[time] a\r\nb\r\nc\r\n\r\n");
    file.Close();
    EXPECT_FALSE(fs::exists("log.txt"));
    file.Write(0, {}, "nowhere");
}

TEST_F(LogFileTest, KeepsEightOldLogs) {
    for (int run = 0; run < 12; ++run) RunOnce(std::to_string(run));
    EXPECT_EQ(folder.Read("log.txt"), "11\r\n");
    EXPECT_EQ(folder.Read("log_old_0.txt"), "10\r\n");
    EXPECT_EQ(folder.Read("log_old_7.txt"), "3\r\n");
    EXPECT_FALSE(fs::exists("log_old_8.txt"));
}

TEST_F(LogFileTest, FillsAGapInTheNumbersOfOldLogs) {
    folder.Write("log.txt", "new");
    folder.Write("log_old_0.txt", "0");
    folder.Write("log_old_2.txt", "2");
    RunOnce("x");
    EXPECT_EQ(folder.Read("log_old_0.txt"), "new");
    EXPECT_EQ(folder.Read("log_old_1.txt"), "0");
    EXPECT_EQ(folder.Read("log_old_2.txt"), "2");
}

TEST_F(LogFileTest, ReplacesAnOldLogWithAFixedName) {
    LogFile file;
    file.SetOption("OldFileName", "%WORKDIR%\\old\\previous.txt");
    file.SetOption("OldFileName", "");
    file.SetOption("oldfilename", "other.txt");
    for (const char *text : {"1", "2", "3"}) {
        file.Open();
        file.Write(0, {}, text);
    }
    EXPECT_EQ(folder.Read("log.txt"), "3\r\n");
    EXPECT_EQ(folder.Read("old/previous.txt"), "2\r\n");
}

TEST_F(LogFileTest, WritesToAPipe) {
    ASSERT_EQ(mkfifo("log.txt", 0600), 0);
    LogFile file, other;
    file.Open(); // nobody reads yet
    file.Write(0, {}, "early");
    const int reader = open("log.txt", O_RDONLY | O_NONBLOCK);
    other.Open();
    other.Write(0, {}, "late");
    char text[100] = "";
    EXPECT_EQ(read(reader, text, sizeof text), 13);
    EXPECT_STREQ(text, "early\r\nlate\r\n");
    for (int i = 0; i < 100; ++i) file.Write(0, {}, std::string(5000, 'x')); // more than the pipe can hold
    close(reader);
    file.Write(0, {}, "nobody reads any more");
    file.Close();
    EXPECT_TRUE(fs::is_fifo("log.txt")) << "it is not ours to delete";
}

TEST_F(LogFileTest, WritesThroughALink) {
    folder.Write("elsewhere", "before\r\n");
    fs::create_symlink("elsewhere", "log.txt");
    RunOnce("after");
    EXPECT_TRUE(fs::is_symlink("log.txt"));
    EXPECT_EQ(folder.Read("elsewhere"), "before\r\nafter\r\n");
}

TEST_F(LogFileTest, ContinuesAfterAFullDisk) {
    LogFile file;
    file.Open();
    file.Write(0, {}, "whole");
    {
        const tests::DiskLimit limit(10);
        for (const char *text : {"cut", "none of it", "nor of this"}) file.Write(0, "[time] ", text);
    }
    file.Write(0, {}, "fits again");
    file.Write(0, {}, "and this");
    EXPECT_EQ(folder.Read("log.txt"), "whole\r\n[ti\r\nfits again\r\nand this\r\n");
}

TEST_F(LogFileTest, NamesContainTimeAndInstance) {
    // The number counts the copies of this program; others may run at the same time.
    LogFile first, second;
    int lastNumber = -1;
    for (LogFile *file : {&first, &second}) {
        file->SetOption("FileName", "%WORKDIR%/logs/%DATE%-%TIME%-%INST%-%DATE%.txt");
        file->Open();
        const std::string name = fs::path(file->GetPath()).filename();
        ASSERT_THAT(name, testing::MatchesRegex("[0-9]{8}-[0-9]{6}-[0-9]+-%DATE%.txt"));
        const int number = std::stoi(name.substr(16));
        EXPECT_NE(number, lastNumber);
        lastNumber = number;
        EXPECT_TRUE(fs::exists(file->GetPath()));
    }

    LogFile beside;
    const std::string name = "/kivo-test-" + std::to_string(getpid()) + ".txt";
    beside.SetOption("FileName", "%APPDIR%" + name);
    beside.Open();
    EXPECT_EQ(beside.GetPath(), framework::GetExecutableDir().ToString() + name);
    beside.Close();
}

TEST_F(LogFileTest, ASecondInstanceKeepsTheFilesOfTheFirst) {
    folder.Write("log_old_0.txt", "old");
    LogFile first, second;
    first.Open();
    testing::internal::CaptureStderr();
    second.Open();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("%WORKDIR%/log%INST%.txt"));
    EXPECT_EQ(second.GetPath(), "");
    first.Write(0, {}, "first");
    second.Write(0, {}, "second");
    second.Close();
    EXPECT_EQ(folder.Read("log.txt"), "first\r\n");
    EXPECT_EQ(folder.Read("log_old_0.txt"), "old");

    LogFile stuck;
    stuck.SetOption("FileName", "%WORKDIR%/log_old_0.txt");
    stuck.SetOption("OldFileName", "/proc/no.txt");
    testing::internal::CaptureStderr();
    stuck.Open();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Cannot write to the log"));
}

} // namespace
} // namespace kivo::common
