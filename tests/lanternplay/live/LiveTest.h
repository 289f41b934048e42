/*
 * Provides the shared fixture that connects a LiveService and a NetStream to the fake service.
 * Tests drive everything from their own thread: Until polls in real time, stepping the link and
 * dispatching messages, while Pass moves the fake clock and runs the timers. The Unix time is
 * separate and changes only when a test sets it.
 */
#pragma once

#include "lanternplay/live/link/NetStream.h"
#include "tests/support/Eventually.h"
#include "tests/support/FakeLiveService.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::lanternplay {

using namespace testing;
using namespace std::chrono_literals;
using tests::Eventually;

// A fixture with the fake live service, settings in a temporary folder, and a clock that only the test advances.
class LiveTest : public Test {
protected:
    LiveTest() {
        setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
        service.config.live_cgi_server = fake.Host();
        service.config.querycgi = fake.Host() + "/query";
        service.config.linkKeyOffset = tests::FakeLinkServer::kKeyOffset;
    }
    // The service and the link are declared after the worker and so destroyed before it, which is
    // why the worker is stopped here first.
    ~LiveTest() override { worker.Stop(); }

    static void Dispatch() {
        while (const auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
    }
    AssertionResult Until(const std::function<bool()> &condition) {
        return Eventually([&] {
            if (stepsLink) link.Step(clock);
            Dispatch();
            return condition();
        });
    }
    void OpenLink() {
        link.Open();
        stepsLink = true;
    }
    AssertionResult Reaches(NetStream::Phase phase) {
        return Until([&] { return link.GetPhase() == phase; });
    }
    // Timers run tick by tick with a dispatch after each, but the link is stepped once at the end
    // and sees the whole time as a single jump.
    void Pass(CallbackTable::Duration time) {
        for (const auto end = now + time; now < end; Dispatch()) {
            now += CallbackTable::kTick;
            table.RunTimers();
        }
        if (stepsLink) link.Step(clock);
    }
    // Waits until the worker has finished all its tasks.
    void Settle() {
        struct Mark final : Task {
            void Run(std::stop_token) override { hasRun = true; }
            std::atomic<bool> hasRun = false;
        };
        // The mark is queued behind the existing tasks, so its run shows that they are done.
        const auto mark = std::make_shared<Mark>();
        worker.AddTask(mark);
        ASSERT_TRUE(Eventually([&] { return mark->hasRun.load(); }));
    }
    std::vector<std::string> Reports(const std::string &text) {
        Settle();
        return fake.Reports(text);
    }

    const tests::TempFolder folder;
    tests::FakeLiveService fake;
    CallbackTable::Duration now{};
    std::atomic<int64_t> unixTime = 1700000999;
    const CallbackTable::Clock clock = [this] { return now; };
    CallbackTable table{clock};
    TaskService worker;
    LiveService service{table, worker, {}, "S1", 7, [this] { return unixTime.load(); }};
    NetStream link{service};
    bool stepsLink = false;
};

} // namespace kivo::lanternplay
