/*
 * Checks that WriteWholeFile replaces a file completely or leaves the old one as it was. The steps
 * build on each other: "old" must survive each failed save before "new text" replaces it.
 */
#include "engine/common/WholeFile.h"

#include "tests/support/DiskLimit.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <iterator>

namespace kivo::common {
namespace {

bool Save(const std::string &path, const std::string &text) { return WriteWholeFile(path, text.data(), text.size()); }

TEST(WholeFile, KeepsTheOldFileIfSavingFails) {
    const tests::TempFolder temp;
    const std::string folder = temp.Path(), path = folder + "/a.xml";
    std::string bytes;
    EXPECT_FALSE(ReadWholeFile(path, bytes));
    EXPECT_FALSE(ReadWholeFile(folder, bytes));
    EXPECT_TRUE(Save(path, "old"));
    {
        // The limit ends with this block, so the saves below can succeed again.
        const tests::DiskLimit limit(1000);
        EXPECT_FALSE(Save(path, std::string(1001, 'x'))); // fails when the file is closed
        EXPECT_FALSE(Save(path, std::string(100000, 'x')));
    }
    EXPECT_FALSE(Save(path + "/below a file", "new"));
    EXPECT_TRUE(ReadWholeFile(path, bytes));
    EXPECT_EQ(bytes, "old");
    EXPECT_TRUE(Save(path, "new text"));
    EXPECT_TRUE(ReadWholeFile(path, bytes));
    EXPECT_EQ(bytes, "new text");
    // Names match regardless of case, so this replaces a.xml and does not add a second file, which
    // the count at the end confirms.
    EXPECT_TRUE(Save(folder + "/A.XML", "under another spelling"));
    EXPECT_TRUE(ReadWholeFile(path, bytes));
    EXPECT_EQ(bytes, "under another spelling");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1); // no temporary file is left
}

} // namespace
} // namespace kivo::common
