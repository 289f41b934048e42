#include "engine/world/model/Octree.h"

#include "tests/support/world/Probe.h"

#include <gmock/gmock.h>

#include <random>

namespace kivo::world {
namespace {

using math3d::Line3;
using math3d::Vector3;

class OctreeTest : public testing::Test, protected Octree<unsigned>::IQueryCallBack {
protected:
    void Insert(const AABB &box, int count = 1) {
        for (int i = 0; i < count; ++i) {
            boxes.push_back(box);
            tree.Insert(unsigned(boxes.size() - 1));
        }
    }
    std::vector<unsigned> Query(const Line3 &segment, float best = 1) {
        reached.clear();
        finished = tree.Query(segment, best, *this);
        return reached;
    }
    float OnItem(const unsigned &item) override {
        reached.push_back(item);
        return answer;
    }

    std::vector<AABB> boxes;
    Octree<unsigned> tree{CubeAround({}, 16), [this](unsigned item) { return boxes[item]; }};
    std::vector<unsigned> reached;
    float answer = 1;
    bool finished = false;
};

TEST_F(OctreeTest, SplitsNodesWithMoreThan32Items) {
    Insert(CubeAround({}, 1), 30);
    Insert(CubeAround({0.1f, 0.1f, 0.1f}, 0.1f)); // touches the center planes from above
    EXPECT_EQ(tree.GetNodeCount(), 1);
    Insert(CubeAround({-0.1f, 5, 5}, 0.1f)); // touches the center planes from below
    EXPECT_EQ(tree.GetNodeCount(), 2);
    EXPECT_EQ(tree.GetRootItemCount(), 31);

    Insert(CubeAround({0.1f, 0.1f, 0.1f}, 0.1f), 200);
    testing::internal::CaptureStderr();
    tree.Dump();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Octree Size = 5\r\nRoot Size = 31\r\n[0] Node size = 31\r\n\t[7] Node size = 0\r\n"
              "\t\t[0] Node size = 0\r\n\t\t\t[0] Node size = 0\r\n\t\t\t\t[0] Node size = 201\r\n");
}

TEST_F(OctreeTest, RaysVisitOnlyNearbyItems) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> coordinate(-15, 15);
    const auto anywhere = [&] { return Vector3{coordinate(random), coordinate(random), coordinate(random)}; };
    for (int i = 0; i < 20000; ++i) Insert(CubeAround(anywhere(), 0.05f));
    for (unsigned target = 0; target < 200; ++target) {
        const Vector3 start = anywhere() * 3;
        const auto found = Query({start, boxes[target].GetCenter() - start});
        EXPECT_THAT(found, testing::Contains(target));
        EXPECT_LT(found.size(), boxes.size() / 8);
    }
}

TEST_F(OctreeTest, AHitLimitsTheSearch) {
    Insert(CubeAround({-14.5f, 1, 1}, 0.1f), 32);
    Insert(CubeAround({14.5f, 1, 1}, 0.1f), 32);
    const Line3 segment = {{-20, 1, 1}, {40, 0, 0}};
    EXPECT_EQ(Query(segment).size(), 64u);
    answer = 0.2f;
    EXPECT_EQ(Query(segment).size(), 32u);
    EXPECT_TRUE(finished);
    answer = 0;
    EXPECT_EQ(Query(segment).size(), 1u);
    EXPECT_FALSE(finished);
}

TEST_F(OctreeTest, RebuildingCanMoveTheCenter) {
    for (int i = 0; i < 40; ++i) Insert(CubeAround({float(i % 8) + 2.5f, 0, float(i / 8) + 2.5f}, 0.2f));
    Insert(CubeAround({5, 5, 5}, 0.2f), 40);
    tree.Rebuild(0.6f);
    EXPECT_EQ(tree.GetRootItemCount(), 40);
    tree.Rebuild(0.5f);
    EXPECT_EQ(tree.GetRootItemCount(), 0);
    EXPECT_THAT(Query({{2.5f, 9, 2.5f}, {0, -10, 0}}), testing::Contains(0u));
}

} // namespace
} // namespace kivo::world
