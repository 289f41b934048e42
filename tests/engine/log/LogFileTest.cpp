#include "engine/log/LogFile.h"

#include "engine/framework/Path.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::common {
namespace {

namespace fs = std::filesystem;

struct LogFileTest : testing::Test {
    tests::TempFolder temp;
    const fs::path &folder = temp.Path();

    std::string Read(const std::string &name) { return temp.Read(name); }
    void Create(const std::string &name, std::string_view text) { temp.Write(name, text); }
    // A whole run of a program that writes one line.
    void RunOnce(std::string_view text) {
        LogFile file;
        file.Open();
        file.Write(0, {}, text);
    }
};

TEST_F(LogFileTest, LinesAreOnDiskAtOnceAndEndOnce) {
    LogFile file;
    EXPECT_EQ(file.GetPath(), "");
    file.Open();
    EXPECT_EQ(file.GetPath(), (folder / "log.txt").string());
    file.Write(0, "[time] ", "a");
    file.Write(0, {}, "b\nc\n");
    file.Write(0, {}, "");
    EXPECT_EQ(Read("log.txt"), "[time] a\r\nb\r\nc\r\n\r\n");
    file.Close();
    EXPECT_FALSE(fs::exists("log.txt"));
    file.Write(0, {}, "nowhere");
}

TEST_F(LogFileTest, EightEarlierRunsStay) {
    for (int run = 0; run < 12; ++run) RunOnce(std::to_string(run));
    EXPECT_EQ(Read("log.txt"), "11\r\n");
    EXPECT_EQ(Read("log_old_0.txt"), "10\r\n");
    EXPECT_EQ(Read("log_old_7.txt"), "3\r\n");
    EXPECT_FALSE(fs::exists("log_old_8.txt"));
}

TEST_F(LogFileTest, AGapInTheNumbersIsFilled) {
    Create("log.txt", "new");
    Create("log_old_0.txt", "0");
    Create("log_old_2.txt", "2");
    RunOnce("x");
    EXPECT_EQ(Read("log_old_0.txt"), "new");
    EXPECT_EQ(Read("log_old_1.txt"), "0");
    EXPECT_EQ(Read("log_old_2.txt"), "2");
}

TEST_F(LogFileTest, AFixedOldNameIsReplaced) {
    LogFile file;
    file.SetOption("OldFileName", "%WORKDIR%\\old\\previous.txt");
    file.SetOption("OldFileName", "");
    file.SetOption("oldfilename", "other.txt");
    for (const char *text : {"1", "2", "3"}) {
        file.Open();
        file.Write(0, {}, text);
    }
    EXPECT_EQ(Read("log.txt"), "3\r\n");
    EXPECT_EQ(Read("old/previous.txt"), "2\r\n");
}

TEST_F(LogFileTest, NamesFollowTimeAndInstance) {
    LogFile first, second;
    for (LogFile *file : {&first, &second}) {
        file->SetOption("FileName", "%WORKDIR%/logs/%DATE%-%TIME%-%INST%-%DATE%.txt");
        file->Open();
    }
    EXPECT_THAT(fs::path(first.GetPath()).filename(), testing::MatchesRegex("[0-9]{8}-[0-9]{6}-0-%DATE%.txt"));
    EXPECT_THAT(second.GetPath(), testing::HasSubstr("-1-%DATE%"));
    EXPECT_TRUE(fs::exists(second.GetPath()));

    LogFile beside;
    beside.SetOption("FileName", "%APPDIR%/kivo_log_file_test.txt");
    beside.Open();
    EXPECT_EQ(beside.GetPath(), framework::GetExecutableDir().ToString() + "/kivo_log_file_test.txt");
    beside.Close();
}

TEST_F(LogFileTest, ASecondCopyLeavesTheFirstOnesFilesAlone) {
    Create("log_old_0.txt", "old");
    LogFile first, second;
    first.Open();
    second.Open();
    first.Write(0, {}, "first");
    second.Write(0, {}, "second");
    EXPECT_EQ(Read("log.txt"), "first\r\n");
    EXPECT_EQ(Read("log_old_0.txt"), "old");
}

} // namespace
} // namespace kivo::common
