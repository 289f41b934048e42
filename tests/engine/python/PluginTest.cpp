#include "tests/engine/python/Host.h"

#include "engine/common/module/IModule.h"
#include "engine/game/modules/LibraryMgr.h"
#include "engine/python/PythonApi.h"

using namespace kivo;
using namespace kivo::tests;

namespace {

int updates = 0, ends = 0;

python::PluginEntry *InitCounting(game::PythonApiLookup find) {
    static python::PluginEntry entry = {[](int) { return ++updates; }, [](int) { return 0; },
                                        [](int) { return ++ends; }};
    auto *api = static_cast<const python_api_2_1 *>(find("PythonApi2.1"));
    if (!api || find("PythonApi3.0") || find("PythonApi2.0") != api) return nullptr;
    PyMethodDef none[] = {{}};
    static auto *functions = new PyMethodDef[1](none[0]);
    api->PyModule_AddIntConstant(api->Py_InitModule4("counting", functions, nullptr, nullptr, 1013), "five", 5);
    return &entry;
}

python::PluginEntry *InitNothing(game::PythonApiLookup) { return nullptr; }

} // namespace

TEST(Plugin, LoadsByFileName) {
    CapturedLog log;
    Host &host = Host::Get();
    game::LibraryMgr libraries(host.directory);
    host.directory.Register("ILibraryMgr_1.0", static_cast<game::ILibraryMgr *>(&libraries));
    libraries.RegisterStatic("counting.dll", nullptr, InitCounting);
    libraries.RegisterStatic("refusing.dll", nullptr, InitNothing);
    libraries.RegisterStatic("plain.dll", nullptr, nullptr);

    ASSERT_EQ(Execute("import game3d"), "");
    ExpectResults({
        {"game3d.load_plugin('counting.dll'), game3d.load_plugin('Counting.DLL')", "(None, None)"},
        {"__import__('counting').five", "5"},
        {"game3d.load_plugin('refusing.dll')", "ValueError: Load plugin failed: refusing.dll"},
        {"game3d.load_plugin('plain.dll')", "ValueError: Load plugin failed: plain.dll"},
        {"game3d.load_plugin('no_such.dll')", "ValueError: Load plugin failed: no_such.dll"},
    });
    EXPECT_TRUE(log.Has("Plugin (refusing.dll) has not been initialized!"));
    host.python.Update();
    EXPECT_EQ(updates, 1); // loaded twice, but called once in each frame
    EXPECT_EQ(ends, 0);
    host.python.FinishFrame();
    EXPECT_EQ(ends, 1);

    // The engine can load a library that is not a plug-in.
    EXPECT_NE(libraries.Load("plain.dll", false), nullptr);
    EXPECT_NE(libraries.Load("refusing.dll", false), nullptr);
    host.directory.Register("ILibraryMgr_1.0", nullptr);
}

TEST(Plugin, EntryPointsHaveFixedPositions) {
    const python_api_2_1 &api = *FindPythonApi("PythonApi2.1");
    // The first version has 177 entries, and the second has 212.
    EXPECT_EQ(sizeof(python_api_2_0), 177 * sizeof(void *));
    EXPECT_EQ(sizeof(python_api_2_1), 212 * sizeof(void *));
    EXPECT_EQ(reinterpret_cast<void *const *>(&api)[83], Py_None);
    EXPECT_EQ(reinterpret_cast<void *const *>(&api)[211], reinterpret_cast<void *>(PyErr_WarnEx));

    python::Ref vector = python::Ref::Take(api.NewVector());
    EXPECT_TRUE(api.IsVector(vector.Get()));
    EXPECT_FALSE(api.IsVector2(vector.Get()));
    EXPECT_FALSE(api.IsVector(nullptr));
    EXPECT_TRUE((api.PyString_Check)(python::Ref::Take(api.PyObject_Repr(vector.Get())).Get()));
    EXPECT_EQ(api.GetInterfaceMgr(), &Host::Get().directory);
}
