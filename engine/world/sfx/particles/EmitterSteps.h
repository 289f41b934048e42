#pragma once

#include <cstdint>
#include <vector>

namespace kivo::world {

class Emitter;
class ISfxBase;
class SfxGroup;

// Simulates the particles of all effects that are about to be drawn. If there are very many, for instance when a
// hundred fires have missed some seconds, it uses several threads; otherwise each emitter steps when it is drawn. The
// particles are the same either way: emitters of one group share its random numbers, and always step in the order in
// which they are drawn. Main thread only.
class EmitterSteps {
public:
    // Start and stop the worker threads.
    static void StartThreadPool();
    static void StopThreadPool();

    // Add the effects in the order in which they will be drawn.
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
    std::vector<uint32_t> firstTurns_; // first turn of each group that can step on any thread
    uint64_t work_ = 0;
};

} // namespace kivo::world
