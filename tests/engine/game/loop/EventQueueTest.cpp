#include "engine/game/loop/EventQueue.h"

#include "engine/common/IEvent.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

#include <functional>

namespace kivo::game {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

std::vector<std::string> s_fired;
std::vector<std::string> s_released;

struct TestEvent final : common::EventBase {
    explicit TestEvent(std::string name, bool once = true) : name_(std::move(name)), once_(once) {}
    ~TestEvent() override {
        EXPECT_FALSE(firing_) << name_ << " is released while it fires";
        s_released.push_back(name_);
        if (onRelease) onRelease();
    }
    const char *GetTypeName() const override { return "TestEvent"; }
    bool IsReady() override { return ready; }
    void Fire() override {
        firing_ = true;
        s_fired.push_back(name_);
        if (onFire) onFire();
        firing_ = false;
    }
    bool IsOnce() const override { return once_; }
    bool IsScriptCall() const override { return isScriptCall; }
    bool Find(const void *) const override { return false; }
    uint32_t GetId() const override { return ++idCalls, EventBase::GetId(); }

    bool ready = true, isScriptCall = false;
    mutable int idCalls = 0; // number of GetId() calls
    std::function<void()> onFire, onRelease;

private:
    std::string name_;
    bool once_;
    bool firing_ = false;
};

struct EventQueueTest : testing::Test {
    EventQueueTest() {
        s_fired.clear();
        s_released.clear();
    }
    TestEvent *Add(const char *name, bool once = true) {
        auto *event = new TestEvent(name, once);
        queue.Register(event);
        return event;
    }
    std::vector<std::string> Process() {
        s_fired.clear();
        queue.Process();
        return s_fired;
    }
    EventQueue queue;
};

TEST_F(EventQueueTest, FiresInOrderAndReleasesEventsOnce) {
    Add("a");
    TestEvent *timer = Add("timer", false);
    Add("later")->ready = false;
    Add("b")->onFire = [this] { Add("from b"); };
    EXPECT_THAT(Process(), ElementsAre("a", "timer", "b"));
    EXPECT_THAT(s_released, UnorderedElementsAre("a", "b"));
    EXPECT_THAT(Process(), ElementsAre("timer", "from b"));
    const uint32_t last = Add("last", false)->GetId();
    timer->idCalls = 0;
    queue.Remove(last);
    EXPECT_EQ(timer->idCalls, 0) << "a cancel costs more the more events wait";
    queue.Remove(timer);
    EXPECT_THAT(Process(), IsEmpty());
    EXPECT_THAT(s_released, UnorderedElementsAre("a", "b", "from b", "last", "timer"));
    queue.RemoveAll();
}

// Events cancel each other while they fire. Each must be released exactly once, and never inside its own Fire.
TEST_F(EventQueueTest, EventsCanCancelEachOther) {
    struct Case {
        const char *name;
        bool once;
        // Called from Fire() of the first event.
        std::function<void(EventQueue &, TestEvent *first, TestEvent *second)> cancel;
        std::vector<std::string> fired;
        std::vector<std::string> released;
    } cases[] = {
        {"itself", true, [](auto &queue, auto *first, auto *) { queue.Remove(first); }, {"1", "2"}, {"1", "2"}},
        {"itself by id",
         true,
         [](auto &queue, auto *first, auto *) { queue.Remove(first->GetId()); },
         {"1", "2"},
         {"1", "2"}},
        {"itself, repeating", false, [](auto &queue, auto *first, auto *) { queue.Remove(first); }, {"1", "2"}, {"1"}},
        {"itself twice",
         false,
         [](auto &queue, auto *first, auto *) {
             queue.Remove(first);
             queue.Remove(first);
         },
         {"1", "2"},
         {"1"}},
        {"the next", true, [](auto &queue, auto *, auto *second) { queue.Remove(second); }, {"1"}, {"2", "1"}},
        {"the next by id",
         true,
         [](auto &queue, auto *, auto *second) { queue.Remove(second->GetId()); },
         {"1"},
         {"2", "1"}},
        {"the next, repeating", false, [](auto &queue, auto *, auto *second) { queue.Remove(second); }, {"1"}, {"2"}},
        {"the next by its flag", true, [](auto &, auto *, auto *second) { second->Cancel(); }, {"1"}, {"1", "2"}},
        {"all, repeating", false, [](auto &queue, auto *, auto *) { queue.RemoveAll(); }, {"1"}, {"2", "1"}},
    };
    for (const Case &test : cases) {
        SCOPED_TRACE(test.name);
        s_released.clear();
        TestEvent *first = Add("1", test.once);
        TestEvent *second = Add("2", test.once);
        first->onFire = [&] { test.cancel(queue, first, second); };
        EXPECT_EQ(Process(), test.fired);
        EXPECT_THAT(s_released, testing::UnorderedElementsAreArray(test.released));
        queue.RemoveAll();
        EXPECT_THAT(s_released, UnorderedElementsAre("1", "2"));
    }
}

TEST_F(EventQueueTest, RemoveAllKeepsEventsThatAreAddedMeanwhile) {
    Add("a")->onRelease = [this] { Add("b")->onRelease = [this] { Add("c"); }; };
    queue.RemoveAll();
    EXPECT_THAT(s_released, ElementsAre("a"));
    queue.RemoveAll();
    queue.RemoveAll();
    EXPECT_THAT(s_released, ElementsAre("a", "b", "c"));
}

TEST_F(EventQueueTest, RefusesAnEventThatIsQueued) {
    tests::CapturedLog log;
    TestEvent *event = Add("a");
    uint32_t id = event->GetId();
    EXPECT_EQ(queue.Register(event), 0u);
    EXPECT_EQ(event->GetId(), id);
    EXPECT_TRUE(log.Has("Event has already been registered to Event Queue"));
    EXPECT_THAT(Process(), ElementsAre("a"));
}

TEST(EventQueueIds, WrapAroundAndSkipZero) {
    EventQueue queue(0);
    auto *first = new TestEvent("1", false);
    EXPECT_EQ(queue.Register(first), 1u);
    EventQueue old(~0u - 2);
    TestEvent *events[] = {new TestEvent("a", false), new TestEvent("b", false)};
    EXPECT_EQ(old.Register(events[0]), ~0u - 1);
    EXPECT_EQ(old.Register(events[1]), 1u) << "neither the greatest number nor 0";
    queue.RemoveAll();
    old.RemoveAll();
}

TEST_F(EventQueueTest, ShutdownLogsEventsOfTheEngine) {
    tests::CapturedLog log;
    Add("a")->isScriptCall = true;
    queue.Shutdown();
    EXPECT_FALSE(log.Has("not Removed"));
    Add("b", false);
    queue.Shutdown();
    EXPECT_THAT(s_released, ElementsAre("a", "b"));
    EXPECT_TRUE(log.Has("Event is not Removed while game ended, type:[TestEvent],  info: []"));
    queue.Shutdown();
}

} // namespace
} // namespace kivo::game
