/*
 * Runs the patch cleaner on small XML configurations in a temporary folder and checks which files
 * are left. Each test describes one patch entry, calls Clean with the current version and reads
 * the result from Left.
 */
#include "client/PatchCleaner.h"

#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

namespace kivo::client {
namespace {

struct PatchCleanerTest : testing::Test {
    PatchCleanerTest() {
        for (const char *name : {"a", "b", "c"}) folder.Write(name, "old");
    }
    void Clean(const std::string &entry, const char *version = "") {
        std::string text = "<kivo><patch_cleaner Enable='true'>" + entry + "</patch_cleaner></kivo>";
        utils::XmlDoc config;
        ASSERT_TRUE(config.LoadFromMemory(text));
        // Gives the same version for whatever key the cleaner asks for.
        CleanPatches(config, [version](const char *) { return version; });
    }
    // Uses relative paths, so the temporary folder must be the current directory. The order is
    // fixed, as in "abclock".
    std::string Left() const {
        std::string names;
        for (const char *name : {"a", "b", "c", "lock"})
            if (std::filesystem::exists(name)) names += name;
        return names;
    }
    tests::TempFolder folder;
};

// Number 2 is missing on purpose, and the closing tag belongs to the patch that each test opens.
constexpr char kFiles[] = "<file0 path='a'/><file1 path='b'/><file3 path='c'/></patch>";

TEST_F(PatchCleanerTest, CleansWhenTheVersionChanges) {
    std::string entry = std::string("<patch platform='ANDROID;WIN32' VersionKey='v' VersionFile='seen'>") + kFiles;
    // The line break at the end must not count as a different version.
    folder.Write("seen", "1.2\n");
    Clean(entry, "1.2");
    EXPECT_EQ(Left(), "abc");
    Clean(entry, "1.3");
    EXPECT_EQ(Left(), "c") << "the list ends where a number is missing";
    EXPECT_EQ(folder.Read("seen"), "1.3");

    folder.Write("a", "new");
    Clean(entry, "1.3");
    EXPECT_EQ(Left(), "ac");
    // Without the stored version the cleaner treats the current one as new and deletes again.
    std::filesystem::remove("seen");
    Clean(entry, "1.3");
    EXPECT_EQ(Left(), "c");
}

TEST_F(PatchCleanerTest, ALockFileForcesOneCleanup) {
    std::string entry = std::string("<patch platform='WIN32' lock='lock'>") + kFiles;
    Clean(entry);
    EXPECT_EQ(Left(), "abc");
    folder.Write("lock", "");
    Clean(entry);
    // The lock file is gone as well, so a further run would find nothing that forces a cleanup.
    EXPECT_EQ(Left(), "c");
}

TEST_F(PatchCleanerTest, IgnoresOtherPlatforms) {
    folder.Write("lock", "");
    // The platform name is case-sensitive: 'win32' does not match WIN32.
    Clean(std::string("<patch platform='win32' lock='lock'>") + kFiles);
    EXPECT_EQ(Left(), "abclock");
}

} // namespace
} // namespace kivo::client
