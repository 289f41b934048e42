#include "engine/game/modules/LibraryMgr.h"

#include "engine/common/module/IModule.h"
#include "engine/game/modules/InterfaceMgr.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace kivo::game {
namespace {

using testing::ElementsAre;

std::vector<std::string> s_steps;

// Each library needs its own type, because the entry function has no parameters.
template <int number>
class Module final : public IModule {
public:
    static inline bool failsInit = false;
    static IModule *Get() {
        static Module module;
        return &module;
    }
    bool Init(IInterfaceMgr &) override {
        Record("Init");
        return !failsInit;
    }
    bool Start(IInterfaceMgr &) override {
        Record("Start");
        return true;
    }
    void Prerelease() override { Record("Prerelease"); }
    void Release() override { Record("Release"); }

private:
    static void Record(const char *step) { s_steps.push_back(step + std::to_string(number)); }
};

python::PluginEntry *InitPlugin(PythonApiLookup) { return nullptr; }

struct LibraryMgrTest : testing::Test {
    LibraryMgrTest() { s_steps.clear(); }
    InterfaceMgr directory;
    LibraryMgr libraries{directory};
};

TEST_F(LibraryMgrTest, CallsEachStepOfAModuleOnce) {
    auto *library = libraries.RegisterStatic("Render.DLL", Module<1>::Get, InitPlugin);
    EXPECT_EQ(libraries.RegisterStatic("render.dll", Module<2>::Get, nullptr), library) << "the first one stays";
    EXPECT_EQ(library->GetSymbol("init_plugin"), reinterpret_cast<Symbol>(InitPlugin));
    EXPECT_EQ(library->GetSymbol("getintf"), nullptr);

    EXPECT_EQ(libraries.Load("render.dll", true), library);
    EXPECT_EQ(libraries.Load("RENDER.dll", true), library);
    EXPECT_TRUE(libraries.Start("render.dll", false));
    libraries.Prerelease("render.dll");
    libraries.ReleaseAll();
    EXPECT_THAT(s_steps, ElementsAre("Init1", "Start1", "Prerelease1", "Release1"));
    EXPECT_EQ(libraries.Load("render.dll", false), nullptr);
}

TEST_F(LibraryMgrTest, ReleasesAudioLast) {
    // By the hashes of their names audio.dll would come before kvapp.dll.
    libraries.RegisterStatic("audio.dll", Module<1>::Get, nullptr);
    libraries.RegisterStatic("kvapp.dll", Module<2>::Get, nullptr);
    libraries.RegisterStatic("collision.dll", Module<3>::Get, nullptr);
    for (const char *name : {"audio.dll", "kvapp.dll", "collision.dll"}) libraries.Load(name, true);
    s_steps.clear();
    libraries.ReleaseAll();
    EXPECT_THAT(s_steps, ElementsAre("Release3", "Release2", "Release1"));
}

TEST_F(LibraryMgrTest, IgnoresModulesThatDidNotStart) {
    libraries.RegisterStatic("world.dll", Module<1>::Get, nullptr);
    libraries.RegisterStatic("terrain.dll", Module<2>::Get, nullptr);
    Module<1>::failsInit = true;
    EXPECT_EQ(libraries.Load("world.dll", true), nullptr);
    Module<1>::failsInit = false;
    EXPECT_FALSE(libraries.Start("world.dll", true)) << "the failed library is gone";
    libraries.Prerelease("terrain.dll");
    libraries.ReleaseAll();
    EXPECT_THAT(s_steps, ElementsAre("Init1"));
}

TEST_F(LibraryMgrTest, FindsUtilsByName) {
    EXPECT_NE(libraries.Load("Utils.DLL", false), nullptr);
    EXPECT_EQ(libraries.Load("folder/utils.dll", false), nullptr);
    EXPECT_EQ(libraries.Load("unknown.dll", true), nullptr);
    libraries.Release("unknown.dll", true);
}

TEST(InterfaceMgrTest, KeepsTheLastPointerOfAName) {
    InterfaceMgr directory;
    int first = 1, second = 2;
    EXPECT_EQ(directory.GetInterface("IGame_1.31"), nullptr);
    directory.Register("IGame_1.31", &first);
    directory.Register("IGame_1.31", &second);
    EXPECT_EQ(directory.GetInterface("IGame_1.31"), &second);
    EXPECT_EQ(directory.GetInterface("IGame_1.30"), nullptr);
    directory.Register("IGame_1.31", nullptr);
    EXPECT_EQ(directory.GetInterface("IGame_1.31"), nullptr);
    directory.Register("Config", &first);
    directory.Clear();
    EXPECT_EQ(directory.GetInterface("Config"), nullptr);
}

} // namespace
} // namespace kivo::game
