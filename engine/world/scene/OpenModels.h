#pragma once

#include "engine/math3d/Forward.h"

#include <vector>

namespace kivo::world {

class Model;

// The models of a scene that a blow sets loose, or that it opens if they have no physics. Each goes through that once,
// and is cleared away or stopped seven seconds later. Times are milliseconds.
class OpenModels {
public:
    static constexpr double kOpenTime = 7000;

    void SetListed(Model &model, bool isListed);
    bool IsEmpty() const { return entries_.empty(); }
    void Trigger(const AABB &box, double now);
    // At most one.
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
