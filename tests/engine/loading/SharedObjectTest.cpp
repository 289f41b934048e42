#include "engine/loading/SharedObject.h"

#include "engine/utils/profiling/IMemProfiler.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>

namespace kivo {

struct TestResource final : SharedObject {
    explicit TestResource(std::function<int32_t(TestResource &)> load = {})
        : SharedObject(ResType::Mesh), load_(std::move(load)) {
        SetName("a.gim");
    }
    ~TestResource() override { ++destroyed; }
    int32_t Load() override {
        ++loads;
        return load_ ? load_(*this) : 0;
    }
    void OnLoaded(uint32_t size) override { sizes.push_back(size); }

    int loads = 0;
    std::vector<uint32_t> sizes;
    static inline int destroyed;

private:
    std::function<int32_t(TestResource &)> load_;
};

// Not in the anonymous namespace, and never inlined, so that the call stack shows this function by name.
[[gnu::noinline]] void UseResource(TestResource &resource) {
    resource.AddRef();
    asm volatile(""); // no tail call
}
[[gnu::noinline]] void DropResource(TestResource &resource) {
    resource.Release();
    asm volatile("");
}

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(SharedObjectTest, IsDeletedAfterTheLastRelease) {
    TestResource::destroyed = 0;
    auto *resource = new TestResource;
    EXPECT_FALSE(resource->AddRefIfUsed());
    EXPECT_EQ(resource->AddRef(), 1);
    EXPECT_EQ(resource->DecRef(), 0) << "and stays alive";
    resource->AddRef();
    EXPECT_TRUE(resource->AddRefIfUsed());
    resource->Release();
    EXPECT_EQ(TestResource::destroyed, 0);
    resource->Release();
    EXPECT_EQ(TestResource::destroyed, 1);
}

TEST(SharedObjectTest, LoadsOnceForAllThreads) {
    TestResource resource([](auto &) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return 0;
    });
    EXPECT_EQ(resource.GetLoadCode(), 1);
    std::atomic<int> loaded = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back([&] { loaded += resource.EnsureLoaded(); });
    threads.clear();
    EXPECT_EQ(loaded, 4);
    EXPECT_EQ(resource.loads, 1);
    EXPECT_EQ(resource.GetLoadState(), LoadState::Loaded);
    EXPECT_EQ(resource.GetLoadCode(), 0);
    EXPECT_THAT(resource.sizes, ElementsAre(0u));
}

TEST(SharedObjectTest, StaysFailed) {
    TestResource resource([](auto &) { return -7; });
    EXPECT_FALSE(resource.EnsureLoaded());
    EXPECT_FALSE(resource.EnsureLoaded());
    EXPECT_EQ(resource.loads, 1);
    EXPECT_EQ(resource.GetLoadState(), LoadState::Failed);
    EXPECT_EQ(resource.GetLoadCode(), -7);
    EXPECT_THAT(resource.sizes, ElementsAre());
}

TEST(SharedObjectTest, FailsIfItNeedsItself) {
    tests::CapturedLog log;
    TestResource resource([](TestResource &self) { return self.EnsureLoaded() ? 0 : -1; });
    EXPECT_FALSE(resource.EnsureLoaded());
    EXPECT_TRUE(log.Has("Resource [a.gim] needs itself to load"));
}

TEST(SharedObjectTest, ReportsItsMemorySize) {
    struct Profiler final : utils::IMemProfiler {
        Profiler() { common::g_interfaces.memProfiler = this; }
        ~Profiler() { common::g_interfaces.memProfiler = nullptr; }
        void BeginLoad(const char *name, utils::MemLoadKind) override { calls.push_back(std::string("begin ") + name); }
        uint32_t EndLoad() override {
            calls.push_back("end");
            return 4711;
        }
        void AbortLoad() override { calls.push_back("abort"); }
        void Start(const char *) override {}
        void Stop() override {}
        void Dump(const char *) override {}
        void DumpLoader() override {}
        void ReleaseFreeMemory() override {}
        void PrintStats() override {}
        std::vector<std::string> calls;
    } profiler;
    TestResource good, bad([](auto &) { return -1; });
    good.EnsureLoaded();
    bad.EnsureLoaded();
    EXPECT_THAT(profiler.calls, ElementsAre("begin a.gim", "end", "begin a.gim", "abort"));
    EXPECT_THAT(good.sizes, ElementsAre(4711u));
    EXPECT_EQ(good.GetLoadedSize(), 4711u);
}

TEST(SharedObjectTest, LogsChangesOfTheReferenceCount) {
    tests::CapturedLog log;
    TestResource resource;
    UseResource(resource);
    resource.AddRef();
    EXPECT_THAT(log.Lines(), ElementsAre()) << "not traced yet";
    resource.SetTraced(true);
    UseResource(resource);
    DropResource(resource);
    std::vector<std::string> firstTwoOfEach; // how deep a stack is known depends on the test library
    for (const auto &line : log.Lines()) {
        if (line.text[0] != ' ') firstTwoOfEach.push_back(line.text);
        if (line.text[0] == ' ' && firstTwoOfEach.back()[0] != ' ') firstTwoOfEach.push_back(line.text);
    }
    EXPECT_THAT(firstTwoOfEach, ElementsAre("RefCountStackTrace [a.gim] [2->3]", HasSubstr("UseResource"),
                                            "RefCountStackTrace [a.gim] [3->2]", HasSubstr("DropResource")));
}

} // namespace
} // namespace kivo
