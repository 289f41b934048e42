#include "platform/Process.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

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
