#include "engine/python/ISandbox.h"
#include "engine/script/Errors.h"
#include "tests/engine/python/Host.h"

using namespace kivo;
using namespace kivo::tests;
using enum python::SandboxTargetKind;

namespace {

constexpr char kTargets[] = R"(
import sys, weakref
calls = []
level, items, table = 1, [3, 1, 2], {'a': 1}
def launch(*arguments): return 'launched'
def get_level(): return level
def set_level(value): global level; level = value; calls.append(value)
def move(x, y): calls.append((x, y))
def broken(): raise ValueError('no value')
class Lamp(object):
    shade = 'white'
    def __init__(self, power=0): self.power = power
    def get(self): return self.power
    def set(self, power, unit=''): self.power = power; return unit
    @staticmethod
    def set_shade(shade): Lamp.shade = shade
    @classmethod
    def make(cls): return cls(7).power
    def destroy(self): calls.append(self.power); self.child = None; raise ValueError
lamp, other = Lamp(1), Lamp(2)
)";

class Sandbox : public testing::Test {
protected:
    Sandbox() { EXPECT_EQ(Execute(kTargets), ""); }
    ~Sandbox() override {
        box.Clear();
        if (box.IsEntered()) box.Exit();
        box.SetPrivileged(false);
        box.SetTrackObjects(true);
        EXPECT_EQ(TakeError(), "");
    }
    static python::Ref Value(const char *expression) {
        return python::Ref::Take(PyRun_String(expression, Py_eval_input, Globals(), Globals()));
    }

    static constexpr char kMain[] = "__main__";
    python::ISandbox &box = *Host::Get().directory.Get<python::ISandbox>("ISandbox_1.0");
    CapturedLog log;
};

TEST_F(Sandbox, ProtectedFunctionsRequirePrivileges) {
    const struct {
        const char *path;
        python::SandboxTargetKind kind;
        const char *call, *result, *name;
    } cases[] = {
        {"launch", GlobalFunction, "launch(1)", "'launched'", "launch"},
        {"lamp.get", InstanceFunction, "lamp.get()", "1", "get"},
        {"Lamp.set", ClassFunction, "other.set(2, unit='W')", "'W'", "set"},
        {"Lamp.set_shade", StaticMethod, "Lamp.set_shade('red') or lamp.shade", "'red'", "set_shade"},
        {"Lamp.make", ClassMethod, "lamp.make()", "7", "make"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(Evaluate(c.call), c.result); // also puts the function into the interpreter's method cache
        Execute("Lamp.shade = None");
        box.InjectProtector(kMain, c.path, c.kind);
        ASSERT_TRUE(box.Enter());
        EXPECT_EQ(Evaluate(c.call), "None");
        EXPECT_TRUE(log.Has(std::string("Users are not supposed to invoke this function '") + c.name + "'!"));
        box.SetPrivileged(true);
        EXPECT_EQ(Evaluate(c.call), c.result);
        box.SetPrivileged(false);
        Execute(std::string("Lamp.shade = None; kept = ") + c.path);
        EXPECT_TRUE(box.Exit());
        EXPECT_EQ(Evaluate(c.call), c.result);
        box.Clear();
        EXPECT_EQ(Evaluate("kept(other)"), "RuntimeError: The sandbox record of this function is gone");
    }
    EXPECT_EQ(Evaluate("vars(lamp), type(vars(Lamp)['make'])"), "({'power': 1}, <type 'classmethod'>)");
}

// The function is protected in a class, in a subclass, or in both. Afterwards each class must have exactly what it had
// before.
TEST_F(Sandbox, ExitRestoresAllClasses) {
    Execute("class Torch(Lamp): pass\nclass Flare(Torch):\n    def get(self): return 'flare'\n"
            "class Old: \n    def get(self): return 'old'\nclass Older(Old): pass\n"
            "classes = Lamp, Torch, Flare, Old, Older\nbefore = [dict(vars(c)) for c in classes]");
    constexpr const char *paths[] = {"Lamp.get", "Torch.get", "Flare.get", "Old.get", "Older.get"};
    for (const auto kind : {ClassFunction, GlobalFunction})
        for (size_t chosen = 1; chosen < 1 << std::size(paths); ++chosen) {
            SCOPED_TRACE(chosen);
            for (size_t i = 0; i < std::size(paths); ++i)
                if (chosen >> i & 1) box.InjectProtector(kMain, paths[i], kind);
            ASSERT_TRUE(box.Enter());
            EXPECT_EQ(Evaluate(chosen & 7 ? "Flare().get() and Torch().get()" : "Older().get()"), "None");
            EXPECT_TRUE(box.Exit());
            EXPECT_EQ(Evaluate("[dict(vars(c)) for c in classes] == before"), "True");
            box.Clear();
            EXPECT_EQ(Evaluate("Torch(3).get(), Flare().get(), Older().get()"), "(3, 'flare', 'old')");
        }
}

TEST_F(Sandbox, RestoresSettingsInReverseOrder) {
    Execute("def unused(value): calls.append('unused')\ndef whole(value): calls.append([value])\n"
            "own = lamp.set = other.set");
    box.InjectSetterWithGetter(kMain, "set_level", GlobalFunction, 0, "get_level");
    box.InjectSetterWithValue(kMain, "move", GlobalFunction, 0, Value("4, 5").Get());
    box.InjectSetterWithValue(kMain, "whole", GlobalFunction, 2, Value("4, 5").Get());
    box.InjectSetterWithGetter(kMain, "unused", GlobalFunction, 0, "");
    box.InjectSetterWithValue(kMain, "Lamp.set_shade", StaticMethod, 0, Value("'blue'").Get());
    box.InjectSetterWithValue(kMain, "lamp.set", InstanceFunction, 0, Value("9").Get());
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(box.Enter());
        EXPECT_EQ(
            Execute("set_level(2); set_level(3); move(0, 0); whole(0); lamp.set_shade(0); lamp.set(0); del calls[:]"),
            "");
        EXPECT_TRUE(box.Exit());
        EXPECT_EQ(Evaluate("calls, Lamp.shade, other.power, lamp.set is own"),
                  "([[(4, 5)], (4, 5), 1], 'blue', 9, True)");
    }
}

TEST_F(Sandbox, RestoresASettingForEachInstance) {
    box.InjectSetterWithGetter(kMain, "Lamp.set", ClassFunction, 0, "get");
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Evaluate("lamp.set(5, unit='W'), lamp.set(6), other.set(8), lamp.power"), "('W', '', '', 6)");
    EXPECT_THAT(Evaluate("Lamp.set.im_func()"), testing::StartsWith("TypeError"));
    EXPECT_TRUE(box.Exit());
    EXPECT_EQ(Evaluate("lamp.power, other.power"), "(1, 2)");
}

TEST_F(Sandbox, ReadOnlySettersRefuseAllCalls) {
    box.InjectSetterWithGetter(kMain, "move", GlobalFunction, 1, "");
    box.InjectSetterWithGetter(kMain, "set_level", GlobalFunction, 0, "broken");
    box.SetPrivileged(true);
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Execute("move(1, 2); set_level(4); set_level(5)"), "");
    EXPECT_TRUE(box.Exit());
    EXPECT_EQ(Evaluate("calls"), "[4, 5]");
    EXPECT_TRUE(log.Has("Function 'move' is read-only!"));
    EXPECT_EQ(std::exchange(python::g_scriptErrorCount, 0), 1);
}

TEST_F(Sandbox, RestoresVariablesThatChangedThroughTheirHook) {
    box.InjectSetterWithGetter(kMain, "level", GlobalVariable, 0, "");
    box.InjectSetterWithGetter(kMain, "items", GlobalVariable, 1, "");
    box.InjectProtector(kMain, "table", GlobalVariable);
    box.InjectProtector(kMain, "level", GlobalVariable);
    ASSERT_TRUE(box.Enter());
    Execute("def hook(name): return getattr(sys, name + '/setterhook')");
    EXPECT_EQ(Evaluate("hook('level')(5), hook('level')(), hook('items')(0), hook('table')(0), level, table"),
              "(0, None, None, None, 5, {'a': 1})");
    for (const char *line : {"Global variable 'level' already hooked!", "Global variable 'level' parse args failed!",
                             "Global variable 'items' is read-only!", "invoke this variable 'table'!"})
        EXPECT_TRUE(log.Has(line)) << line;
    Execute("del table");
    EXPECT_TRUE(box.Exit());
    EXPECT_EQ(Evaluate("level, table, [name for name in dir(sys) if '/' in name]"), "(1, {'a': 1}, [])");
}

TEST_F(Sandbox, RefusesInvalidRegistrations) {
    box.InjectProtector(kMain, "lamp.get", InstanceFunction);
    box.InjectProtector(kMain, "Lamp.set", ClassFunction);
    box.InjectProtector(kMain, "level", GlobalVariable);
    const std::tuple<const char *, const char *, python::SandboxTargetKind, const char *> cases[] = {
        {"nowhere", "launch", GlobalFunction, "module named 'nowhere' is not exist!"},
        {kMain, "Nobody.launch", GlobalFunction, "class object or instance object named 'Nobody' is not exist!"},
        {kMain, "launch", python::SandboxTargetKind(6), "inject protector record failed!"},
        {kMain, "level", GlobalFunction, "global function named 'level' already registered!"},
        {kMain, "lamp.get", InstanceFunction, "instance function named 'get' already registered as instance function!"},
        {kMain, "other.set", InstanceFunction, "instance function named 'set' already registered as class function!"},
        {kMain, "Lamp.set", ClassFunction, "class function named 'set' already registered as class function!"},
        {kMain, "Lamp.get", ClassFunction, "class function named 'get' already registered as instance function!"},
    };
    for (const auto &[module, path, kind, line] : cases) {
        log.Clear();
        box.InjectProtector(module, path, kind);
        EXPECT_TRUE(log.Has(std::string("sandbox -- ") + line)) << line;
    }
    log.Clear();
    box.ProtectList(kMain, "table");
    box.ProtectDict(kMain, "missing");
    box.InjectObjectCleaner(kMain, "lamp");
    EXPECT_TRUE(log.Lines().empty());
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Evaluate("launch(), table.pop('a')"), "('launched', 1)");
    EXPECT_FALSE(box.Enter());
    EXPECT_TRUE(log.Has("sandbox -- already entered sand box!"));
    box.InjectProtector(kMain, "launch", GlobalFunction); // was not there when the sandbox was entered
    EXPECT_FALSE(box.Exit());
    EXPECT_TRUE(log.Has("sandbox -- 'launch' exit sand box failed!"));
}

TEST_F(Sandbox, ExitSkipsWhatFailedToEnter) {
    const std::tuple<const char *, python::SandboxTargetKind, const char *> cases[] = {
        {"missing", GlobalFunction, R"(GetAttr: can not find attribute\function\method 'missing')"},
        {"lamp.power", InstanceFunction, "'power' is not an instance function!"},
        {"Lamp.set_shade", ClassFunction, "'set_shade' is not a class function in __main__.Lamp!"},
        {"Lamp.make", StaticMethod, "'make' is not a staticmethod in __main__.Lamp!"},
    };
    for (const auto &[path, kind, error] : cases) {
        box.InjectProtector(kMain, "launch", GlobalFunction);
        box.InjectProtector(kMain, path, kind);
        EXPECT_FALSE(box.Enter());
        EXPECT_EQ(TakeError(), std::string("AttributeError: ") + error);
        EXPECT_FALSE(box.Exit());
        EXPECT_EQ(Evaluate("launch()"), "None");
        box.Clear();
        EXPECT_EQ(Evaluate("launch(), 'missing' in dir(), lamp.power, lamp.set_shade(0), Lamp.make()"),
                  "('launched', False, 1, None, 7)");
    }
    EXPECT_TRUE(log.Has("sandbox -- 'make' enters sand box failed!"));
    EXPECT_TRUE(log.Has("sandbox -- not yet entered sand box!"));
}

TEST_F(Sandbox, ProtectedListsAndDictionariesRefuseChanges) {
    box.ProtectList(kMain, "items");
    box.ProtectDict(kMain, "table");
    auto check = [&](const char *name, const char *refusal, std::initializer_list<std::string> changes) {
        for (const std::string &change : changes) {
            EXPECT_EQ(Execute(std::string("x = ") + name + "; " + change), refusal) << change;
            EXPECT_EQ(Execute(std::string("x = type(x)(x); ") + change + "; assert x != " + name), "") << change;
        }
    };
    check("items", "RuntimeError: List '<TODO>' is read-only!",
          {"x[0] = 0",
           "del x[0]",
           "x[:1] = []",
           "del x[:1]",
           "del x[::2]",
           "x += [0]",
           "x *= 2",
           "x.append(0)",
           "x.insert(0, 0)",
           "x.extend([0])",
           "x.pop()",
           "x.remove(1)",
           "x.reverse()",
           "x.sort(reverse=True)",
           "x.__setitem__(0, 0)",
           "x.__delitem__(0)",
           "x.__setslice__(0, 1, [])",
           "x.__delslice__(0, 1)",
           "x.__iadd__([0])",
           "x.__imul__(2)",
           "list.append(x, 0)"});
    check("table", "RuntimeError: Dict '<TODO>' is read-only!",
          {"x[0] = 0", "del x['a']", "x.setdefault(0)", "x.pop('a')", "x.popitem()", "x.update(b=2)", "x.clear()",
           "x.__setitem__(0, 0)", "x.__delitem__('a')"});
    EXPECT_EQ(Evaluate("items, items.index(2), table.get('a')"), "([3, 1, 2], 2, 1)");
    box.SetPrivileged(true);
    EXPECT_EQ(Evaluate("items.pop()"), "2");
    box.SetPrivileged(false);
    box.Clear();
    EXPECT_EQ(Evaluate("items.pop(), table.pop('a')"), "(1, 1)");
}

TEST_F(Sandbox, ProtectedModulesCannotBeImported) {
    box.ProtectImport("colorsys");
    box.ProtectImport("json.tool");
    EXPECT_EQ(Execute("import colorsys"), "ImportError: No module named colorsys");
    EXPECT_EQ(Execute("import sched, json"), "");
    EXPECT_EQ(Execute("from json import tool"), "ImportError: No module named tool");
    Execute("importer = sys.meta_path[0]");
    ExpectResults({
        {"importer, type(importer), importer.load_module(1, 2)",
         "(sandbox.importer, <type 'sandbox.SandboxImporter'>, None)"},
        {"importer.find_module('colorsys', 'x'), importer.find_module('colorsys.a')", "(sandbox.importer, None)"},
    });
    box.SetPrivileged(true);
    EXPECT_EQ(Execute("import colorsys"), "");
    box.SetPrivileged(false);
    box.Clear();
    EXPECT_EQ(Execute("from json import tool; tool.main"), "");
}

TEST_F(Sandbox, DestroysObjectsCreatedInside) {
    log.SetLevel(-100);
    Execute("class Slim(object):\n    __slots__ = ['power']\n    def __init__(self, power): self.power = power\n"
            "    def destroy(self): calls.append(self.power)");
    for (const char *name : {"Lamp", "Slim", "Lamp"}) box.InjectObjectCleaner(kMain, name);
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Execute("kept = [Lamp(10), Slim(11)]; Lamp(12); Slim(13); late = Lamp(14)"), "");
    box.SetTrackObjects(false);
    EXPECT_EQ(Execute("kept.append(Lamp(15)); del late"), "");
    EXPECT_TRUE(box.Exit());
    EXPECT_EQ(Evaluate("sorted(calls)"), "[10, 11]");
    for (const char *line : {"AddObject [Lamp]", "RemoveObject [Lamp]", "OnExit [Lamp]. remain 1 objects",
                             "OnExit [Slim]. remain 1 objects"})
        EXPECT_TRUE(log.Has(line)) << line;
}

// If objects were deleted in the order of their addresses, a replay would use another order than the recorded run.
TEST_F(Sandbox, DestroysObjectsInTheOrderOfTheirCreation) {
    box.InjectObjectCleaner(kMain, "Lamp");
    box.InjectSetterWithGetter(kMain, "Lamp.set", ClassFunction, 0, "get");
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Execute("filler = [Lamp() for i in range(200)]; del filler[::3]; calls_of = []\n"
                      "kept = [Lamp(i) for i in range(100)]; del filler\n"
                      "for lamp in kept: lamp.set(0)\n"
                      "Lamp.power = property(lambda self: self.__dict__.get('power'),\n"
                      "    lambda self, power: (calls_of.append(power), self.__dict__.update(power=power)))"),
              "");
    EXPECT_TRUE(box.Exit());
    EXPECT_EQ(Evaluate("calls_of == range(100), calls == range(100)"), "(True, True)");
}

TEST_F(Sandbox, TracksANativeClassButNotItsSubclasses) {
    log.SetLevel(-100);
    Execute("import math3d");
    box.InjectObjectCleaner("math3d", "vector");
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Execute("class Born(math3d.vector):\n    def destroy(self): calls.append(self.x)\n"
                      "kept = Born(1, 0, 0), math3d.vector(2, 0, 0); Born(3, 0, 0); math3d.vector(4, 0, 0)"),
              "");
    EXPECT_TRUE(box.Exit());
    EXPECT_TRUE(log.Has("OnExit [math3d.vector]. remain 2 objects"));
    box.Clear();
    EXPECT_EQ(Evaluate("calls, Born(5, 0, 0).x"), "([1.0], 5.0)");
}

TEST_F(Sandbox, TracksAClassAndItsNativeBase) {
    log.SetLevel(-100);
    Execute("import math3d\nclass Point(math3d.vector):\n"
            "    def __init__(self, x): math3d.vector.__init__(self, x, 0, 0)\n"
            "    def destroy(self): calls.append(self.x)");
    box.InjectObjectCleaner("math3d", "vector");
    box.InjectObjectCleaner(kMain, "Point");
    ASSERT_TRUE(box.Enter());
    EXPECT_EQ(Execute("kept = Point(1); Point(2)"), "");
    EXPECT_TRUE(box.Exit());
    EXPECT_TRUE(log.Has("OnExit [Point]. remain 1 objects"));
    EXPECT_EQ(Evaluate("calls"), "[1.0]");
}

} // namespace
