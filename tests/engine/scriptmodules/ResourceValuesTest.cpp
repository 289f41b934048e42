#include "engine/scriptmodules/ResourceValues.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/script/Module.h"
#include "tests/engine/python/Host.h"

using namespace kivo;
using namespace kivo::tests;

namespace {

struct Mesh final : SharedObject {
    explicit Mesh(bool &isThere) : SharedObject(ResType::Mesh), isThere(isThere) { SetName("box.mesh"); }
    ~Mesh() override { isThere = false; }
    int32_t Load() override { return -5; }
    bool &isThere;
};

struct Task final : common::AsyncData {
    int32_t GetProgress() override { return progress; }
    void StartLoad() override {}
    void Execute() override {}
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return "a.gim"; }
    int32_t progress = 0xFFFF;
};

void SetGlobal(const char *name, const python::Ref &value) { PyDict_SetItemString(Globals(), name, value.Get()); }

} // namespace

TEST(ResourceValues, SharedObjects) {
    struct Game : FakeGame {
        void RemoveEvents(const void *object) override { removed = object; }
        const void *removed = nullptr;
    } game;
    kivo::game::SetCurrent(&game);
    bool isThere = true;
    auto *mesh = new Mesh(isThere);
    SetGlobal("r", python::MakeValue(python::Resource::Share(mesh)));
    EXPECT_EQ(Evaluate("r, r.state, r.progress, r.cancel()"), "(box.mesh, 0, 1, None)");
    EXPECT_EQ(game.removed, mesh);
    mesh->EnsureLoaded();
    EXPECT_EQ(Evaluate("r.state, r.progress"), "(3, -5)");
    EXPECT_EQ(Evaluate("type(r)()"), "TypeError: game3d.shared_object can't be instancing alone!");
    EXPECT_EQ(Evaluate("type('own', (type(r),), {})()"), "TypeError: game3d.shared_object can't be instancing alone!");
    EXPECT_EQ(Execute("del r"), "");
    EXPECT_FALSE(isThere);
    kivo::game::SetCurrent(&Host::Get().game);
}

TEST(ResourceValues, Tasks) {
    Task task;
    python::ScriptLink link;
    python::Ref object = python::AsyncTask::Wrap(task, link);
    SetGlobal("t", object);
    constexpr std::pair<int32_t, const char *> states[] = {{0xFFFF, "0"}, {1, "1"}, {0, "2"}, {-1, "3"}};
    for (auto [progress, state] : states) {
        task.progress = progress;
        EXPECT_EQ(Evaluate("t.state"), state);
    }
    EXPECT_EQ(Evaluate("t, t.valid, t.cancel(), t.valid"), "(a.gim, True, None, False)");
    EXPECT_TRUE(task.cancelled);
    link.Detach();
    ExpectResults({
        {"t.valid", "False"},
        {"t.state", "RuntimeError: Invalid async_task, which has been destroyed!"},
        {"t.cancel()", "RuntimeError: Invalid async_task, which has been destroyed!"},
        {"type(t)()", "TypeError: async_task only created by engine"},
    });
}

TEST(ResourceValues, DataProviders) {
    struct FakeVideo final : dyntex::IDataProvider {
        void GetTransform(float matrix[16]) const override {
            for (int i = 0; i < 16; ++i) matrix[i] = float(i);
        }
        int32_t GetWidth() const override { return 640; }
        int32_t GetHeight() const override { return 480; }
        image::PixelFormat GetPixelFormat() const override { return {}; }
        dyntex::DeviceType GetDeviceType() const override { return dyntex::DeviceType::PixelBuffer; }
        bool HasData() const override { return false; }
    };
    python::RequireDyntexModule();
    python::RequireDyntexModule(); // the second call finds the existing module
    SetGlobal("film", python::MakeValue(python::DataProvider(std::make_shared<FakeVideo>())));
    ExpectResults({
        {"film, film.size, film.transform[:3], len(film.transform)",
         "(dyntex.data_provider, (640, 480), (0.0, 1.0, 2.0), 16)"},
        {"__import__('dyntex').data_provider()", "RuntimeError: Can't init dyntex.data_provider directly!"},
    });
}
