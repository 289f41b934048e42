#pragma once

#include "engine/math3d/Forward.h"

#include <vector>

namespace kivo::world {

class Model;

// Models of a scene that react to a hit: their physics is enabled, or they play the animation "open" if they have none.
// This happens once for each model. Seven seconds later, it is removed or stopped. Times are in milliseconds.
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
