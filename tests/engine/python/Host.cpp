#include "tests/engine/python/Host.h"

#include "engine/common/module/IModule.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/python/Module.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace kivo::tests {

Host &Host::Get() {
    static Host host;
    return host;
}

namespace {

void WriteScript(const char *name, const char *code) {
    std::filesystem::create_directories(KIVO_TEST_GAME "/script/engine");
    std::ofstream(std::string(KIVO_TEST_GAME "/script/") + name) << code;
}

class HostEnvironment final : public testing::Environment {
public:
    void SetUp() override {
        WriteScript("init.py",
                    "import sys\npath = list(sys.path)\n"
                    "class Importer(object):\n"
                    "    def find_module(self, name, path=None): return self if name == 'unpacked' else None\n"
                    "    def load_module(self, name): raise NameError('get file failed')\n"
                    "sys.meta_path.append(Importer())\n");
        WriteScript("game.py", "calls = []\n"
                               "def add(a, b): return a + b\n"
                               "def fail(): raise ValueError('on purpose')\n"
                               "def text(): return 'text'\n"
                               "def record(*arguments): calls.append(arguments)\n"
                               "absent = None\n"
                               "number = 5\n");
        WriteScript("broken.py", "import no_such_module\n");
        WriteScript("misspelt.py", "undefined\n");

        Host &host = Host::Get();
        kivo::game::SetCurrent(&host.game);
        EXPECT_TRUE(python::GetModule()->Init(host.directory));
        // The scripts have not started yet.
        EXPECT_EQ(host.python.CallModuleFunction("game", "add", nullptr, nullptr, "(ii)", 1, 2), -1);
        CapturedLog log;
        ASSERT_TRUE(host.python.Start(game::RecordMode::None, KIVO_TEST_GAME "/script"));
    }

    // Also tests the end of the scripts: no script may run after it.
    void TearDown() override {
        Host &host = Host::Get();
        {
            CapturedLog log;
            log.SetLevel(-100);
            python::Ref held = python::Ref::Take(PyList_New(0));
            Execute("import game, gc\n"
                    "class Last(object):\n    def __del__(self): import sys; sys.modules['made_late'] = 1\n"
                    "game.last = Last()\n");
            Execute("import math3d\nmath3d.left = math3d.vector = game.last");
            int farewells[2];
            EXPECT_EQ(pipe2(farewells, O_NONBLOCK), 0);
            Execute("import os, sys\nsys.exitfunc = lambda write = os.write: write(" + std::to_string(farewells[1]) +
                    ", 'x')");
            host.python.EndScripts();
            python::GetModule()->Prerelease();
            EXPECT_TRUE(log.Has("Clear module \"game\""));
            EXPECT_EQ(Evaluate("Last"), "None"); // cleared, like everything that the console has defined
            EXPECT_FALSE(log.Has("Clear module \"math3d\""));
            EXPECT_EQ(Evaluate("type(__import__('math3d').vector).__name__"), "'type'");
            EXPECT_FALSE(PyObject_HasAttrString(PyImport_AddModule("math3d"), "left"));
            python::GetModule()->Release();
            char said[2];
            EXPECT_EQ(read(farewells[0], said, sizeof said), 1); // sys.exitfunc was called once
            for (const int end : farewells) close(end);
        }
        EXPECT_FALSE(host.python.IsStarted());
        EXPECT_EQ(host.python.CallModuleFunction("game", "add", nullptr, nullptr, "(ii)", 1, 2), -1);
        EXPECT_EQ(host.python.GetModuleAttr("game", "number", "i", nullptr), -1);
        EXPECT_EQ(host.python.SetModuleAttr("game", "number", "i", 6), -1);
        host.python.Update();
        host.python.DumpScriptStack();
        kivo::game::SetCurrent(nullptr);
    }
};

const testing::Environment *const environment = testing::AddGlobalTestEnvironment(new HostEnvironment);

} // namespace

} // namespace kivo::tests
