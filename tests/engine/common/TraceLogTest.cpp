/*
 * Checks that the trace log appends to an existing file and filters by level.
 */
#include "engine/common/TraceLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

using namespace kivo::common;

TEST(TraceLog, WritesLinesAboveTheThresholdToTheFile) {
    kivo::tests::TempFolder folder;
    folder.Write("trace", "old\n");
    Trace("before it is open");
    TraceLogOpen(2, "trace");
    // A second open changes nothing: the line below still lands in the first file.
    TraceLogOpen(0, "second");
    EXPECT_TRUE(TracePrintf(1, true, "below the threshold"));
    // A text of 1024 characters is refused, not cut.
    EXPECT_FALSE(TracePrintf(2, true, "%1024d", 1));
    EXPECT_TRUE(TracePrintf(2, true, "line %d", 1));
    TraceLogClose();
    EXPECT_THAT(folder.Read("trace"),
                testing::MatchesRegex("old\n.[0-9/]{10} [0-9:]{12}..[0-9]+..[0-9]{4,}. line 1\r\n"));
}
