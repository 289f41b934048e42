#include "engine/script/Errors.h"
#include "tests/engine/python/Host.h"
#include "tests/support/ScriptThread.h"
#include "tests/support/TempFolder.h"
#include "tests/support/Tool.h"

#include <thread>
#include <unistd.h>

using namespace kivo;
using namespace kivo::tests;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class DebugModule : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(Execute("import C_debug, sys, time"), ""); }

    // Returns the level and the text of each line that scripts have logged, for example "40 text".
    std::vector<std::string> Lines() {
        std::vector<std::string> lines;
        for (const auto &line : log.Lines())
            if (line.channel == python::kScriptChannel) lines.push_back(std::to_string(line.level) + " " + line.text);
        log.Clear();
        return lines;
    }

    Host &host = Host::Get();
    CapturedLog log;
};

} // namespace

TEST_F(DebugModule, PrintsCompleteLines) {
    EXPECT_EQ(Execute("print 'a', 'b'\nsys.stdout.write('x')\nsys.stdout.write('y\\n\\nrest')"), "");
    EXPECT_THAT(Lines(), ElementsAre("40 a b", "40 xy", "40 "));
    EXPECT_EQ(Execute("sys.stderr.write('\\n')\nC_debug.message('m', 0)\nC_debug.message('n')"), "");
    EXPECT_THAT(Lines(), ElementsAre("40 rest", "0 m", "40 n"));
    EXPECT_EQ(Execute("own = C_debug.logoutput('ignored')\nprint >> own, 'unfinished',\ndel own"), "");
    EXPECT_THAT(Lines(), ElementsAre("40 unfinished"));
    EXPECT_EQ(Execute("sys.stdout.softspace = 'x'"), "TypeError: an int is required!");
}

TEST_F(DebugModule, ThreadsDoNotMixTheirLines) {
    EXPECT_EQ(Execute("import thread\nended = thread.allocate_lock()\nended.acquire()\n"
                      "def think():\n    print 'thinks'\n    print 'and',\n    ended.release()\n"
                      "class Slow(object):\n    def __str__(self):\n        thread.start_new_thread(think, ())\n"
                      "        ended.acquire()\n        return 'b'\n"
                      "print 'a', Slow(), 'c'\ntime.sleep(0.05)"),
              "");
    EXPECT_THAT(Lines(), UnorderedElementsAre("40 thinks", "40 and", "40 a b c"));
}

// Many old scripts begin with these lines.
TEST_F(DebugModule, PrintsAfterSysIsReloaded) {
    EXPECT_EQ(Execute("sys.path = list(sys.path)\nown = sys.path\nreload(sys)\nassert sys.path is own\n"
                      "sys.setdefaultencoding('utf-8')\nprint 'heard'\nprint >> sys.stderr, 'this, too'"),
              "");
    EXPECT_THAT(Lines(), ElementsAre("40 heard", "40 this, too"));
    EXPECT_EQ(Execute("sys.setdefaultencoding('ascii')"), "");
}

TEST_F(DebugModule, PrintsAPromptBeforeTheAnswer) {
    EXPECT_EQ(
        Execute(
            "class Player(object):\n    def readline(self):\n        C_debug.message('types')\n        return '3\\n'\n"
            "sys.stdin = Player()\nprint 'How many?',\nanswers = input(u'gr\\xf6\\xdfe '), raw_input()\n"
            "print 'thanks'\nsys.stdin = sys.__stdin__"),
        "");
    EXPECT_THAT(Lines(), ElementsAre("40 How many? größe ", "40 types", "40 types", "40 thanks"));
    ExpectResults(
        {{"answers", "(3, '3')"}, {"raw_input(1, 2)", "TypeError: [raw_]input expected at most 1 arguments, got 2"}});
}

TEST_F(DebugModule, WorksWithoutADebugger) {
    ExpectResults({
        {"C_debug.process_command(), C_debug.wait_command(), C_debug.tell('lost')", "('e', None, None)"},
        {"C_debug.tell('x' * 65536)", "ValueError: a message has at most 65535 bytes"},
    });
    EXPECT_EQ(host.python.StartDebugger(0), -6); // this game has no `jdb`
    EXPECT_EQ(host.python.StopDebugger(), -1);
}

TEST_F(DebugModule, ExchangesMessagesWithADebugger) {
    EXPECT_EQ(Execute("import types\njdb = types.ModuleType('jdb')\nstarts = []\n"
                      "jdb.start = lambda: (starts.append(1), sys.settrace(lambda *a: None))\n"
                      "sys.modules['jdb'] = jdb"),
              "");
    const uint16_t port = FindFreePort();
    ToolThread debugger(port, [](Tool &tool) {
        tool.Send(std::string("\4\0step", 6));
        EXPECT_EQ(tool.Receive(5), std::string("\3\0yes", 5));
    });
    EXPECT_EQ(host.python.StartDebugger(port), 0);
    debugger.Await();
    host.python.Update(); // polls
    EXPECT_EQ(Evaluate("starts, C_debug.wait_command(), C_debug.tell('yes')"), "([1], 'step', None)");
    host.python.Update(); // sends
    debugger.Join();
    EXPECT_EQ(Evaluate("C_debug.wait_command(), sys.gettrace()"), "(None, None)");
    EXPECT_EQ(host.python.StopDebugger(), 0);
    EXPECT_EQ(Execute("del sys.modules['jdb']"), "");
}

TEST_F(DebugModule, OtherThreadsRunWhileAScriptWaitsForTheDebugger) {
    EXPECT_EQ(Execute("import types\nsys.modules['jdb'] = types.ModuleType('jdb')"), "");
    const ScriptThread other;
    const uint16_t port = FindFreePort();
    ToolThread debugger(port, [&](Tool &tool) { tool.Send(std::string(other.IsDone() ? "\4\0done" : "\4\0idle", 6)); });
    EXPECT_EQ(host.python.StartDebugger(port), 0);
    debugger.Await();
    host.python.Update(); // polls
    other.Start();
    EXPECT_EQ(Evaluate("C_debug.wait_command()"), "'done'");
    debugger.Join();
    EXPECT_EQ(host.python.StopDebugger(), 0);
    EXPECT_EQ(Execute("del sys.modules['jdb']"), "");
}

TEST_F(DebugModule, ProfilesOnRequest) {
    TempFolder folder;
    EXPECT_EQ(Execute("C_debug.set_profile_active(1)\nC_debug.set_profile_active(1)"), "");
    EXPECT_FALSE(std::filesystem::exists("profiler.dat"));
    host.python.Update();
    host.python.CallModuleFunction("game", "add", nullptr, nullptr, "(ii)", 1, 2);
    EXPECT_EQ(Execute("C_debug.set_profile_active(0)"), "");
    host.python.Update();
    EXPECT_TRUE(log.Has("profile start") && log.Has("profile stop"));
    host.python.ReleaseProfiler();
    EXPECT_NE(folder.Read("profiler.dat").find("game.py"), std::string::npos);
}

// The watchdog asks from its own thread while the scripts' thread is busy in a script or in an engine function. Both
// stay busy until the watchdog has its answer, so the speed of the machine does not matter.
TEST_F(DebugModule, LogsTheStackOfAHangingScript) {
    for (const char *hang : {"while not select.select([answer], [], [], 0)[0]: pass", "os.read(answer, 1)"}) {
        log.Clear();
        int begin[2], answer[2];
        ASSERT_TRUE(pipe(begin) == 0 && pipe(answer) == 0);
        std::thread watchdog([&] {
            char byte;
            EXPECT_EQ(read(begin[0], &byte, 1), 1);
            EXPECT_TRUE(Eventually([&] { // the script needs some time to reach line 5
                host.python.DumpScriptStack();
                return log.Has("line 5 ,in 'hang'");
            }));
            EXPECT_EQ(write(answer[1], &byte, 1), 1);
        });
        EXPECT_EQ(Execute("import os, select\nanswer = " + std::to_string(answer[0]) + "\ndef hang():\n    os.write(" +
                          std::to_string(begin[1]) + ", 'x')\n    " + hang + "\nhang()"),
                  "");
        watchdog.join();
        EXPECT_TRUE(log.Has("\tFile '<string>', line 5 ,in 'hang'")) << hang;
        EXPECT_TRUE(log.Has("\tFile '<string>', line 6 ,in '<module>'")) << hang;
        for (const int end : {begin[0], begin[1], answer[0], answer[1]}) close(end);
    }
}
