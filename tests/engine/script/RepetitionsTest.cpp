#include "engine/script/Repetitions.h"

#include <gmock/gmock.h>

using kivo::python::Repetitions;
using namespace std::chrono_literals;

// A callback that fails 60 times a second, for 25 seconds.
TEST(Repetitions, WhatComesInEveryFrameIsToldInFullOnceAndThenCounted) {
    Repetitions repetitions;
    Repetitions::Time now;
    std::vector<int> told;
    for (int frame = 0; frame < 25 * 60; ++frame, now += 16667us)
        if (const auto times = repetitions.Count("error", now)) told.push_back(*times);
    EXPECT_THAT(told, testing::ElementsAre(0, testing::AllOf(testing::Ge(599), testing::Le(601)),
                                           testing::AllOf(testing::Ge(1199), testing::Le(1202))));
    EXPECT_EQ(repetitions.Count("other", now), 0);
}

TEST(Repetitions, WhatComesNowAndThenIsToldInFullEachTime) {
    Repetitions repetitions;
    Repetitions::Time now;
    for (int click = 0; click < 3; ++click, now += 2s) {
        EXPECT_EQ(repetitions.Count("error", now), 0);
        EXPECT_EQ(repetitions.Count("error", now), std::nullopt);
    }
}

TEST(Repetitions, AFewMayBeToldInFull) {
    Repetitions repetitions(3);
    std::vector<std::optional<int>> told;
    for (int call = 0; call < 5; ++call) told.push_back(repetitions.Count("error", {}));
    EXPECT_THAT(told, testing::ElementsAre(0, 0, 0, std::nullopt, std::nullopt));
}
