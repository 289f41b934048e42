#include "engine/render/cache/ShaderTask.h"

#include "engine/render/FrameCounters.h"
#include "tests/engine/render/effect/TechniqueFixture.h"
#include "tests/support/BlockedLoader.h"

namespace kivo::render {
namespace {

struct RequestedShaders : TechniqueFixture {
    RequestedShaders() { task.SetEnabled(true); }
    ~RequestedShaders() override { task.SetEnabled(false); }

    ShaderTask &task = ShaderTask::Instance();
};

TEST_F(RequestedShaders, RunBeforeAllOtherLoads) {
    static PiecewiseTask &others = *new PiecewiseTask("others", common::AsyncPriority::High);
    std::string order;
    {
        const tests::BlockedLoader blockedLoader;
        for (int piece = 0; piece < 3; ++piece) others.Add([&] { order += 'o'; });
        for (int piece = 0; piece < 2; ++piece) task.Add([&] { order += 's'; });
    }
    while (others.GetProgress()) loader.WaitIdle(1);
    EXPECT_EQ(order, "ssooo");
}

TEST_F(RequestedShaders, DoNotPreventAReload) {
    techniques.SetKeepUnreferenced(false);
    const tests::BlockedLoader blockedLoader;
    for (const char *gloss : {"1.000000", "2.000000"}) {
        WriteEffect("a.kfx", "float gloss = " + std::string(gloss) + ";");
        EXPECT_EQ(Get("a.fx::T")->GetParamTable()->ToString(0), gloss);
    }
}

TEST_F(RequestedShaders, AreAwaitedWhileTheLoaderCompilesOthers) {
    WriteEffect("a.kfx");
    std::atomic<int> left = 6;
    for (int others = left; others; --others)
        task.Add([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            --left;
        });
    const auto technique = Get("a.fx::T");
    for (bool waits = true; left; ++g_frameNumber) {
        EXPECT_TRUE(waits);
        waits = technique->AreShadersPending();
    }
    while (task.GetProgress()) loader.WaitIdle(1);
    EXPECT_FALSE(technique->AreShadersPending());
}

} // namespace
} // namespace kivo::render
