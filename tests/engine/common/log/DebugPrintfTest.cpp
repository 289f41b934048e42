/*
 * Checks that DebugPrintf cuts a text to 2047 characters, here 2 + 2045, and still adds the line
 * end.
 */
#include "engine/common/log/DebugPrintf.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::common {
namespace {

TEST(DebugPrintf, TruncatesLongLines) {
    testing::internal::CaptureStderr();
    DebugPrintf("%d %s", 5, std::string(5000, 'x').c_str());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "5 " + std::string(2045, 'x') + "\r\n");
}

} // namespace
} // namespace kivo::common
