#pragma once

#include "engine/game/input/GestureBase.h"

namespace kivo::game {

// One finger strokes quickly in some direction.
//
//     start, end       get   two ints each
//     direction        get   int, clockwise in eighths of a turn: 0 right, 2 down, 4 left, 6 up
//     min_dist_ratio   set   float, length of the shortest sweep, relative to the window's current smaller side
//     dir_count        set   int, number of directions: 4 or 8; other values are ignored
class GestureSweep final : public GestureBase {
public:
    int GetType() const override;
    void OnTouchesBegan(const TouchList &touches) override;
    bool GetProperty(std::string_view name, void *value) const override;
    bool SetProperty(std::string_view name, const void *value) override;

private:
    bool ShouldFail() const override;
    GestureState Evaluate(bool final) override;
    int FindDirection() const;

    float minSquaredDistance_ = SquaredDistance(0.2f);
    int directionCount_ = 8;
    Point start_;
    Point end_; // the last move; the position at which the finger is lifted is ignored
    int direction_ = 0;
};

} // namespace kivo::game
