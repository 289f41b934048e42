/*
 * Takes the log module through its life with a small directory in place of the real one. Init and
 * Start bind the global interfaces and register LogService, then the root driver service runs
 * frames, and each Update flushes the log. Shutdown goes the other way: root service first, module
 * last. Both tests save g_interfaces and put it back, as it is shared by the whole process.
 */
#include "engine/log/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/IModule.h"
#include "engine/framework/DriverService.h"
#include "engine/log/ILogService.h"

#include <gmock/gmock.h>

#include <map>

namespace kivo::log {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct Directory : IInterfaceMgr {
    std::map<std::string, void *> entries;
    bool Register(const char *name, void *object) override {
        entries[name] = object;
        return true;
    }
    bool RegisterAndAttach(const char *, IModule *) override { return false; }
    // Asks contains first, because operator[] alone would add an empty entry for an unknown name.
    void *GetInterface(const char *name) override { return entries.contains(name) ? entries[name] : nullptr; }
};

struct Output : common::ILogOutput {
    std::vector<std::string> lines;
    int flushed = 0;
    // Keeps the bare text, so the expectations need no time or thread letter.
    void Write(int, std::string_view, std::string_view text) override { lines.emplace_back(text); }
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override {}
    void Close() override {}
    void Flush() override { ++flushed; }
};

TEST(LogModule, FlushesTheLogInEachFrame) {
    common::GlobalInterfaces before = common::g_interfaces;
    Directory directory;
    framework::ServiceDriver driver(0);
    framework::DriverService root(driver);
    // Has to be registered before the module starts, which looks it up for
    // g_interfaces.driverService.
    directory.Register("DriverService_Root", &root);

    IModule &module = *GetModule();
    ASSERT_TRUE(module.Init(directory));
    ASSERT_TRUE(module.Start(directory));
    EXPECT_TRUE(common::HasRealLog());
    EXPECT_EQ(common::g_interfaces.driverService, &root);

    Output output;
    common::g_interfaces.log->AddOutput(&output);
    EXPECT_EQ(root.Init(), StepResult::Done);
    EXPECT_EQ(root.Start(), StepResult::Done);
    // Pending means that the service wants to go on; three frames give three flushes.
    for (int frame = 0; frame < 3; ++frame) EXPECT_EQ(root.Update(), StepResult::Pending);
    EXPECT_EQ(output.flushed, 3);

    auto *service = directory.Get<ILogService>("LogService");
    ASSERT_TRUE(service);
    // At level 7 the Error line passes although its number is 0, while the Info line with 0 is
    // dropped. PrintText passes at 7, fails at 6 and leaves "%s" unformatted.
    service->SetLogLevel(7);
    service->Print(LineKind::Error, 0, "error %d", 1);
    service->Print(LineKind::Info, 0, "below the level");
    service->PrintText(7, 0, "%s");
    service->PrintText(6, 0, "below the level");
    service->SetLogLevel(0);
    EXPECT_THAT(output.lines, ElementsAre("error 1", "%s"));

    // Forgets the driver service but keeps a working log, so code that runs late in the shutdown
    // can still write.
    common::g_interfaces.Clear();
    EXPECT_EQ(common::g_interfaces.driverService, nullptr);
    common::LogPrint(0, "the last line is still written");
    EXPECT_THAT(output.lines.back(), HasSubstr("last line"));

    EXPECT_EQ(root.Stop(), StepResult::Done);
    EXPECT_EQ(root.Release(), StepResult::Done);
    // The log holds a pointer to this local object, so it has to go before the test returns.
    common::g_interfaces.log->RemoveOutput(&output);
    module.Prerelease();
    module.Release();
    common::g_interfaces = before;
}

TEST(GlobalInterfacesTest, ADirectoryWithoutALogDisablesLogging) {
    common::GlobalInterfaces before = common::g_interfaces;
    Directory directory;
    // The empty directory has no log, so the pointer becomes null and LogError must cope with
    // that.
    common::g_interfaces.Bind(directory);
    EXPECT_EQ(common::g_interfaces.log, nullptr);
    common::LogError("nobody hears");
    common::g_interfaces = before;
}

} // namespace
} // namespace kivo::log
