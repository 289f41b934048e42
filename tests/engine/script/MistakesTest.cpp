/*
 * Sends 1500 different warnings and checks that logging ends with a notice after about a thousand.
 */
#include "engine/script/Mistakes.h"

#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

using kivo::python::WarnAuthor;

TEST(Mistakes, StopsLoggingAfterAThousandWarnings) {
    kivo::tests::CapturedLog log;
    for (int i = 0; i < 1500; ++i) WarnAuthor("there is no number %d", i);
    const auto lines = log.Lines();
    ASSERT_GT(lines.size(), 900u); // other tests may have logged some warnings
    // At most 1000 warnings and the closing notice.
    EXPECT_LE(lines.size(), 1001u);
    EXPECT_THAT(lines.back().text, testing::HasSubstr("no more will be logged"));
    EXPECT_TRUE(log.Has("there is no number 900"));
}
