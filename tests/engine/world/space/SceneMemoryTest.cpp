#include "engine/world/space/SceneMemory.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>

namespace kivo::world {
namespace {

struct Small : SceneMemory {
    explicit Small(uint8_t letter) : letter(letter) {}
    virtual ~Small() = default;
    virtual bool IsIntact() const { return letter != 0; }

    uint8_t letter;
};
template <size_t count>
struct Larger final : Small {
    explicit Larger(uint8_t letter) : Small(letter) { std::memset(bytes, letter, count); }
    bool IsIntact() const override { return std::count(bytes, bytes + count, letter) == count; }

    uint8_t bytes[count];
};

TEST(SceneMemoryTest, AllocatesAndFreesObjectsOfAllSizes) {
    const size_t before = SceneMemory::GetBlockCount();
    std::mt19937 random(7);
    std::vector<Small *> live;
    size_t most = 0;
    for (int turn = 0; turn < 60000; ++turn) {
        const auto letter = uint8_t(1 + turn % 255);
        // The number of objects grows in the first half, and shrinks in the second.
        if (live.empty() || random() % 10 < (turn < 30000 ? 8 : 3)) {
            switch (random() % 4) {
            case 0:
                live.push_back(new Small(letter));
                break;
            case 1:
                live.push_back(new Larger<300>(letter));
                break;
            case 2:
                live.push_back(new Larger<1900>(letter));
                break;
            case 3:
                live.push_back(new Larger<5000>(letter));
                break; // too large for the blocks, so it is on the heap
            }
            most = std::max(most, SceneMemory::GetBlockCount());
        } else {
            std::swap(live[random() % live.size()], live.back());
            ASSERT_TRUE(live.back()->IsIntact());
            delete live.back();
            live.pop_back();
        }
    }
#ifndef __SANITIZE_ADDRESS__ // with the address sanitizer, all objects are on the heap
    EXPECT_GT(most, before);
#endif
    for (const Small *object : live) {
        ASSERT_TRUE(object->IsIntact());
        delete object;
    }
    EXPECT_LE(SceneMemory::GetBlockCount(), std::max<size_t>(before, 1) + 1);
}

} // namespace
} // namespace kivo::world
