#pragma once

#include "engine/common/IEvent.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/python/Python.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"
#include "tests/support/Script.h"

namespace kivo::tests {

// A game that records the calls from scripts and from their host.
class ScriptGame : public FakeGame {
public:
    void PostError(const char *text) override { errors.push_back(text); }
    void Exit() override { ++exits; }
    void BeginScriptCall() override { ++begins; }
    void EndScriptCall() override { ++ends; }
    uint32_t RegisterEvent(common::IEvent *event) override {
        events.push_back(event);
        return uint32_t(events.size());
    }
    int GetFrameCount() const override { return frame; }
    double GetFrameDelta() const override { return delta; }

    // Fires the events that are due, like the real game.
    void RunEvents() {
        for (common::IEvent *event : std::exchange(events, {})) {
            bool isReady = event->IsReady();
            if (isReady) event->Fire();
            if (isReady && event->IsOnce())
                event->Release();
            else
                events.push_back(event);
        }
    }

    std::vector<std::string> errors;
    std::vector<common::IEvent *> events;
    int exits = 0, begins = 0, ends = 0;
    int frame = 0;
    double delta = 10;
};

// The running host, with the script folder in KIVO_TEST_GAME. The whole program shares one, because the interpreter can
// only start once.
struct Host {
    static Host &Get();

    ScriptGame game;
    game::InterfaceMgr directory;
    python::Python &python = python::Python::Instance();
};

} // namespace kivo::tests
