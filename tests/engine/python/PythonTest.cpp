#include "engine/common/memory/Held.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/script/ScriptCall.h"
#include "tests/engine/python/Host.h"

#include <filesystem>
#include <fstream>

using namespace kivo;
using namespace kivo::tests;
using namespace std::string_literals;

namespace {

class PythonTest : public testing::Test {
protected:
    void SetUp() override {
        log.SetLevel(-100);
        host.game.errors.clear();
        host.game.begins = host.game.ends = 0;
    }
    // No test may leave an exception pending for the next one.
    void TearDown() override {
        EXPECT_FALSE(PyErr_Occurred());
        EXPECT_EQ(host.game.begins, host.game.ends);
    }

    // Returns what the interpreter has written to the log.
    std::vector<std::string> Printed() const {
        std::vector<std::string> texts;
        for (const auto &line : log.Lines())
            if (line.channel == 13) texts.push_back(line.text);
        return texts;
    }

    Host &host = Host::Get();
    python::Python &python = host.python;
    CapturedLog log;
};

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

} // namespace

TEST_F(PythonTest, CallsFunctions) {
    int sum = 0;
    EXPECT_EQ(python.CallModuleFunction("game", "add", "i", &sum, "(ii)", 2, 3), 0);
    EXPECT_EQ(sum, 5);
    PyObject *object = nullptr;
    EXPECT_EQ(python.CallModuleFunction("game", "text", "O", &object, "()"), 0);
    EXPECT_STREQ(PyString_AsString(python::Ref::Take(object).Get()), "text");
    EXPECT_EQ(host.game.begins, 2);
}

// The host must be notified of each call into the scripts, from any place and at any depth. It needs that to detect
// scripts that never return.
TEST_F(PythonTest, NotifiesTheHostOfEachCall) {
    EXPECT_EQ(Execute("import game\ngame.watched = lambda *arguments: game.state()"), "");
    static PyMethodDef state = {"state",
                                [](PyObject *, PyObject *) {
                                    const ScriptGame &game = Host::Get().game;
                                    EXPECT_EQ(game.begins, game.ends + 1);
                                    return python::Ref::Share(Py_None).Release();
                                },
                                METH_NOARGS};
    const python::Ref function = python::Ref::Take(PyCFunction_New(&state, nullptr));
    PyObject_SetAttrString(PyImport_AddModule("game"), "state", function.Get());
    const python::Ref watched = python::Ref::Take(python.FindObject("game", "watched"));
    common::Held<script::ICallableScriptObject> callable(python::ScriptFactory->NewCallable(watched.Get()));
    const std::function<void()> calls[] = {
        [&] { python.CallModuleFunction("game", "watched", nullptr, nullptr, "()"); },
        [&] { python.CallMethod(PyImport_AddModule("game"), "watched", nullptr, nullptr, "()"); },
        [&] { python::PyCallback(watched.Get(), nullptr).Invoke(); },
        [&] { callable->Call(nullptr); },
    };
    int count = 0;
    for (const auto &call : calls) {
        call();
        EXPECT_EQ(host.game.begins, ++count);
        EXPECT_EQ(host.game.ends, count);
    }
    PyThreadState other{}; // calls on other threads are not counted, because they do not delay a frame
    PyThreadState *const main = std::exchange(python::g_hostHooks.mainThread, &other);
    python::PyCallback(python::Ref::Take(python.FindObject("game", "text")).Get(), nullptr).Invoke();
    python::g_hostHooks.mainThread = main;
    EXPECT_EQ(host.game.begins, count);
}

TEST_F(PythonTest, ReportsMissingFunctionsOnlyIfTheyAreRequired) {
    struct Case {
        const char *module, *function;
        int tolerant, strict;
        bool isReported; // by the tolerant call
    };
    constexpr Case cases[] = {
        {"game", "no_such", 0, -2, false}, {"game", "absent", 0, -1, false}, {"unpacked", "x", 0, -1, false},
        {"no_such", "x", -1, -1, true},    {"broken", "x", -1, -1, true},    {"game", "fail", -1, -1, true},
        {"misspelt", "x", -1, -1, true},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(std::string(c.module) + "." + c.function);
        EXPECT_EQ(python.CallModuleFunction(c.module, c.function, nullptr, nullptr, "()"), c.tolerant);
        EXPECT_FALSE(PyErr_Occurred());
        EXPECT_EQ(Printed().empty(), !c.isReported);
        EXPECT_EQ(python.CallModuleFunctionStrict(c.module, c.function, nullptr, nullptr, "()"), c.strict);
        log.Clear();
    }
    python.Update();
}

TEST_F(PythonTest, WarnsOnceAboutMisspelledCallbacks) {
    const auto call = [&](const char *module, const char *function = "on_wheel") {
        python.CallModuleFunction(module, function, nullptr, nullptr, "()");
    };
    call("game");
    EXPECT_EQ(Execute("import game\ngame.on_wheels, game.On_Wheel, game.on_reel = 4, str, lambda: None"), "");
    call("game");
    EXPECT_EQ(Execute("exec 'def get_place(): pass' in vars(game)"), "");
    call("game", "set_place");
    EXPECT_THAT(Printed(), IsEmpty());
    EXPECT_EQ(Execute("exec 'def on_wehel(): pass' in vars(game)\n"
                      "import imp, sys\n"
                      "def turn(): pass\n"
                      "view = sys.modules['view'] = imp.new_module('view')\n"
                      "view.on_whel = turn"),
              "");
    for (const char *module : {"game", "game", "view", "view"}) call(module);
    EXPECT_THAT(Printed(), ElementsAre(HasSubstr(", line 1: the client calls game.on_wheel, not on_wehel"),
                                       HasSubstr(", line 3: the client calls view.on_wheel, not on_whel")));
}

TEST_F(PythonTest, ExplainsImportErrors) {
    const std::string folder = KIVO_TEST_GAME "/script/";
    std::filesystem::create_directories(folder + "levels");
    std::ofstream(folder + "levels/forest.py");
    std::ofstream(folder + "sched.py") << "red = 1\n";
    std::map<std::string, std::string> cases = {
        {"import levels.forest", "create the file " KIVO_TEST_GAME "/script/levels/__init__.py"},
        {"import sched\n    sched.scheduler", "script/sched.py: it hides Python's own"},
        {"from sched import scheduler", "script/sched.py: it hides Python's own"},
        {"exec 'print(f\"{red}\")'", "Scripts are Python 2.7"},
        {"exec 'def red()'", "SyntaxError: invalid syntax"},
        {"import sched\n    sched.green", "has no attribute 'green'"},
        {"import no_such_module", "No module named no_such_module"},
    };
    std::ifstream reference(KIVO_TEST_REFERENCE);
    char module[100], plugin[100];
    for (std::string line; std::getline(reference, line);)
        if (std::sscanf(line.c_str(), "| [%99[^]]](%*[^)]) | `%99[^`]`", module, plugin) == 2)
            cases["import "s + module] = "game3d.load_plugin(\""s + plugin + "\")";
    EXPECT_GT(cases.size(), 20);
    std::string places;
    for (const auto &[code, said] : cases) {
        SCOPED_TRACE(code);
        // Moves the code to its own line, because only ten different errors of one line are logged in full.
        places += '\n';
        ASSERT_EQ(Execute(places + "import game\ndef go():\n    " + code + "\ngame.go = go\n"), "");
        log.Clear();
        python.CallModuleFunction("game", "go", nullptr, nullptr, "()");
        EXPECT_THAT(Printed(), testing::Not(IsEmpty()));
        EXPECT_THAT(Printed().back(), HasSubstr(said));
    }
    python.Update();
}

TEST_F(PythonTest, LogsAnErrorOnceAndReportsItEachTime) {
    EXPECT_EQ(Execute("import game\n"
                      "def fail():\n"
                      "    raise ValueError('in frames')\n"
                      "game.fail_in_frames = fail\n"),
              "");
    for (int i = 0; i < 3; ++i) python.CallModuleFunction("game", "fail_in_frames", nullptr, nullptr, "()");
    EXPECT_THAT(Printed(), Contains("ValueError: in frames"));
    EXPECT_THAT(Printed(), Contains(HasSubstr("ValueError")).Times(1));
    EXPECT_THAT(Printed(), Contains(HasSubstr("line 3, in fail")));
    EXPECT_TRUE(host.game.errors.empty());
    python.Update();
    EXPECT_THAT(host.game.errors, ElementsAre("SCRIPT ERROR", "SCRIPT ERROR", "SCRIPT ERROR"));
    python.Update();
    EXPECT_EQ(host.game.errors.size(), 3u);
    python::LogRepeatedErrors(python::Repeated::All);
    EXPECT_THAT(Printed(), Contains("<string>, line 3: ValueError: in frames: again, 2 times"));
}

TEST_F(PythonTest, LogsARecursiveErrorOnce) {
    ASSERT_EQ(Execute("import game\n"
                      "def fall(depth):\n"
                      "    return fall(depth - 1) if depth else 1 / 0\n"
                      "def other():\n"
                      "    fall(2)\n"
                      "depths = iter(range(30))\n"
                      "game.fall = lambda: fall(next(depths))\n"
                      "game.other = other\n"),
              "");
    for (int i = 0; i < 30; ++i) python.CallModuleFunction("game", "fall", nullptr, nullptr, "()");
    EXPECT_THAT(Printed(), Contains(HasSubstr("ZeroDivisionError")).Times(1));
    python.CallModuleFunction("game", "other", nullptr, nullptr, "()");
    EXPECT_THAT(Printed(), Contains(HasSubstr("ZeroDivisionError")).Times(2));
}

// The traceback must keep neither the finished calls and their variables alive, nor those of a call that is still
// running.
TEST_F(PythonTest, LoggedErrorsKeepNoObjectsAlive) {
    ASSERT_EQ(Execute("import game, sys, _weakref\n"
                      "class Level(object):\n"
                      "    def fail(self):\n"
                      "        own = self\n"
                      "        (lambda: own.missing)()\n"
                      "def play():\n"
                      "    level = Level()\n"
                      "    game.level = _weakref.ref(level)\n"
                      "    game.fail_in_level = level.fail\n"
                      "    game.call_back()\n"
                      "    del game.fail_in_level\n"),
              "");
    static PyMethodDef callBack = {"call_back",
                                   [](PyObject *, PyObject *) {
                                       python::Python::Instance().CallModuleFunction("game", "fail_in_level", nullptr,
                                                                                     nullptr, "()");
                                       return python::Ref::Share(Py_None).Release();
                                   },
                                   METH_NOARGS};
    const python::Ref function = python::Ref::Take(PyCFunction_New(&callBack, nullptr));
    PyObject_SetAttrString(PyImport_AddModule("game"), "call_back", function.Get());
    EXPECT_EQ(Execute("play()"), "");
    EXPECT_EQ(Evaluate("game.level()"), "None");
    EXPECT_THAT(python.DescribeLastError(), testing::ContainsRegex("line 5, in fail\n.*line 5, in <lambda>\n"
                                                                   "AttributeError: 'Level' object has no"));
    EXPECT_EQ(Evaluate("sorted(sys.last_traceback.tb_next.tb_frame.f_locals)"), "['__name__']");
    python.Update();
}

TEST_F(PythonTest, FindsBrokenObjects) {
    const python::Ref old = python::Ref::Take(PyList_New(0));
    PyGC_Collect();
    const python::Ref young = python::Ref::Take(PyList_New(0));
    for (const python::Ref &object : {old, young}) {
        log.Clear();
        Execute("import game3d; game3d.set_cycle_detect(1)");
        python.Update();
        EXPECT_THAT(Printed(), IsEmpty());
        const auto marks = std::exchange(_Py_AS_GC(object.Get())->gc.gc_refs, _PyGC_REFS_TENTATIVELY_UNREACHABLE);
        python.Update();
        python.Update(); // one report is enough
        _Py_AS_GC(object.Get())->gc.gc_refs = marks;
    }
    EXPECT_THAT(python.DescribeLastError(), HasSubstr("cycle detection find some objects are error!"));
    EXPECT_THAT(host.game.errors, ElementsAre("SCRIPT ERROR", "SCRIPT ERROR"));
}

// Garbage may contain objects of the game, which only the main thread may delete. A thread's own garbage may contain
// something that another thread waits for.
TEST_F(PythonTest, GarbageOfThreadsWaitsForTheMainThread) {
    ASSERT_EQ(Execute(R"(
import functools, gc, thread, time, weakref
main, ended, references, is_done = thread.get_ident(), [], [], thread.allocate_lock()
def end(*ignored, **named): ended.append("main" if thread.get_ident() == main else "thread")
class New(object): __del__ = end
class Old: __del__ = end
class Changed(object): pass
Changed.__del__ = end
class Family(New):
    def __init__(self): self.children = [New(), Old()]
class Child(Family):
    def __del__(self): super(Child, self).__del__()
class Room(object):
    def end(self, reference): end()
def generator():
    try: yield
    finally: end()
def paused():
    waiting = generator()
    next(waiting)
    return waiting
def watched(*calls):
    room = Room()
    references.extend(weakref.ref(room, call) for call in calls)
    return room
def run(function):
    is_done.acquire()
    thread.start_new_thread(lambda: (function(), is_done.release()), ())
    is_done.acquire()
    is_done.release()
def collect(make):
    circle = [make()]
    circle.append(circle)
    del circle
    gc.collect(0)
)"),
              "");
    struct Case {
        const char *make;
        int count;
    };
    constexpr Case cases[] = {{"New", 1},
                              {"Old", 1},
                              {"Changed", 1},
                              {"Family", 3},
                              {"Child", 3},
                              {"paused", 1},
                              {"lambda: watched(end, Room().end, functools.partial(end, 1, named=2))", 3}};
    for (const Case &c : cases) {
        SCOPED_TRACE(c.make);
        const std::string make = c.make, count = " * " + std::to_string(c.count) + " or ended";
        EXPECT_EQ(Execute("run(lambda: (" + make + ")() and None)"), "");
        EXPECT_EQ(Evaluate("ended == ['thread']" + count), "True");
        EXPECT_EQ(Execute("del ended[:], references[:]\nrun(lambda: collect(" + make + "))"), "");
        EXPECT_EQ(Evaluate("ended"), "[]");
        python.Update();
        EXPECT_EQ(Evaluate("ended == ['main']" + count), "True");
        EXPECT_EQ(Execute("del ended[:], references[:]\ncollect(" + make + ")"), "");
        EXPECT_EQ(Evaluate("ended == ['main']" + count), "True");
        EXPECT_EQ(Execute("del ended[:], references[:]"), "");
    }
    EXPECT_EQ(Evaluate("gc.garbage"), "[]");
    // If a script deletes the weak reference first, its callback is not called.
    EXPECT_EQ(Execute("run(lambda: collect(lambda: watched(end)))\ndel references[:]"), "");
    python.Update();
    EXPECT_EQ(Evaluate("ended"), "[]");
    // Other threads continue while the collector of the main thread runs a destructor.
    EXPECT_EQ(Execute(R"(
begin, is_free = thread.allocate_lock(), thread.allocate_lock()
begin.acquire(), is_free.acquire()
class Lock(object):
    def __del__(self): is_free.release()
def wait():
    begin.acquire()
    Lock()
class Waiting(object):
    def __del__(self):
        begin.release()
        for i in range(1000):
            if is_free.acquire(0): return end()
            time.sleep(0.005)
thread.start_new_thread(wait, ())
collect(Waiting)
)"),
              "");
    EXPECT_EQ(Evaluate("ended"), "['main']");
    python.Update();
    // If a thread leaves garbage while the main thread deletes other garbage, it waits for the next frame.
    EXPECT_EQ(Execute(R"(
class Next(object):
    def __del__(self):
        end()
        if len(ended) < 2: run(lambda: collect(Next))
del ended[:]
run(lambda: collect(Next))
)"),
              "");
    for (const char *texts : {"['main']", "['main', 'main']"}) {
        python.Update();
        EXPECT_EQ(Evaluate("ended"), texts);
    }
}

TEST_F(PythonTest, LimitsTheGarbageThatWaits) {
    ASSERT_EQ(Execute(R"(
import gc, thread
main, ended, is_done = thread.get_ident(), [], thread.allocate_lock()
class Thing(object):
    def __init__(self, name): self.name = name
    def __del__(self): ended.append((self.name, thread.get_ident() == main))
def drop(name, count, generation):
    gc.collect(0) # none begins by itself while the things are made
    things = [Thing(name) for i in range(count)]
    things.append(things)
    del things
    gc.collect(generation)
def load():
    drop("level", 20000, 2)
    drop("young", 1, 0)
    drop("old", 1, 2)
    is_done.release()
is_done.acquire()
thread.start_new_thread(load, ())
is_done.acquire()
)"),
              "");
    EXPECT_EQ(Evaluate("ended"), "[('young', False)]");
    python.Update();
    EXPECT_EQ(Evaluate("len(ended), ended.count(('level', True)), ('old', True) in ended"), "(20002, 20000, True)");
    // Threads may also leave more garbage during a frame than the frame deletes.
    ASSERT_EQ(Execute(R"(
drops = [("young", 1, 0), ("level", 20000, 2), ("slow", 2, 2)]
def start():
    thread.start_new_thread(lambda: (drop(*drops.pop()), is_done.release()), ())
    is_done.acquire()
def end(thing):
    ended.append(thing.name)
    if thing.name == "slow": start()
Thing.__del__ = end
del ended[:]
start()
)"),
              "");
    python.Update();
    EXPECT_EQ(Evaluate("ended"), "['slow', 'slow', 'young']");
    python.Update();
    EXPECT_EQ(Evaluate("len(ended)"), "20003");
}

TEST_F(PythonTest, RefusesBadArgumentsAndResults) {
    int number = 7;
    const char *text = "untouched";
    EXPECT_EQ(python.CallModuleFunction("game", "add", "i", &number, "(i&)", 1), -3);
    EXPECT_FALSE(PyErr_Occurred());
    // The string would be deleted with the result.
    EXPECT_EQ(python.CallModuleFunction("game", "text", "s", &text, "()"), -1);
    EXPECT_STREQ(text, "untouched");
    EXPECT_EQ(python.CallModuleFunction("game", "text", "i", &number, "()"), -1);
    EXPECT_EQ(number, 7);
    python.Update();
}

TEST_F(PythonTest, KeepsAPendingException) {
    PyErr_SetString(PyExc_KeyError, "of the caller");
    python.CallModuleFunction("game", "fail", nullptr, nullptr, "()");
    EXPECT_EQ(TakeError(), "KeyError: 'of the caller'");
    python.Update();
}

TEST_F(PythonTest, SysExitEndsTheGame) {
    EXPECT_EQ(Execute("import sys, game\ngame.leave = sys.exit"), "");
    python.CallModuleFunction("game", "leave", nullptr, nullptr, "()");
    EXPECT_EQ(host.game.exits, 1);
}

TEST_F(PythonTest, GetsAndSetsAttributes) {
    int number = 0;
    EXPECT_EQ(python.GetModuleAttr("game", "number", "i", &number), 0);
    EXPECT_EQ(number, 5);
    EXPECT_EQ(python.SetModuleAttr("game", "pair", "(is)", 1, "a"), 0);
    EXPECT_EQ(Execute("import game"), "");
    EXPECT_EQ(Evaluate("game.pair"), "(1, 'a')");

    EXPECT_EQ(python.GetModuleAttr("game", "no_such", "i", &number), -1);
    EXPECT_TRUE(log.Has("Can't get \"game.no_such\""));
    struct Case {
        const char *module, *name;
        int result;
    };
    for (const Case &c : {Case{"game", "number", 0},
                          {"game", "no_such", 1},
                          {"game", "absent", 1},
                          {"unpacked", "x", 1},
                          {"broken", "x", -1},
                          {"misspelt", "x", -1}})
        EXPECT_EQ(python.GetOptionalModuleAttr(c.module, c.name, "i", &number), c.result) << c.module << c.name;
    python.Update();
}

TEST_F(PythonTest, FindsObjectsAndCallsMethods) {
    EXPECT_EQ(Execute("import game\nclass Inner(object): items = [3, 4]\ngame.inner = Inner"), "");
    python::Ref items = python::Ref::Take(python.FindObject("game", "inner.items"));
    int last = 0;
    EXPECT_EQ(python.CallMethod(items.Get(), "pop", "i", &last, "()"), 0);
    EXPECT_EQ(last, 4);
    EXPECT_EQ(python.CallMethod(items.Get(), "no_such", nullptr, nullptr, "()"), -1);
    EXPECT_EQ(python.FindObject("game", "inner.no_such"), nullptr);
    EXPECT_TRUE(log.Has("Failed to locate object \"game.inner.no_such\"!"));
    EXPECT_EQ(python.FindObject("game", "no_such.items"), nullptr);
    EXPECT_TRUE(log.Has("Can't get object \"game.no_such.items\""));
}

TEST_F(PythonTest, HasSearchPathAndStandardLibrary) {
    EXPECT_EQ(Execute("import init, os, time, math, _socket, _ssl, pyexpat, cPickle, binascii, json, xml.dom.minidom"),
              "");
    EXPECT_EQ(Evaluate("[os.path.relpath(folder, \"" KIVO_TEST_GAME "\") for folder in init.path]"),
              "['script', 'script/lib', 'script/engine', 'script/engine/common']");
    EXPECT_EQ(Evaluate("init.sys.executable"), "''"); // the machine's `python` is not this interpreter
    // time.clock() also counts while the script sleeps.
    EXPECT_EQ(Execute("outside, begin = time.time(), time.clock()\ntime.sleep(0.05)\n"
                      "passed = time.clock() - begin\noutside = time.time() - outside"),
              "");
    EXPECT_EQ(Evaluate("0.04 < passed < outside + 0.01"), "True");
}

TEST_F(PythonTest, WarnsOnceAboutScriptsHiddenByAnEngineModule) {
    const char *const file = KIVO_TEST_GAME "/script/harbour.py";
    std::ofstream(file) << "ships = 3\n";
    for (const char *name : {"harbour", "quay", "harbour"}) ASSERT_TRUE(python::CreateModule({.name = name}));
    std::filesystem::remove(file);
    std::vector<std::string> warnings;
    for (const auto &line : log.Lines()) warnings.push_back(line.text);
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("script/harbour.py needs another name")));
}

TEST_F(PythonTest, RunsDebugInput) {
    EXPECT_EQ(Execute("import game\ndel game.calls[:]\ngame.on_debug_input = game.record"), "");
    python.AddDebugInput("say hello");
    python.AddDebugInput("");
    python.AddDebugInput("$import game; game.calls.append('ran')");
    python.AddDebugInput("$game.calls.append(u'ä中')");
    python.AddDebugInput("$game.calls.append('ä')\r");
    python.AddDebugInput("$raise ValueError('typed')");
    python.Update();
    EXPECT_EQ(Evaluate("game.calls"), R"([('say hello',), 'ran', u'\xe4\u4e2d', '\xc3\xa4'])");
    EXPECT_TRUE(log.Has(">>>> say hello"));
    EXPECT_TRUE(log.Has("ValueError: typed"));
}

TEST_F(PythonTest, GameEventsPassTheirArguments) {
    EXPECT_EQ(Execute("import game\ndel game.calls[:]"), "");
    python.AddGameEvent("record", "(si)", "text", 5);
    python.AddGameEvent("no_such", "()");
    python.AddGameEvent("record", "(&)");
    EXPECT_TRUE(log.Has("AddGameEvent: create args \"(&)\" failed!"));
    EXPECT_EQ(host.game.events.size(), 1u);
    EXPECT_EQ(Evaluate("game.calls"), "[]");
    host.game.RunEvents();
    EXPECT_EQ(Evaluate("game.calls"), "[('text', 5)]");
    python.Update();
}
