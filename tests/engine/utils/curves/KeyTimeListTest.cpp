/*
 * Checks a list of ascending key times that turns a time into a key index and a fraction of the
 * way to the next key. FindSegment and FindSegmentBackward reject times and hints outside the
 * list, while Locate clamps them. The last key has no successor, so its segment reaches to twice
 * its time. The editing tests check that changes keep the keys in order and apart.
 */
#include "engine/utils/curves/KeyTimeList.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

namespace kivo::utils {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

KeyTimeList Make(std::vector<float> keys) {
    KeyTimeList list;
    list.SetFromFloats(keys);
    return list;
}

TEST(KeyTimeListTest, FindsTheSegmentOfATime) {
    const KeyTimeList list = Make({0, 100, 200});
    // A failed search returns 0, which is also a valid segment. The unchanged fraction is what
    // tells the two apart.
    constexpr float kUntouched = -5;
    struct Case {
        float time;
        uint16_t hint;
        uint16_t segment;
        float fraction;
    };
    // Time 250 lies in the last segment, from 200 to 400, so its fraction is 50 / 200 = 0.25; 400
    // itself is outside. A hint behind or ahead of the target still works in both directions, but
    // hints 3 and 0xFFFF fail because there are three keys.
    for (Case c : {Case{150, 0, 1, 0.5f}, Case{250, 0, 2, 0.25f}, Case{50, 2, 0, 0.5f}, Case{100, 1, 1, 0},
                   Case{400, 0, 0, kUntouched}, Case{-1, 1, 0, kUntouched}, Case{150, 3, 0, kUntouched},
                   Case{150, 0xFFFF, 0, kUntouched}}) {
        SCOPED_TRACE(testing::Message() << c.time << " from " << c.hint);
        float fraction = kUntouched;
        EXPECT_EQ(list.FindSegment(c.time, c.hint, &fraction), c.segment);
        EXPECT_EQ(fraction, c.fraction);
        fraction = kUntouched;
        EXPECT_EQ(list.FindSegmentBackward(c.time, c.hint, &fraction), c.segment);
        EXPECT_EQ(fraction, c.fraction);
    }
    EXPECT_EQ(KeyTimeList().FindSegment(0, 0), 0);
}

TEST(KeyTimeListTest, LocatesATimeWithAnyHint) {
    std::vector<float> times;
    for (float key = 0; key < 30; ++key) times.push_back(key == 12 ? 110 : key * 10); // two keys at 110
    KeyTimeList list;
    list.SetFromFloats(times);
    // Keys 11 and 12 share the time 110, and the later one wins, which avoids a segment of zero
    // length. Key 13 is at 130, so 120 is halfway from key 12.
    const std::tuple<float, int, float> cases[] = {{-5, 0, 0},      {2.5f, 0, 0.25f}, {110, 12, 0}, {120, 12, 0.5f},
                                                   {285, 28, 0.5f}, {290, 29, 0},     {1e9f, 29, 0}};
    for (auto [time, key, fraction] : cases)
        for (uint16_t hint = 0; hint < 32; ++hint) {
            // Hints 30 and 31 are past the last key and must not change the result.
            const KeyTimeList::Place position = list.Locate(time, hint);
            EXPECT_EQ(std::pair(int(position.key), position.fraction), std::pair(key, fraction))
                << time << " from " << hint;
        }
}

TEST(KeyTimeListTest, FindsTheNearestKey) {
    const KeyTimeList list = Make({0, 100, 200});
    // A tie goes to the earlier key, as 50 shows. Beyond 200 the last key stays nearest until its
    // segment ends at 400.
    for (auto [time, key] : std::vector<std::pair<float, int>>{
             {0, 0}, {50, 0}, {51, 1}, {100, 1}, {290, 2}, {310, 2}, {400, -1}, {-1, -1}})
        EXPECT_EQ(list.FindNearestKey(time), key) << time;
    const KeyTimeList still = Make({0});
    EXPECT_EQ(still.FindNearestKey(0), 0) << "though its segment has no length";
    EXPECT_EQ(still.FindNearestKey(1), -1);
    EXPECT_EQ(KeyTimeList().FindNearestKey(0), -1);
}

TEST(KeyTimeListTest, EditsKeys) {
    KeyTimeList list = Make({0, 100, 200});
    auto expect = [&](std::vector<float> keys) {
        EXPECT_THAT(list.GetKeys(), ElementsAreArray(keys));
        EXPECT_EQ(list.GetLength(), keys.back());
        float fraction;
        // For a last key of 200 this looks up 300, and (300 - 200) / 200 = 0.5. It needs a last
        // key above zero.
        EXPECT_EQ(list.FindSegment(keys.back() * 1.5f, 0, &fraction), keys.size() - 1);
        EXPECT_FLOAT_EQ(fraction, 0.5f) << "the last segment reaches to twice the last key";
    };
    // Refused are times about 0.01 or less from an existing key, negative times and NaN.
    for (float refused : {100.005f, 199.999f, 200.01f, 0.0f, -5.0f, NAN}) EXPECT_FALSE(list.InsertKey(refused));
    EXPECT_TRUE(list.InsertKey(150));
    expect({0, 100, 150, 200});
    EXPECT_TRUE(list.InsertKey(500));
    expect({0, 100, 150, 200, 500});
    // Removal shifts the later indices, so the higher one goes first: 4 is the key at 500, then 2
    // is the one at 150.
    EXPECT_TRUE(list.RemoveKey(4));
    EXPECT_TRUE(list.RemoveKey(2));
    expect({0, 100, 200});
    // A middle key must stay between its neighbors and clear of them; 300 would pass the key at
    // 200. The last key has no such upper limit, and the first cannot move.
    for (float refused : {0.01f, 199.99f, 300.0f, NAN}) EXPECT_FALSE(list.MoveKey(1, refused));
    EXPECT_TRUE(list.MoveKey(1, 150));
    EXPECT_TRUE(list.MoveKey(2, 300));
    EXPECT_FALSE(list.MoveKey(0, 5));
    expect({0, 150, 300});
    list.Scale(2);
    expect({0, 300, 600});
    EXPECT_FALSE(list.RemoveKey(0));
    EXPECT_TRUE(list.RemoveKey(1));
    EXPECT_FALSE(list.RemoveKey(1)) << "two stay";
}

TEST(KeyTimeListTest, CanBeUniformOrFromFloatsOrIntegers) {
    KeyTimeList list;
    EXPECT_TRUE(list.InsertKey(5));
    EXPECT_THAT(list.GetKeys(), ElementsAre(5));
    // The length is the time of the last key, so four keys are 1000 / 3 apart.
    list.SetUniform(4, 1000);
    EXPECT_THAT(list.GetKeys(), ElementsAre(0, 333.33334f, 666.6667f, 1000));
    list.SetUniform(1, 1000);
    EXPECT_EQ(list.FindSegment(1999, 0), 0);
    const uint32_t milliseconds[] = {40, 80, 120};
    // The first key becomes 0 without shifting the others: 80 stays 80.
    list.SetFromIntegers(milliseconds);
    EXPECT_THAT(list.GetKeys(), ElementsAre(0, 80, 120));
    EXPECT_TRUE(list.Equals(Make({0, 80, 120})));
    EXPECT_FALSE(list.Equals(Make({0, 80, 120, 160})));
    EXPECT_FALSE(list.Equals(Make({0, 81, 120})));
    list.SetUniform(0, 1000);
    EXPECT_EQ(list.GetCount(), 0);
    EXPECT_EQ(list.GetLength(), 0);
}

TEST(KeyTimeListTest, LimitsTheNumberOfKeys) {
    // One value more than the list can hold. The values equal their indices, so the last key kept
    // is 0xFFFE.
    std::vector<uint32_t> values(0x10000);
    std::iota(values.begin(), values.end(), 0);
    KeyTimeList list;
    list.SetFromIntegers(values);
    EXPECT_EQ(list.GetCount(), 0xFFFF);
    EXPECT_EQ(list.GetLength(), 0xFFFE);
}

} // namespace
} // namespace kivo::utils
