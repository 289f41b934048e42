#include "engine/python/PythonFactory.h"

#include "engine/audio/ISound.h"
#include "engine/game/IGestureMgr.h"
#include "engine/script/PyCallback.h"
#include "tests/engine/python/Host.h"

#include <thread>

using namespace kivo;
using namespace kivo::tests;

namespace {

class PythonFactory : public testing::Test {
protected:
    void SetUp() override {
        EXPECT_EQ(Execute("calls = []\ndef call(*arguments): calls.append(arguments)"), "");
        call = PyDict_GetItemString(Globals(), "call");
        host.game.frame = 0;
    }
    // Runs the game's events for `count` frames, and returns how often they have called `call`.
    std::string RunFrames(int count) {
        for (int i = 0; i < count; ++i) {
            ++host.game.frame;
            host.game.RunEvents();
        }
        std::string calls = Evaluate("len(calls)");
        EXPECT_EQ(Execute("del calls[:]"), "");
        return calls;
    }
    void TearDown() override {
        for (common::IEvent *event : std::exchange(host.game.events, {})) event->Release();
        EXPECT_EQ(Py_REFCNT(call), 1);
    }

    Host &host = Host::Get();
    script::IScriptFactory &factory = *python::ScriptFactory;
    PyObject *call = nullptr;
    CapturedLog log;
};

} // namespace

TEST_F(PythonFactory, CreatesValues) {
    python::Ref list = python::Ref::Take(factory.MakeSequence(2, true));
    factory.SetItem(list.Get(), 0, factory.MakeLong(5));
    factory.SetItem(list.Get(), 1, factory.MakeString("a"));
    EXPECT_EQ(factory.Append(list.Get(), python::Ref::Take(factory.MakeBool(true)).Get()), 0);
    python::Ref tuple = python::Ref::Take(factory.MakeSequence(2, false));
    factory.SetItem(tuple.Get(), 0, list.Release());
    factory.SetItem(tuple.Get(), 1, factory.MakeFloat(1.5f));
    PyDict_SetItemString(Globals(), "made", tuple.Get());
    EXPECT_EQ(Evaluate("made"), "([5L, 'a', True], 1.5)");
}

TEST_F(PythonFactory, DelaysUseTheTimeOfTheGame) {
    host.game.delta = 30;
    python::Ref arguments = python::Ref::Take(Py_BuildValue("(i)", 5));
    host.game.RegisterEvent(factory.NewDelayEvent(60, false, call, arguments.Get()));
    EXPECT_EQ(RunFrames(1), "0");
    EXPECT_EQ(RunFrames(1), "1");
    EXPECT_TRUE(host.game.events.empty());
    host.game.RegisterEvent(factory.NewDelayEvent(0, true, call, nullptr));
    EXPECT_EQ(RunFrames(1), "1");
    // If the arguments are not a tuple, the event logs an error when it fires.
    host.game.RegisterEvent(factory.NewDelayEvent(0, false, call, Py_None));
    EXPECT_EQ(RunFrames(1), "0");
    EXPECT_THAT(host.python.DescribeLastError(), testing::HasSubstr("TypeError: argument list must be a tuple"));
    host.python.Update();
}

TEST_F(PythonFactory, DelaysEndInTheRightFrame) {
    constexpr double day = 86'400'000;
    for (const auto &[rate, delay, frames] : {std::tuple(60, 100., 6),
                                              {60, 500., 30},
                                              {60, 101., 7},
                                              {30, 200., 6},
                                              {30, 1000., 30},
                                              {144, day, 144 * 86'400}}) {
        host.game.delta = 1000. / rate;
        common::IEvent *event = factory.NewDelayEvent(delay, false, call, nullptr);
        int passed = 1;
        while (!event->IsReady()) ++passed;
        EXPECT_EQ(passed, frames) << delay << " ms at " << rate;
        event->Release();
    }
}

TEST_F(PythonFactory, TimersKeepTheirIntervalOnAverage) {
    host.game.delta = 1000.f / 30;
    common::IEvent *timer = factory.NewTimerEvent(50, call);
    host.game.RegisterEvent(timer);
    EXPECT_EQ(RunFrames(10), "0");
    factory.SetTimerRunning(timer, true);
    EXPECT_EQ(RunFrames(1), "0");
    EXPECT_EQ(RunFrames(1), "1");
    EXPECT_EQ(RunFrames(300), "200");
    host.game.delta = 1000.f / 60; // now the game makes more frames a second
    EXPECT_EQ(RunFrames(300), "100");
    factory.SetTimerRunning(timer, false);
    EXPECT_EQ(RunFrames(10), "0");
}

TEST_F(PythonFactory, CallbacksCompareTheirCallable) {
    EXPECT_EQ(Execute("class Caller(object):\n    def call(self): pass\none, other = Caller(), Caller()\n"
                      "bound, again, another = one.call, one.call, other.call"),
              "");
    auto find = [](const char *name) { return PyDict_GetItemString(Globals(), name); };
    python::PyCallback callback(find("bound"), nullptr);
    EXPECT_TRUE(callback.IsSame(find("again")));
    EXPECT_FALSE(callback.IsSame(find("another")));
    EXPECT_FALSE(callback.IsSame(call));
    EXPECT_TRUE(python::PyCallback(call, nullptr).IsSame(call));
}

TEST_F(PythonFactory, CallablesReportErrors) {
    script::ICallableScriptObject *callable = factory.NewCallable(call);
    callable->Call(nullptr);
    callable->Call(Py_None);
    EXPECT_THAT(host.python.DescribeLastError(), testing::HasSubstr("TypeError: argument list must be a tuple"));
    callable->Release();
    EXPECT_EQ(RunFrames(0), "1");
    host.python.Update();
}

TEST_F(PythonFactory, KeepsASoundUntilItsEnd) {
    struct Sound final : audio::ISound {
        explicit Sound(bool &isThere) : isThere(isThere) {}
        void Release() override {
            isThere = false;
            delete this;
        }
        uint32_t GetKey() const override { return 0; }
        uint32_t GetFlags() const override { return 0; }
        bool PlaySound() override { return true; }
        void Stop() override {}
        void SetPaused(bool) override {}
        bool IsPlaying() const override { return isPlaying; }
        void Update() override {}
        uint32_t GetLength() const override { return 0; }
        float GetFrequency() override { return 0; }
        void SetFrequency(float) override {}
        float GetVolume() const override { return 0; }
        void SetVolume(float) override {}
        int32_t GetPriority() const override { return 0; }
        void SetPriority(int32_t) override {}
        void Set3DAttributes(const math3d::Vector3 &, const math3d::Vector3 &) override {}
        bool Get3DMinMaxDistance(float &, float &) const override { return false; }
        const char *GetName() const override { return ""; }
        void SetMute(bool) override {}

        bool &isThere;
        bool isPlaying = true;
    };
    bool isThere = true;
    auto *sound = new Sound(isThere);
    host.game.RegisterEvent(factory.NewAudioEndEvent(sound));
    RunFrames(2);
    EXPECT_TRUE(isThere);
    sound->isPlaying = false;
    RunFrames(1);
    EXPECT_FALSE(isThere);
}
