/*
 * Checks that copies of a string share one counted block, that empty strings share one text, and
 * that Format respects its limit.
 */
#include "engine/common/SharedString.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::common {
namespace {

TEST(SharedString, CopiesShareOneBlock) {
    SharedString name("tree.mtl");
    SharedString copy(name);
    EXPECT_EQ(copy.Data(), name.Data());
    EXPECT_EQ(name.Data()->References(), 2);

    const SharedString &self = name;
    // Neither assignment may release the block, as both sides already share it.
    name = self;
    name = copy;
    EXPECT_EQ(name.Data()->References(), 2);

    copy = SharedString("other");
    EXPECT_EQ(name.Data()->References(), 1);
    EXPECT_EQ(copy.View(), "other");
    EXPECT_EQ(copy.Length(), 5);
}

TEST(SharedString, EmptyStringsShareOneText) {
    SharedString made(""), none;
    EXPECT_EQ(made.c_str(), none.c_str());
    EXPECT_EQ(made.Length(), 0);
}

TEST(SharedString, FormatsUpToItsLimit) {
    SharedString text("kivo");
    // The argument is the string's own text, so the result must be complete before the old block
    // goes.
    text.Format("%s!", text.c_str());
    EXPECT_EQ(text.View(), "kivo!");

    std::string longest(SharedString::kMaxFormatted, 'x');
    text.Format("%s", longest.c_str());
    EXPECT_EQ(text.View(), longest);
    // One character too many empties the string instead of cutting it.
    text.Format("%s+", longest.c_str());
    EXPECT_EQ(text.Length(), 0);
}

} // namespace
} // namespace kivo::common
