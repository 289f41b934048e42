#pragma once

#include <cstdint>
#include <vector>

namespace kivo::world {

class Emitter;
class ISfxBase;
class SfxGroup;

// Moves the particles of all effects that a frame is about to draw. Where they are many, as when a hundred fires begin
// with some seconds behind them, groups of effects are stepped side by side; else each emitter steps when it is drawn.
// Either way the particles are the same: the emitters of a group share its random numbers, and take their turns in the
// order in which they are drawn. Main thread only. Hot: its memory serves again.
class EmitterSteps {
public:
    // The threads that help.
    static void StartCrew();
    static void StopCrew();

    // In the order in which they will be drawn.
    void Add(ISfxBase &effect);
    void Run();

private:
    void Share();

    struct Turn {
        const SfxGroup *group;
        uint32_t index;
        Emitter *emitter;
        auto operator<=>(const Turn &) const = default;
    };

    std::vector<Turn> turns_;
    std::vector<uint32_t> firstTurns_; // of the groups that can be stepped on any thread
    uint64_t work_ = 0;
};

} // namespace kivo::world
