#pragma once

#include "engine/game/input/GestureBase.h"

#include <limits>

namespace kivo::game {

// One finger taps near one place, once or several times. The gesture ends when no tap follows.
//
//     taps             get   int, how many
//     point            get   two ints: the first tap
//     max_taps         set   int, the gesture ends immediately after this many taps
//     max_dist_ratio   set   float, how far taps may be apart, relative to the window's current smaller side
class GestureTaps final : public GestureBase {
public:
    int GetType() const override;
    void OnTouchesBegan(const TouchList &touches) override;
    void Update() override;
    bool GetProperty(std::string_view name, void *value) const override;
    bool SetProperty(std::string_view name, const void *value) override;

private:
    bool ShouldFail() const override;
    GestureState Evaluate(bool final) override;

    int taps_ = 0;
    int maxTaps_ = std::numeric_limits<int>::max();
    Point firstTap_;
    float maxSquaredDistance_ = SquaredDistance(0.05f);
    int downFrame_ = 0;
    int upFrame_ = 0;
};

} // namespace kivo::game
