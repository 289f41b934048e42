/*
 * Drives two scripted services through a ServiceDriver and its root DriverService and checks which
 * steps reach which service, in what order and with what result. A test queues results with
 * Answer, registers the services, then calls the root's steps by hand or lets the driver run them.
 * Both services write into one shared log, which is what makes the order between them visible.
 * Results steer the flow: Pending has a step called again, and Failed takes a service out of the
 * later steps.
 */
#include "engine/framework/DriverService.h"

#include <gmock/gmock.h>

#include <deque>

namespace kivo::framework {
namespace {

using enum StepResult;
using testing::ElementsAre;
using testing::IsEmpty;

// Logs "<name>.<step>" for each call. Returns results from a list for each step, and Done after its end.
class ScriptedService : public IService {
public:
    ScriptedService(std::string name, std::vector<std::string> &calls) : name_(std::move(name)), calls_(calls) {}

    // Replaces the whole queue of that step, and returns the service so that scripts for several
    // steps can be chained.
    ScriptedService &Answer(const std::string &step, std::deque<StepResult> answers) {
        answers_[step] = std::move(answers);
        return *this;
    }

    void SetDriver(IServiceDriver &driver) override { driver_ = &driver; }
    StepResult Init() override { return Step("Init"); }
    StepResult Start() override { return Step("Start"); }
    StepResult Update() override { return Step("Update"); }
    StepResult Stop() override { return Step("Stop"); }
    StepResult Release() override { return Step("Release"); }
    // Not logged, so the expected logs say nothing about Destroy.
    void Destroy() override {}

    // Public so that a test can see whether registration called SetDriver; it stays null for a
    // refused service.
    IServiceDriver *driver_ = nullptr;

private:
    StepResult Step(const std::string &step) {
        calls_.push_back(name_ + "." + step);
        // A step without a script gets a new empty queue here, so it answers Done like one whose
        // queue has run out.
        std::deque<StepResult> &answers = answers_[step];
        if (answers.empty()) return Done;
        StepResult answer = answers.front();
        answers.pop_front();
        return answer;
    }

    std::string name_;
    std::vector<std::string> &calls_;
    std::map<std::string, std::deque<StepResult>> answers_;
};

struct ServiceTest : testing::Test {
    // The order of these members matters: both services keep a reference to calls, and root is
    // built from driver. Destruction runs backwards, so the services outlive the driver that was
    // given their addresses.
    std::vector<std::string> calls;
    ScriptedService a{"a", calls}, b{"b", calls};
    ServiceDriver driver{0};
    DriverService root{driver};

    // Empties the log as it returns it, so the next comparison sees later calls only.
    std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }
    // A failed ASSERT_TRUE leaves only this function; the test that called it still goes on.
    void RegisterBoth() {
        ASSERT_TRUE(root.RegisterService("a", &a));
        ASSERT_TRUE(root.RegisterService("b", &b));
    }
};

TEST_F(ServiceTest, StartInOrderAndStopInReverse) {
    RegisterBoth();
    // Two queued answers make the third Update of a the first one that is Done.
    a.Answer("Update", {Pending, Pending});
    EXPECT_EQ(a.driver_, &driver);
    EXPECT_EQ(root.Init(), Done);
    EXPECT_EQ(root.Start(), Done);
    EXPECT_THAT(TakeCalls(), ElementsAre("a.Init", "b.Init", "a.Start", "b.Start"));
    // The first round calls a and b, and b is Done at once. Rounds two and three call only a, and
    // the fourth calls nobody, so the log has four entries for four rounds.
    EXPECT_EQ(root.Update(), Pending);
    EXPECT_EQ(root.Update(), Pending);
    EXPECT_EQ(root.Update(), Done);
    EXPECT_EQ(root.Update(), Done);
    EXPECT_THAT(TakeCalls(), ElementsAre("a.Update", "b.Update", "a.Update", "a.Update"));
    EXPECT_EQ(root.Stop(), Done);
    EXPECT_EQ(root.Release(), Done);
    EXPECT_THAT(TakeCalls(), ElementsAre("b.Stop", "a.Stop", "b.Release", "a.Release"));
}

TEST_F(ServiceTest, APendingInitMovesAServiceBack) {
    RegisterBoth();
    // The first a.Init is Pending, so b finishes before a and the order becomes b, a. Start
    // follows this new order, while Stop and Release run it backwards, which puts a first.
    a.Answer("Init", {Pending, Done});
    root.Init();
    root.Start();
    root.Stop();
    root.Release();
    EXPECT_THAT(calls, ElementsAre("a.Init", "b.Init", "a.Init", "b.Start", "a.Start", "a.Stop", "b.Stop", "a.Release",
                                   "b.Release"));
}

TEST_F(ServiceTest, AFailureRemovesOnlyThatService) {
    RegisterBoth();
    // After its failed Init, a gets no further call, not even Release. Init still returns Done,
    // but Start returns Failed when b, the last one left, fails. Since b was initialized but never
    // started, it gets Release without Stop.
    a.Answer("Init", {Failed});
    b.Answer("Start", {Failed});
    EXPECT_EQ(root.Init(), Done);
    EXPECT_EQ(root.Start(), Failed);
    EXPECT_EQ(root.Update(), Done);
    EXPECT_EQ(root.Stop(), Done);
    EXPECT_EQ(root.Release(), Done);
    EXPECT_THAT(calls, ElementsAre("a.Init", "b.Init", "b.Start", "b.Release"));
}

TEST_F(ServiceTest, RepeatsAPendingStop) {
    RegisterBoth();
    // A pending Stop does not hold up the others: the first round calls b and a, the second only b
    // again.
    b.Answer("Stop", {Pending});
    root.Init();
    root.Start();
    TakeCalls();
    EXPECT_EQ(root.Stop(), Pending);
    EXPECT_EQ(root.Stop(), Done);
    EXPECT_THAT(calls, ElementsAre("b.Stop", "a.Stop", "b.Stop"));
}

TEST_F(ServiceTest, AllStepsAreDoneWithoutServices) {
    for (auto step : {&DriverService::Init, &DriverService::Start, &DriverService::Update, &DriverService::Stop,
                      &DriverService::Release}) {
        EXPECT_EQ((root.*step)(), Done);
    }
}

TEST_F(ServiceTest, RefusesDuplicateNames) {
    // Registered at the driver instead of the root, yet root.Init reaches it, so both work on the
    // same services.
    EXPECT_TRUE(driver.RegisterService("a", &a));
    EXPECT_FALSE(driver.RegisterService("a", &b));
    EXPECT_FALSE(driver.RegisterService("none", nullptr));
    EXPECT_EQ(b.driver_, nullptr);
    root.Init();
    EXPECT_THAT(calls, ElementsAre("a.Init"));
}

TEST_F(ServiceTest, ReportsStatesAndDependencies) {
    RegisterBoth();
    // With a failed and b started, the table covers each outcome. A failed or unknown service
    // gives Failed when needed but Done when optional; a state that b has not reached yet is
    // Pending for both.
    a.Answer("Start", {Failed});
    EXPECT_EQ(driver.GetServiceState("a"), ServiceState::Initializing);
    root.Init();
    EXPECT_EQ(driver.GetServiceState("a"), ServiceState::Initialized);
    root.Start();

    struct {
        const char *name;
        ServiceState wanted;
        StepResult needed, optional;
    } cases[] = {{"a", ServiceState::Started, Failed, Done},
                 {"b", ServiceState::Started, Done, Done},
                 {"b", ServiceState::Stopped, Pending, Pending},
                 {"nobody", ServiceState::Started, Failed, Done}};
    for (const auto &c : cases) {
        EXPECT_EQ(driver.CheckDependency(c.name, c.wanted), c.needed) << c.name;
        EXPECT_EQ(driver.CheckOptionalDependency(c.name, c.wanted), c.optional) << c.name;
    }
    EXPECT_EQ(driver.GetServiceState("nobody"), ServiceState::Failed);
}

TEST_F(ServiceTest, TheWrapperReportsTheStateOfItsService) {
    ServiceWarpper wrapper(a);
    EXPECT_EQ(wrapper.GetState(), ServiceState::Initializing);
    // The state follows the latest result, so the Failed of the first Stop is replaced by Stopped
    // when the second one is Done.
    a.Answer("Update", {Pending, Pending, Done}).Answer("Stop", {Failed, Done});
    const std::pair<ServiceStep, ServiceState> steps[] = {
        {ServiceStep::Update, ServiceState::Running},  {ServiceStep::Update, ServiceState::Running},
        {ServiceStep::Update, ServiceState::Finished}, {ServiceStep::Stop, ServiceState::Failed},
        {ServiceStep::Stop, ServiceState::Stopped},
    };
    for (auto [step, state] : steps) {
        wrapper.Run(step);
        EXPECT_EQ(wrapper.GetState(), state);
    }
}

TEST_F(ServiceTest, AStopRequestSkipsUpdatesButNotStop) {
    RegisterBoth();
    root.Init();
    root.Start();
    driver.RequestStop();
    TakeCalls();
    // After the request, Update reports Done without calling a service, though both are started
    // and have not finished.
    EXPECT_EQ(root.Update(), Done);
    EXPECT_THAT(calls, IsEmpty());
    root.Stop();
    root.Release();
    EXPECT_THAT(calls, ElementsAre("b.Stop", "a.Stop", "b.Release", "a.Release"));
}

TEST_F(ServiceTest, RunCallsAllStepsOfAllServices) {
    RegisterBoth();
    // One Pending gives two rounds of Update, the second for a alone; then Run goes on to Stop by
    // itself.
    a.Answer("Update", {Pending, Done});
    driver.RequestStop(); // a request from before the run does not count
    driver.Run();
    EXPECT_THAT(calls, ElementsAre("a.Init", "b.Init", "a.Start", "b.Start", "a.Update", "b.Update", "a.Update",
                                   "b.Stop", "a.Stop", "b.Release", "a.Release"));
    EXPECT_EQ(driver.GetServiceState("a"), ServiceState::Released);
}

} // namespace
} // namespace kivo::framework
