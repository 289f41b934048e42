#pragma once

#include "engine/math3d/Forward.h"

#include <vector>

namespace kivo::world {

class Model;

// Models of a scene that react to a hit. Their physics is enabled, or if they have no physics, they play the animation
// "open". This happens once for each model, and ends seven seconds later: ragdolls disappear, and the animation stops.
// Times are in milliseconds.
class OpenModels {
public:
    static constexpr double kOpenTime = 7000;

    void SetListed(Model &model, bool isListed);
    bool IsEmpty() const { return entries_.empty(); }
    void Trigger(const AABB &box, double now);
    // Ends at most one model per call.
    void CloseDue(double now);

private:
    enum class State { Waiting, Open, Closed };
    struct Entry {
        Model *model;
        State state = State::Waiting;
        double time = -1;
    };

    std::vector<Entry> entries_;
};

} // namespace kivo::world
