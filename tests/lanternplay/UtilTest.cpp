#include "engine/common/ByteText.h"
#include "engine/common/Json.h"
#include "lanternplay/app/PlayerApp.h"
#include "lanternplay/util/TaskService.h"
#include "lanternplay/util/TraceLog.h"
#include "platform/MessageWindow.h"
#include "tests/support/Eventually.h"
#include "tests/support/GermanNumbers.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::lanternplay {
namespace {

using namespace std::chrono_literals;
using namespace testing;
using tests::Eventually;

void DispatchAll() {
    while (const auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
}

TEST(PlayerText, CutsJoinsAndEncodesText) {
    const std::pair<std::string, std::string> cases[] = {
        {GetFileTitle("C:\\x/player.app.exe"), "player.app"},
        {GetFileTitle("/a.b/c"), "c"},
        {TrimChars(" a b\n", " \n"), "a b"},
        {TrimChars("   ", " "), ""},
        {common::EncodePercent("a b-9\xFF"), "a%20b%2D9%FF"},
        {common::EncodeBlanks("a b-9\xFF\n"), "a%20b-9\xFF%0A"},
        {Base64Decode("YW\r\nI="), "ab"},
        {Base64Decode("YW=JjYQ"), "abca"},
        {Base64Decode("YWJjY"), "abc"},
        {WideToNarrow(Utf8ToWide("é😀")), "é😀"},
        {common::JsonQuote("a\"\\"), R"("a\"\\")"},
        {common::JsonGetString(common::JsonParse(R"({"A":"x"})").get(), "a"), "x"},
        {common::JsonGetString(common::JsonParse(R"(["a"])").get(), "a", "none"), "none"},
        {common::JsonGetFirstString(common::JsonParse("[1]").get()), ""},
    };
    for (const auto &[result, expected] : cases) EXPECT_EQ(result, expected);
    EXPECT_EQ(Utf8ToWide("é"), u"é");
    EXPECT_EQ(ParseQuery("p?q=0?x=0&x=1&y&z=a=b"), (NamedValues{{"x", "1"}, {"y", ""}, {"z", "a=b"}}));
    EXPECT_THAT(ParseQuery("x=1"), IsEmpty());
}

TEST(Json, DoesNotDependOnTheLocale) {
    const tests::GermanNumbers chosen;
    const auto write = [](const common::JsonLayout &layout) {
        return common::JsonWrite(
            {{"type", "a\"b"}, {"value", {0.5, 2}}, {"count", -3}, {"list", std::vector<std::string>{"x", "\n"}}},
            layout);
    };
    EXPECT_EQ(write(common::kJsonTight), R"({"type":"a\"b","value":0.50,"count":-3,"list":["x","\n"]})");
    EXPECT_EQ(write(common::kJsonSpaced), R"({"type": "a\"b", "value": 0.50, "count": -3, "list": ["x","\n"]})");
    EXPECT_EQ(common::JsonWrite({{"a", 1}, {"b", ""}}, common::kJsonLines), "{\n\t\"a\":\t1,\n\t\"b\":\t\"\"\n}");
    EXPECT_EQ(common::JsonGetNumber(common::JsonParse(write(common::kJsonLines)).get(), "value"), 0.5);
    EXPECT_EQ(Format("%.1f", 0.5), "0.5");
}

TEST(PlayerApp, ReadsSwitches) {
    const std::vector<std::string> arguments =
        SplitPieces("early /ipc M N /pid 12 -v 13 /again 1 -again /Info e30=", " ");
    EXPECT_EQ(ParseSwitches(arguments), (NamedValues{{"ipc", "N"}, {"pid", "13"}, {"again", ""}, {"Info", "e30="}}));
}

TEST(TraceLog, AppendsToFilesBelowTheSizeLimit) {
    const tests::TempFolder folder;
    for (const size_t size : {4u << 20, (4u << 20) + 1}) {
        folder.Write("a.log", std::string(size, 'x'));
        TraceLog::Open("a.log");
        TraceLog::Open("b.log");
        TraceLog::Write(2, "too low");
        TraceLog::Write(3, "%d%%", 5);
        TraceLog::Close();
        TraceLog::Write(3, "too late");
        EXPECT_THAT(folder.Read("a.log").substr(size % 2 ? 0 : size),
                    MatchesRegex("\\[20..-..-.. ..:..:..\\.[0-9]{3}\\] 5%\r\n"));
    }
}

struct Step final : Task {
    Step(std::function<void(std::stop_token)> run, std::function<void()> done) : run(run), done(done) {}
    void Run(std::stop_token stop) override { run(stop); }
    void OnDone() override { done(); }
    const std::function<void(std::stop_token)> run;
    const std::function<void()> done;
};

TEST(TaskService, RunsTasksInOrderUntilStopped) {
    std::string ran, done;
    std::atomic<bool> isInThird = false;
    std::vector<std::weak_ptr<Task>> tasks;
    std::optional<TaskService> service(std::in_place);
    for (const char name : {'1', '2', '3', '4'}) {
        const auto run = [&, name](std::stop_token stop) {
            ran += name;
            isInThird = name == '3';
            if (isInThird) Eventually([&] { return stop.stop_requested(); });
        };
        const auto task = std::make_shared<Step>(run, [&, name] { done += name; });
        tasks.push_back(task);
        service->AddTask(task);
    }
    ASSERT_TRUE(Eventually([&] { return isInThird.load(); }));
    service->Stop();
    EXPECT_EQ(done, "");
    DispatchAll();
    EXPECT_EQ(ran + " " + done, "123 123");
    EXPECT_TRUE(tasks[2].expired() && !tasks[3].expired());
    service.reset();
    EXPECT_TRUE(tasks[3].expired());
}

class CallbackTableTest : public Test {
protected:
    CallbackTableTest() { table.RegisterOwner(this); }
    PlayerCallbackFn AddEvent(char letter) {
        return [=, this](CallbackId, IAsync_CallbackParam *argument) {
            events += argument ? char(std::toupper(letter)) : letter;
        };
    }
    // Runs `count` ticks. Returns what the callbacks have written, with a dot after each tick.
    std::string Tick(int count) {
        for (; count--; events += '.') now += 100ms, table.RunTimers(), DispatchAll();
        return std::exchange(events, "");
    }

    CallbackTable::Duration now{};
    CallbackTable table{[this] { return now; }};
    std::string events;
};

TEST_F(CallbackTableTest, TimersCountTicks) {
    EXPECT_EQ(table.NewCallbackId(), 1001);
    table.SetTimeout(250ms, this, AddEvent('b'));
    table.SetTimeout(0ms, this, AddEvent('a'));
    table.SetInterval(200ms, this, AddEvent('i'));
    table.AddOneShotCallback(7, this, AddEvent('d'));
    table.SetDeadline(7, 100ms);
    table.SetDeadline(7, 500ms);
    EXPECT_EQ(Tick(6), "a.i.b.i.d.i.");

    table.SetTimeout(200ms, this, AddEvent('t'));
    now += 1h;
    EXPECT_EQ(Tick(2), "i.it.") << "late, it is still one tick";
    now += 30ms;
    EXPECT_EQ(table.RunTimers(), 70ms);
    table.RegisterOwner(this);
    EXPECT_EQ(Tick(3), "...");
}

TEST_F(CallbackTableTest, PostedCallbacksEndWithTheirOwner) {
    struct Argument : IAsync_CallbackParam {
        std::shared_ptr<int> held;
    };
    const auto count = std::make_shared<int>();
    const auto post = [&](CallbackId id) {
        auto argument = std::make_unique<Argument>();
        argument->held = count;
        table.PostCallback(id, std::move(argument));
    };
    table.AddOneShotCallback(1, this, AddEvent('o'));
    table.AddCallback(2, this, false, AddEvent('r'));
    table.AddCallback(3, &table, false, AddEvent('x'));
    for (const CallbackId id : {1, 1, 2, 3, 2}) post(id);
    table.Post(this, [&] { std::jthread([&] { table.UnregisterOwner(this); }); }); // would block if a lock were held
    post(2);
    EXPECT_EQ(Tick(1), "ORR.");
    EXPECT_EQ(count.use_count(), 1);
}

TEST_F(CallbackTableTest, PostingEndsTheWait) {
    DispatchAll();
    std::jthread poster([&] { table.Post(this, [&] { events += 'p'; }); });
    platform::WaitPostedMessage(1h);
    EXPECT_EQ(Tick(1), "p.");
}

} // namespace
} // namespace kivo::lanternplay
