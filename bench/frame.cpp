// What a frame costs before any script runs or anything is drawn: the game's tick and its event queue. The peer is the
// simplest way to check the same events, a loop over a vector.
#include "engine/common/IEvent.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/loop/CppGame.h"
#include "engine/toolkit/Win32Window.h"
#include "engine/utils/xml/XmlDoc.h"

#include <benchmark/benchmark.h>

using namespace kivo;

namespace {

struct Game final : game::CppGame {
    Game() {
        game::GameParams params;
        params.window = std::make_shared<toolkit::Win32Window>();
        params.config = std::make_shared<utils::XmlDoc>();
        SetParams(std::move(params));
    }
    using CppGame::Tick;
};

struct Timer final : common::EventBase {
    const char *GetTypeName() const override { return "Timer"; }
    bool IsReady() override { return --frames == 0; }
    void Fire() override {}
    bool IsScriptCall() const override { return false; }
    bool Find(const void *) const override { return false; }
    int frames = -1;
};

void IdleTick(benchmark::State &state) {
    Game game;
    for (auto _ : state) game.Tick(16);
    game.Shutdown();
}
BENCHMARK(IdleTick);

void WaitingEvents(benchmark::State &state) {
    game::EventQueue queue;
    for (int i = 0; i < state.range(0); ++i) queue.Register(new Timer);
    for (auto _ : state) queue.Process();
    queue.RemoveAll();
}
BENCHMARK(WaitingEvents)->Arg(1000);

void WaitingEventsPeer(benchmark::State &state) {
    std::vector<std::unique_ptr<Timer>> timers;
    for (int i = 0; i < state.range(0); ++i) timers.push_back(std::make_unique<Timer>());
    for (auto _ : state) {
        for (auto &timer : timers)
            if (static_cast<common::IEvent &>(*timer).IsReady()) timer->Fire();
    }
}
BENCHMARK(WaitingEventsPeer)->Arg(1000);

} // namespace
