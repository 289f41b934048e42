#include "engine/loading/ResourceTable.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

struct Item final : SharedObject {
    explicit Item(int number = 0, int32_t code = 0) : SharedObject(ResType::Mesh), number(number), code(code) {}
    int32_t Load() override { return code; }
    void Release() override;

    const int number, code;
};

using Table = ResourceTable<Item>;

Table &GetTable() {
    static Table table;
    return table;
}

void Item::Release() {
    if (DecRef() != 0) return;
    GetTable().Remove(*this);
    Destroy();
}

auto Make(int number, int32_t code = 0) {
    return [=] { return new Item(number, code); };
}

std::vector<int> GetNumbers() {
    std::vector<int> numbers;
    GetTable().ForEach([&](const Item &item) { numbers.push_back(item.number); });
    return numbers;
}

TEST(ResourceTableTest, ReturnsOneResourcePerNameWhileItIsUsed) {
    Table::Pointer first = GetTable().FindOrAdd("b", Make(1)), other = GetTable().FindOrAdd("a", Make(2));
    EXPECT_EQ(GetTable().FindOrAdd("b", Make(3)), first);
    EXPECT_EQ(first->GetName(), "b");
    EXPECT_EQ(first->GetNameKey(), common::HashString("b"));
    EXPECT_THAT(GetNumbers(), testing::ElementsAre(2, 1));
    first.reset();
    EXPECT_EQ(GetTable().FindOrAdd("b", Make(4))->number, 4);
    EXPECT_EQ(GetTable().FindOrAdd("c", [] { return static_cast<Item *>(nullptr); }), nullptr);
    EXPECT_THAT(GetNumbers(), testing::ElementsAre(2));
}

TEST(ResourceTableTest, ThreadsGetTheResourceThatWasAddedFirst) {
    Table::Pointer faster;
    const Table::Pointer slower = GetTable().FindOrAdd("a", [&] {
        faster = GetTable().FindOrAdd("a", Make(1)); // like another thread that is faster
        return new Item(2);
    });
    EXPECT_EQ(slower, faster);
    EXPECT_THAT(GetNumbers(), testing::ElementsAre(1));
}

TEST(ResourceTableTest, AllowsRetryAfterFailure) {
    Table::Pointer failed = GetTable().FindOrAdd("a", Make(1, -1));
    EXPECT_FALSE(failed->EnsureLoaded());
    EXPECT_EQ(GetTable().FindOrAdd("a", Make(2)), failed);
    const Table::Pointer second = GetTable().FindOrAdd("a", Make(3), HasNotFailed);
    EXPECT_EQ(second->number, 3);
    EXPECT_EQ(GetTable().FindOrAdd("a", Make(4)), second) << "the newest";
    EXPECT_EQ(GetTable().Find("a", [](const Item &item) { return item.number == 1; }), failed);
    failed.reset();
    EXPECT_EQ(GetTable().HoldAll().size(), 1u);
    EXPECT_EQ(GetTable().FindOrAdd("a", Make(5), HasNotFailed), second);
}

} // namespace
} // namespace kivo::game
