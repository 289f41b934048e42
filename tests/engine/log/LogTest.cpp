/*
 * Checks the log by what reaches its outputs. The fixture puts its own Log into g_interfaces.log,
 * so free functions such as LogError and DumpTraceLog end up in the same recorder as direct calls
 * on the log. Tests write, then compare the recorded strings, and Take empties the recorder
 * between two steps. The trace tests push and pop contexts on a stack that threads share. The last
 * two tests put the locking under load, one with fork and one with outputs that log themselves.
 */
#include "engine/log/Log.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Thread.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace kivo::common {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::SizeIs;

// Joins channel, prefix and text with bars, so one string shows all three parts: "15||5" is
// channel 15, no prefix, text "5". It has no lock, so tests with several threads rely on Log to
// call Write from one thread at a time.
struct RecordingOutput : ILogOutput {
    std::vector<std::string> lines;
    int opened = 0, closed = 0, flushed = 0;

    void Write(int channel, std::string_view prefix, std::string_view text) override {
        lines.push_back(std::to_string(channel) + "|" + std::string(prefix) + "|" + std::string(text));
    }
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override { ++opened; }
    void Close() override { ++closed; }
    void Flush() override { ++flushed; }
    std::vector<std::string> Take() { return std::exchange(lines, {}); }
};

struct LogTest : testing::Test {
    Log log;
    RecordingOutput output;
    // Initialized after log, whose address it publishes. The destructor body puts the old pointer
    // back before log is destroyed.
    ILog *previous = std::exchange(g_interfaces.log, &log);

    LogTest() { log.AddOutput(&output); }
    ~LogTest() { g_interfaces.log = previous; }

    // Joins at once, so what the work captured by reference outlives it and its lines are recorded
    // on return.
    void OnOtherThread(auto work) { std::thread(work).join(); }
};

TEST_F(LogTest, WritesTimeThreadAndTag) {
    log.SetChannelTag(15, "CLIENT");
    log.SetChannelTag(13, "SCRIPT");
    // No thread is registered yet, so a blank stands where the letter goes.
    log.Write(15, 0, "nobody");
    log.RegisterThread(LogThread::Main, sys::CurrentThreadId());
    log.RegisterThread(LogThread::Loader, sys::CurrentThreadId()); // the thread keeps its first letter
    // Write takes its text as it is, so the percent sign survives; PrintRaw below formats and
    // leaves the prefix empty.
    log.Write(15, 0, "100%s");
    log.Write(13, 0, "x");
    log.Write(2, 0, "x");
    log.PrintRaw(15, 0, "%d", 5);
    // Matches the bar after the channel and a time such as "[12:34:56.789] ". The dots accept any
    // character, so the digits are not checked.
    const char *time = R"(\|\[..:..:..\....\] )";
    EXPECT_THAT(output.Take(), ElementsAre(MatchesRegex("15" + std::string(time) + R"(  \[CLIENT\] \|nobody)"),
                                           MatchesRegex("15" + std::string(time) + R"(M \[CLIENT\] \|100%s)"),
                                           MatchesRegex("13" + std::string(time) + R"(M   <SCRIPT> \|x)"),
                                           MatchesRegex("2" + std::string(time) + R"(M \|x)"), "15||5"));
}

TEST_F(LogTest, EachThreadHasALetter) {
    OnOtherThread([&] {
        log.RegisterThread(LogThread::Loader, sys::CurrentThreadId());
        log.Write(0, 0, "loading");
    });
    OnOtherThread([&] {
        // No letter belongs to the value 5: the registration logs an error and the thread's lines
        // carry a question mark.
        log.RegisterThread(LogThread(5), sys::CurrentThreadId());
        log.Write(0, 0, "who");
    });
    // The error may bring more lines, such as a banner, so its exact place among the lines is not
    // checked.
    auto lines = output.Take();
    EXPECT_THAT(lines.front(), HasSubstr("] L |loading"));
    EXPECT_THAT(lines, testing::Contains(HasSubstr("[ERROR] Unknown thread id: 5")));
    EXPECT_THAT(lines.back(), HasSubstr("] ? |who"));
}

TEST_F(LogTest, FiltersByLevelAndChannel) {
    log.Write(3, -1, "below");
    // A level equal to the limit or above it passes, so 99 is dropped here. Deprecated passes even
    // at 100.
    log.SetLevel(100);
    log.Write(3, 99, "below");
    log.PrintRaw(3, 99, "below");
    log.Write(3, LogLevel::Deprecated, "errors pass");
    log.SetLevel(0);
    // Channel -1 addresses all channels. Channel 4 must be enabled afterwards, or this call would
    // switch it off again.
    log.EnableChannel(-1, false);
    log.EnableChannel(4, true);
    log.Write(3, 0, "silent");
    log.Write(4, 0, "written");
    log.PrintRaw(3, 0, "raw lines know no channels");
    // A disabled channel takes no context either; -1 tells the caller that nothing was pushed.
    EXPECT_EQ(log.PushTrace(3, "silent"), -1);
    EXPECT_THAT(output.Take(),
                ElementsAre(HasSubstr("errors pass"), HasSubstr("written"), HasSubstr("raw lines know no channels")));
}

TEST_F(LogTest, WritesABannerAboveReports) {
    LogError("a");
    LogWarning("b");
    LogDeprecated("c");
    auto stars = [](int count) { return std::string(size_t(count), '*') + "\n"; };
    // The empty line comes before the first report but not between reports that follow directly.
    // ERROR with 77 stars and WARNING with 75 are both 83 characters long.
    EXPECT_THAT(output.Take(),
                ElementsAre("0||\n", "0||ERROR " + stars(77), HasSubstr("|[ERROR] a"), "0||WARNING " + stars(75),
                            HasSubstr("|[WARNING] b"), "0||DEPRECATED " + stars(75), HasSubstr("|[DEPRECATED] c")));
}

TEST_F(LogTest, ReturnsTheLastFortyLines) {
    auto newest = [&](int count) {
        std::vector<std::string> lines;
        log.GetRecentLines(
            count,
            [](std::string_view line, void *context) {
                LogPrint(-1, "a callback may log");
                static_cast<std::vector<std::string> *>(context)->emplace_back(line);
            },
            &lines);
        return lines;
    };
    EXPECT_THAT(newest(5), IsEmpty());
    for (int i = 1; i <= 50; ++i) log.Write(0, 0, std::to_string(i));
    EXPECT_THAT(newest(2), ElementsAre(MatchesRegex(R"(\[..:..:..\....\]   49)"), testing::EndsWith(" 50")));
    EXPECT_THAT(newest(100), AllOf(SizeIs(40), testing::Contains(testing::EndsWith(" 11"))));
    EXPECT_THAT(newest(-1), IsEmpty());
}

TEST_F(LogTest, OpensAndClosesEachOutputOnce) {
    RecordingOutput second;
    log.AddOutput(&second);
    log.AddOutput(&second);
    log.AddOutput(nullptr);
    log.Write(0, 0, "both");
    // Both outputs are still attached, so each gets one flush and the sum below is 2.
    log.FlushOutputs();
    log.RemoveOutput(&output);
    // Removing an output that is no longer attached does nothing, so closed stays 1.
    log.RemoveOutput(&output);
    log.Write(0, 0, "one");
    EXPECT_EQ(second.opened, 1);
    EXPECT_EQ(output.closed, 1);
    EXPECT_EQ(output.flushed + second.flushed, 2);
    EXPECT_THAT(output.lines, SizeIs(1));
    EXPECT_THAT(second.lines, SizeIs(2));
}

TEST_F(LogTest, DumpsTheContextsOfAFailure) {
    TraceLogScope outer("model %s", "a.mesh");
    {
        TraceLogScope inner("texture %d", 7);
        // Pushing writes nothing. The text is that of the innermost context, while a dump lists
        // them from the outermost inwards.
        EXPECT_EQ(log.GetTraceText(), "[TraceLog] texture 7");
        EXPECT_THAT(output.lines, IsEmpty());
        DumpTraceLog();
        EXPECT_THAT(output.Take(),
                    ElementsAre("0|\n|\n", HasSubstr("|[TraceLog] model a.mesh"), HasSubstr("|[TraceLog] texture 7")));
        // Nothing was pushed since the last dump, so nothing is written again.
        DumpTraceLog();
        EXPECT_THAT(output.lines, IsEmpty());
    }
    TraceLogScope next("effect");
    DumpTraceLog();
    // The new context makes the stack worth dumping again: the line break, the outer context for
    // the second time, and "effect".
    EXPECT_THAT(output.Take(), SizeIs(3));
}

TEST_F(LogTest, TheTraceStackHoldsTwentyContexts) {
    for (int depth = 1; depth <= 20; ++depth) EXPECT_EQ(log.PushTrace(0, "x"), depth);
    // The push beyond the limit fails, and from then on this stack yields neither a dump nor a
    // text.
    EXPECT_EQ(log.PushTrace(0, "x"), -1);
    log.DumpTrace();
    EXPECT_THAT(output.lines, IsEmpty());
    EXPECT_EQ(log.GetTraceText(), "");
    // A thread that ended with a full stack does not silence the others.
    OnOtherThread([&] { EXPECT_EQ(log.PushTrace(0, "y"), 1); });
    // Depth 20 belongs to the stack that the other thread's push replaced. This late pop must not
    // remove "y", which is at depth 1.
    log.PopTrace(20, sys::CurrentThreadId());
    EXPECT_EQ(log.GetTraceText(), "y");
}

TEST_F(LogTest, LogsAWrongPop) {
    for (int i = 0; i < 3; ++i) log.PushTrace(0, "x");
    // A pop must name the current depth. Here it is 3, so popping 2 is reported and removes
    // nothing.
    log.PopTrace(2, sys::CurrentThreadId());
    EXPECT_THAT(output.Take(), ElementsAre("0|[Pop trace stack log failed]|Current depth 3, poping depth 2"));
    // Depths outside 1 to 3 are ignored without a message.
    for (int depth : {0, -1, 4}) log.PopTrace(depth, sys::CurrentThreadId());
    // The depth is right, but the thread id is not that of the thread that pushed.
    log.PopTrace(3, 1);
    EXPECT_THAT(output.lines, IsEmpty());
    // The answer 4 proves that none of the pops above removed a context.
    EXPECT_EQ(log.PushTrace(0, "x"), 4);
}

// A forked process must be able to log, even if another thread was writing at the time of the fork.
TEST_F(LogTest, AForkedProcessCanLog) {
    // Yielding inside Write makes it likely that the fork happens in the middle of a write.
    // Nothing is recorded, as the writer never pauses.
    struct SlowOutput : RecordingOutput {
        void Write(int, std::string_view, std::string_view) override { std::this_thread::yield(); }
    } slow;
    Log &shared = Log::Instance();
    shared.AddOutput(&slow);
    std::jthread writer([&](std::stop_token stop) {
        while (!stop.stop_requested()) shared.WriteRaw(0, 100, "of the thread");
    });
    for (int i = 0; i < 50; ++i) {
        // The copy contains the calling thread alone. A lock held by the writer at this moment
        // would stay locked there for good.
        const pid_t copy = fork();
        if (copy == 0) {
            alarm(10); // ends the process if it hangs
            shared.WriteRaw(0, 100, "of the copy");
            // Skips destructors and exit handlers, which belong to the parent's test run.
            _exit(0);
        }
        // Stays -1 if waitpid fails, so a failed fork also ends the test.
        int status = -1;
        waitpid(copy, &status, 0);
        ASSERT_EQ(status, 0);
    }
    // Assigning an empty jthread requests the stop and joins, so the writer is gone before its
    // output is removed.
    writer = {};
    shared.RemoveOutput(&slow);
}

// An output logs while other threads dump and push contexts. There must be no deadlock, and no mixed lines.
TEST_F(LogTest, ThreadsDoNotDeadlockOrMixLines) {
    struct ChattyOutput : RecordingOutput {
        Log &log;
        explicit ChattyOutput(Log &log) : log(log) {}
        void Write(int channel, std::string_view prefix, std::string_view text) override {
            RecordingOutput::Write(channel, prefix, text);
            // Reacts to "talk" but not to its own "answer", so the nesting ends after one level.
            if (text == "talk") {
                int depth = log.PushTrace(0, "inside");
                log.Write(0, 0, "answer");
                log.PopTrace(depth, sys::CurrentThreadId());
            }
        }
    } chatty(log);
    log.AddOutput(&chatty);
    constexpr int rounds = 300;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            log.RegisterThread(LogThread::Loader, sys::CurrentThreadId());
            for (int round = 0; round < rounds; ++round) {
                TraceLogScope scope("round %d", round);
                log.Write(0, 0, "talk");
                DumpTraceLog();
            }
        });
    }
    // Flushing from the main thread adds another path to the locks while the four threads write
    // and dump.
    for (int frame = 0; frame < rounds; ++frame) log.FlushOutputs();
    for (std::thread &thread : threads) thread.join();
    log.RemoveOutput(&chatty);
    EXPECT_EQ(std::ranges::count_if(chatty.lines, [](auto &line) { return line.ends_with("|talk"); }), 4 * rounds);
    EXPECT_EQ(std::ranges::count_if(chatty.lines, [](auto &line) { return line.ends_with("|answer"); }), 4 * rounds);
    for (size_t i = 0; i < chatty.lines.size(); ++i) {
        if (!chatty.lines[i].ends_with("|talk")) continue;
        // The answer is written from inside the Write of "talk", so a line between the two would
        // mean that another thread got in.
        EXPECT_THAT(chatty.lines[i + 1], testing::EndsWith("|answer"));
    }
}

} // namespace
} // namespace kivo::common
