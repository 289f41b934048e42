#pragma once

#include <algorithm>
#include <optional>
#include <utility>

namespace kivo::world {

// Of the speeds that effects ask of the game, or of one character, the lowest holds. A request is made anew in every
// frame, so whatever ends, is hidden or rests with its scene asks for nothing any more.
class SpeedRequests {
public:
    void Ask(float rate) { lowest_ = std::min(rate, lowest_.value_or(rate)); }
    // What has been asked for since the last call; 1 if nothing has.
    float Take() { return std::exchange(lowest_, std::nullopt).value_or(1.f); }

private:
    std::optional<float> lowest_;
};

} // namespace kivo::world
