#include "engine/common/ExceptHandlers.h"

#include "engine/common/memory/Align16.h"
#include "platform/Signals.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

#include <csignal>
#include <stdexcept>
#include <thread>

namespace kivo::common {

// Not in the anonymous namespace: there the compiler would see that only one class has a Step, and call it directly.
struct HalfBuilt {
    HalfBuilt() { CallStep(); }
    virtual ~HalfBuilt() = default;
    [[gnu::noipa]] void CallStep() { Step(); }
    virtual void Step() = 0;
};
struct FullyBuilt : HalfBuilt {
    void Step() override {}
};

namespace {

// Prints the text that it receives, and ends the process.
struct PrintingDumper : IExceptDumper {
    void HandleException(const CrashRecord &record, const char *text) override {
        std::fprintf(stderr, "crash %d%s%s\n", int(record.kind), record.exceptionPointers ? " with pointers" : "",
                     text ? text : "");
        std::_Exit(7);
    }
    bool IsDisabled() const override { return false; }
    void SetReportStartupErrors(bool) override {}
    bool GetReportStartupErrors() const override { return false; }
};

[[gnu::noinline]] int Recurse(int depth) {
    volatile char room[1024] = {};
    return depth < 0 ? room[0] : Recurse(depth + 1) + room[1];
}

void CrashWithHandlers(void (*crash)()) {
    PrintingDumper dumper;
    ExceptHandlers::Instance().SetDumper(&dumper);
    ExceptHandlers::Instance().InstallThreadHandlers();
    crash();
}

TEST(ExceptHandlersDeathTest, ReportsEveryKindOfFailure) {
    struct {
        const char *name;
        const char *report;
        void (*crash)();
    } cases[] = {
        {"uncaught", "crash 1\n", [] { std::thread([] { throw std::runtime_error("x"); }).join(); }},
        {"pure call", "crash 3\n", [] { FullyBuilt(); }},
        {"out of memory", "crash 4\n", [] { std::get_new_handler()(); }},
        {"abort", "crash 7\n", [] { std::abort(); }},
        {"floating point", "crash 8 with pointers\n", [] { std::raise(SIGFPE); }},
        {"illegal instruction", "crash 9 with pointers\n", [] { std::raise(SIGILL); }},
        {"access violation", "crash 11 with pointers\n", [] { std::raise(SIGSEGV); }},
        {"stack overflow", "crash 11 with pointers\n", [] { Recurse(0); }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EXIT(CrashWithHandlers(c.crash), testing::ExitedWithCode(7), c.report);
    }
}

TEST(ExceptHandlersDeathTest, RemovalRestoresTheEarlierHandlers) {
    auto run = [] {
        std::signal(SIGILL, [](int) { std::_Exit(1); });
        std::signal(SIGABRT, [](int) { std::_Exit(2); });
        PrintingDumper dumper;
        ExceptHandlers &handlers = ExceptHandlers::Instance();
        // Every module binds the service again.
        for (int module = 0; module < 3; ++module) handlers.SetDumper(&dumper);
        bool asTold = handlers.InstallThreadHandlers() == ExceptHandlers::Result::Done &&
                      handlers.InstallThreadHandlers() == ExceptHandlers::Result::Unchanged &&
                      handlers.RemoveThreadHandlers() == ExceptHandlers::Result::Done &&
                      handlers.RemoveThreadHandlers() == ExceptHandlers::Result::Unchanged;
        handlers.RestoreProcessHandlers();
        if (!asTold || std::get_new_handler()) std::_Exit(3);
    };
    EXPECT_EXIT((run(), std::raise(SIGILL)), testing::ExitedWithCode(1), "");
    EXPECT_EXIT((run(), std::raise(SIGABRT)), testing::ExitedWithCode(2), "");
}

TEST(ExceptHandlersTest, InstallsNothingWithoutADumper) {
    ExceptHandlers &handlers = ExceptHandlers::Instance();
    handlers.SetDumper(nullptr);
    EXPECT_EQ(handlers.InstallThreadHandlers(), ExceptHandlers::Result::NoDumper);
    EXPECT_EQ(handlers.RemoveThreadHandlers(), ExceptHandlers::Result::NoDumper);
    EXPECT_EQ(std::get_new_handler(), nullptr);
}

TEST(ExceptHandlersTest, LogsInitErrorsInFullAndReportsThemTruncated) {
    struct Listener : PrintingDumper {
        std::string text;
        CrashKind kind = CrashKind::Unhandled;
        void HandleException(const CrashRecord &record, const char *message) override {
            kind = record.kind;
            text = message;
        }
    } listener;
    tests::CapturedLog log;
    ExceptHandlers &handlers = ExceptHandlers::Instance();
    handlers.SetDumper(&listener);
    std::string message;
    while (message.size() < 600) message += "错误";
    handlers.ReportInitError(message.c_str(), "script/init.py, line 3");
    EXPECT_TRUE(log.Has("[ERROR] [Init Error] " + message));
    EXPECT_EQ(listener.kind, CrashKind::InitError);
    EXPECT_THAT(listener.text, testing::StartsWith("The game cannot start.\nReason: 错误"));
    const size_t end = listener.text.find("\n\nscript/init.py, line 3");
    ASSERT_LE(end, 255u);
    listener.text.resize(end);
    EXPECT_TRUE(listener.text.ends_with("错") || listener.text.ends_with("误"));
    handlers.RestoreProcessHandlers();
    handlers.SetDumper(nullptr);
}

TEST(Align16Test, AlignsObjectsToSixteenBytes) {
    struct Matrix : Align16 {
        float values[5];
    };
    std::vector<Matrix *> objects;
    for (int i = 0; i < 20; ++i) objects.push_back(new Matrix);
    for (Matrix *object : objects) {
        EXPECT_EQ(uintptr_t(object) % 16, 0u);
        delete object;
    }
}

} // namespace
} // namespace kivo::common
