/*
 * Checks timers from C++, with a clock the test sets by hand, and from Python through the _timer
 * module. The clock counts milliseconds while timeouts are in seconds. In both tests the callbacks
 * leave a trace that is compared at the end.
 */
#include "engine/qel/TimerQueue.h"
#include "engine/qel/script/ScriptModules.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"

using namespace kivo;
using namespace kivo::tests;

static const bool usesScripts = UseInterpreter(qel::RegisterTimerModule);

TEST(Timers, FireInOrderAndSkipMissedIntervals) {
    static double now = 0;
    qel::TimerQueue queue([] { return now; });
    std::string fired;
    queue.AddTimer(
        0.1f, [&] { fired += 'p'; }, true);
    queue.AddTimer(
        0.05f, [&] { fired += 'o'; }, false);
    queue.AddTimer(
        1e30f, [&] { fired += 'h'; }, false);
    EXPECT_TRUE(queue.DeleteTimer(queue.AddTimer(
        0, [&] { fired += 'd'; }, false)));
    // At 101 both timers are due, and 'o' comes first. The late update at 650 adds one 'p' despite
    // several missed intervals, and the next is counted from there: nothing at 750, 'p' at 751.
    for (double time : {50, 101, 200, 201, 650, 750, 751}) {
        now = time;
        queue.UpdateTimers();
        fired += '|';
    }
    EXPECT_EQ(fired, "|op||p|p||p|");
    // The repeating timer and the distant 'h' remain.
    EXPECT_EQ(queue.TimerCount(), 2u);
}

TEST(Timers, CallbacksMayCallAnyFunction) {
    const CapturedLog log;
    ASSERT_EQ(Execute("import sys\nfrom _timer import *\nfired = []\nsys.last_value = None\n"
                      "def until_empty():\n    while TimerStat(): TimerUpdate()\n    return fired"),
              "");
    // In the last row the failing callback does not stop the second, whose TimerInit empties the
    // queue. So until_empty returns after a single 0.
    ExpectResults({
        {"TimerOnce(1, len)", "TypeError: callback must be function"},
        {"WeakTimerOnce(1, 1)", "TypeError: callback must be callable"},
        {"TimerOnce(float('nan'), lambda: 0)", "TypeError: Timer timeout invalid, negative"},
        {"WeakTimerPersist(1, len).handle > 0, TimerStat(), TimerDel(0)", "(True, 0, False)"},
        {"(TimerOnce(0, lambda: 1 / 0), TimerPersist(0, lambda: (TimerInit(), fired.append(TimerStat()))), "
         "until_empty())[2], sys.last_value",
         "([0], None)"},
    });
    EXPECT_TRUE(log.Has("Persist timer with 0 timeout"));
}
