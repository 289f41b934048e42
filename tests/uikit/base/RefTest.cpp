/*
 * Checks when reference-counted objects die and who hears of it. Items append their letter to a
 * string as they are destroyed, so a test reads the order of deaths from that string. A fake
 * script engine puts itself in the ScriptEngineManager for its own lifetime and records what it is
 * told. The WalkList tests change a list during a walk and compare which items were met, kept and
 * destroyed.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/ScriptEngine.h"

#include <random>

namespace cocos2d {
namespace {

struct Item : Ref, WalkListItem {
    explicit Item(char letter = '?', std::string *ends = nullptr) : name(letter), ended(ends) {}
    ~Item() override {
        if (ended) *ended += name;
        if (onEnd) onEnd();
    }
    char name;
    std::string *ended;
    std::function<void()> onEnd;
};

struct Engine : ScriptEngineProtocol {
    Engine() { ScriptEngineManager::getInstance()->setScriptEngine(this); }
    ~Engine() override { ScriptEngineManager::getInstance()->setScriptEngine(nullptr); }
    ccScriptType getScriptType() override { return type; }
    void removeScriptObjectByObject(Ref *object) override { removed.push_back(object->_scriptWrapper); }
    // The script data in these tests points to an int that serves as the count.
    void retainScriptObject(void *count) override { ++*static_cast<int *>(count); }
    void releaseScriptObject(void *count) override { --*static_cast<int *>(count); }

    ccScriptType type = kScriptTypePython;
    std::vector<void *> removed;
};

using RefTest = KitTest;

TEST_F(RefTest, UnretainedObjectsAreDeletedWithThePool) {
    std::string ended;
    Item *first = makeAutoreleased<Item>('a', &ended);
    const RefPtr kept(makeAutoreleased<Item>('b'));
    // The item that this destructor makes while the pool is being emptied waits for the next tick:
    // ended is "a" after the first and "ac" after the second.
    first->onEnd = [&] { makeAutoreleased<Item>('c', &ended); };
    EXPECT_EQ(kept->getObjectId(), first->getObjectId() + 1);
    tick(0);
    EXPECT_EQ(ended, "a");
    EXPECT_EQ(kept->getReferenceCount(), 1u);
    tick(0);
    EXPECT_EQ(ended, "ac");
}

TEST_F(RefTest, ObjectsOfAllThreadsHaveUniqueIds) {
    const uint32_t before = makeRef<Item>()->getObjectId();
    auto make = [] {
        for (int i = 0; i < 20000; ++i) makeRef<Item>();
    };
    std::thread other(make);
    make();
    other.join();
    // The first item took the id before and the two threads took 20000 each, so the next one is
    // before + 40000 + 1.
    EXPECT_EQ(makeRef<Item>()->getObjectId(), before + 40001);
}

TEST_F(RefTest, NotifiesTheScriptEngineOnceOfDeletedObjects) {
    Engine engine;
    int wrapper;
    auto wrapped = makeRef<Item>();
    wrapped->_scriptWrapper = &wrapper;
    wrapped->onEnd = [&] { EXPECT_EQ(engine.removed.size(), 1u) << "before any destructor runs"; };
    wrapped = nullptr;
    makeRef<Item>();
    std::optional<Item>(std::in_place)->_scriptWrapper = &wrapper; // an object on the stack
    engine.type = kScriptTypeLua;
    // An item without a wrapper was reported as nullptr under Python, but under Lua it adds no
    // entry.
    makeRef<Item>();
    EXPECT_THAT(engine.removed, testing::ElementsAre(&wrapper, nullptr, &wrapper));
}

TEST_F(RefTest, NodesKeepTheirScriptDataThroughTheEngine) {
    Engine engine;
    int first = 0, second = 0;
    auto node = makeRef<Node>();
    node->setScriptData(&first);
    node->setScriptData(&first);
    EXPECT_EQ(first, 1);
    node->setScriptData(&second);
    EXPECT_EQ(std::pair(first, second), std::pair(0, 1));
    node = nullptr;
    EXPECT_EQ(second, 0);
}

struct WalkListTest : testing::Test {
    WalkListTest() {
        for (char letter : {'a', 'b', 'c', 'd'}) list.add(makeRef<Item>(letter, &ended));
    }
    std::string names() const {
        std::string text;
        for (Item *item : list) text += item->name;
        return text;
    }
    std::string ended;
    WalkList<Item> list;
};

TEST_F(WalkListTest, VisitsOnlyItemsThatStillExist) {
    std::string met;
    list.walk([&](Item *item) {
        met += item->name;
        if (item->name != 'b') return;
        // Removing b moves c to index 1, so both go. The nested walk meets a, d and e, while the
        // outer one goes on to d but not to e, which was added after it began.
        list.remove(item);
        list.remove(list.at(1));
        list.add(makeRef<Item>('e'));
        list.walk([&](Item *inner) { met += char(std::toupper(inner->name)); });
        // Sorting is refused during a walk, and the removed items stay alive until the outer walk
        // is over.
        EXPECT_FALSE(list.sort([](Item *x, Item *y) { return x->name > y->name; }));
        EXPECT_EQ(ended, "");
    });
    EXPECT_EQ(met, "abADEd");
    EXPECT_EQ(ended, "bc");
    EXPECT_EQ(names(), "ade");
}

TEST_F(WalkListTest, DestructorsMayUseTheList) {
    Item *last = list.back();
    list.at(0)->onEnd = [&] { list.remove(last); };
    // Returning true ends the walk, so a is removed but b is not. The death of a then removes d.
    list.walk([&](Item *item) { return list.remove(item); });
    EXPECT_EQ(names(), "bc");
    EXPECT_EQ(ended, "ad");
}

TEST_F(WalkListTest, MatchesAVectorDuringRandomChanges) {
    std::vector<Item *> model(list.begin(), list.end());
    std::mt19937 random(1);
    for (int step = 0; step < 5000; ++step) {
        // An empty model has to grow, since the modulo by its size below would divide by zero.
        if (model.empty() || random() % 2) {
            list.add(makeRef<Item>());
            model.push_back(list.back());
        } else {
            const size_t index = random() % model.size();
            ASSERT_EQ(list.at(index), model[index]);
            ASSERT_TRUE(list.remove(model[index]));
            model.erase(model.begin() + ptrdiff_t(index));
        }
        ASSERT_TRUE(std::ranges::equal(list, model));
    }
    EXPECT_FALSE(list.remove(makeRef<Item>()));
}

} // namespace
} // namespace cocos2d
