#include "engine/game/loader/AsyncLoader.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/script/SpaceObjectCreationTask.h"
#include "tests/engine/world/script/ScriptFixture.h"
#include "tests/support/FakeRecorder.h"

#include <thread>

using namespace kivo;
using namespace kivo::tests;

namespace {

// The loader thread only starts when the test calls for it. Meshes with names that begin with "bad" fail to load. Those
// with "left" must be completed in a frame.
class ScriptLoading : public WorldScriptTest, game::IResFactory {
protected:
    struct Mesh final : SharedObject {
        explicit Mesh(const char *name) : SharedObject(ResType::Mesh) {
            SetName(name);
            AddRef();
            ++live;
        }
        ~Mesh() override { --live; }
        int32_t Load() override {
            ++loads;
            loadingThread = std::this_thread::get_id();
            if (GetName().View().starts_with("left")) ++common::AsyncData::leftWork;
            return GetName().View().starts_with("bad") ? -1 : 0;
        }
    };

    ScriptLoading() {
        loads = 0;
        common::g_interfaces.asyncLoader = &loader;
        loader.RegisterFactory(ResType::Mesh, this);
        world::SpaceObjectCreationTask::SetMaker(
            ResType::Mesh, [](SharedObject &mesh, const world::CreationRequest &) -> world::ISpaceObject * {
                makingThread = std::this_thread::get_id();
                return new FakeModel(mesh.GetName().c_str());
            });
        Run("heard = []\ndef hear(*arguments): heard.append(arguments)");
    }
    ~ScriptLoading() override {
        Run("heard = task = None");
        game.events.RemoveAll();
        loader.Shutdown();
        EXPECT_EQ(live, 0);
        common::g_interfaces.asyncLoader = nullptr;
    }
    SharedObject *Create(const char *name, bool) override { return new Mesh(name); }

    void FinishLoads() {
        loader.Init(recorder, {});
        while (loader.GetTaskCount() > 0) std::this_thread::yield();
        loader.WaitIdle(-1);
    }

    static inline std::atomic<int> live, loads;
    static inline std::thread::id loadingThread, makingThread;
    std::atomic<int> frame = 0;
    FakeRecorder recorder;
    game::AsyncLoader loader{frame};
};

} // namespace

TEST_F(ScriptLoading, LoadsAResourceImmediately) {
    Expect({
        {"[(r, r.state) for r in world.create_res_object('a.gim'), world.create_res_object('b', world.RES_TYPE_MESH)]",
         "[(a.gim, 2), (b, 2)]"},
        {"del r", ""},
        {"world.create_res_object('bad.gim')", "ValueError: resource [bad.gim] create error!"},
        {"world.create_res_object('a.what')", "ValueError: resource [a.what] create error!"},
        {"world.create_res_object('a.gim', 0, 2, 5)", "TypeError: invalid callback !"},
    });
}

TEST_F(ScriptLoading, LoadsAResourceInTheBackground) {
    Run("task = world.create_res_object('a.gim', 0, 2, lambda r: hear(r, task.valid), None)\n"
        "world.create_res_object('b.gim', 0, 255, hear, 'data')\n"
        "world.create_res_object('bad.gim', 0, 1, hear)\n"
        "world.create_res_object('c.gim', 0, 1, hear).cancel()\n"
        "world.create_res_object('d.gim', 0, 1, lambda r: 1 / 0)");
    game.events.Process();
    Expect({{"task, task.valid, task.state, heard", "(a.gim, True, 0, [])"}});
    EXPECT_EQ(loader.GetQueuedNames(1)[0].View(), "b.gim");

    FinishLoads();
    game.events.Process();
    Expect({
        {"heard, task.valid", "([(a.gim, True), (b.gim, 'data'), (None,)], False)"},
        {"errors", "['ZeroDivisionError']"},
    });
    EXPECT_EQ(live, 2);
}

TEST_F(ScriptLoading, ATaskEndsInTheNextFrame) {
    Run("task = create_async('left.gim', hear)");
    FinishLoads();
    game.events.Process();
    Expect({{"heard, task.state, task.state", "([], 1, 2)"}});
    game.events.Process();
    Expect({{"len(heard)", "1"}});
    ++common::AsyncData::finishedWork;
}

TEST_F(ScriptLoading, APreloadLastsAsLongAsItsTask) {
    Run("task = world.create_res_object('kept.gim', 0, 2)");
    EXPECT_FALSE(game.events.FindIf([](common::IEvent *) { return true; }));
    Run("world.create_res_object('dropped.gim', 0, 2)");
    FinishLoads();
    game.events.Process();
    EXPECT_EQ(loads, 2);
    EXPECT_EQ(live, 1);
    Expect({{"task.state", "2"}, {"task = None", ""}});
    EXPECT_EQ(live, 0);
}

TEST_F(ScriptLoading, APreloadMayOutliveTheLoader) {
    Run("task = world.create_res_object('late.gim', 0, 2)");
    loader.Shutdown();
    Expect({{"task.state", "0"}});
    // If the loader had released the task, the pool would return the same one again.
    Expect({{"world.create_res_object('other.gim', 0, 2).cancel(), task.valid", "(None, True)"}});
}

TEST_F(ScriptLoading, CreatesObjectsOnTheMainThread) {
    Expect({
        {"create_async('a.gim', hear, None, 0)", "TypeError: ASYNC_NONE is invalid!"},
        {"create_async('a.gim', None)", "TypeError: Invalid callback!"},
    });
    Run("task = create_async('a.gim', lambda m, data, own: hear(m, data, own is task, own.valid), 'data')\n"
        "create_async('bad.gim', hear)\n"
        "create_async('a.what', hear)\n"
        "create_async('early.gim', hear).cancel()\n"
        "late = create_async('late.gim', hear)");
    FinishLoads();
    Run("late.cancel()");
    game.events.Process();
    Expect({
        {"heard[0][1:], heard[1:]", "(('data', True, False), [(None, None, bad.gim), (None, None, a.what)])"},
        {"heard[0][0].name, xyz(heard[0][0].position), heard[0][0].get_scene()", "('a.gim', (0.0, 0.0, 0.0), None)"},
    });
    EXPECT_TRUE(log.Has("Invalid object loading a.what"));
    EXPECT_EQ(loads, 3);
    EXPECT_EQ(makingThread, std::this_thread::get_id());
    EXPECT_NE(loadingThread, std::this_thread::get_id());
}
