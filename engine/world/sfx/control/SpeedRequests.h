#pragma once

#include <algorithm>
#include <optional>
#include <utility>

namespace kivo::world {

// Collects the speeds that effects request for the game, or for one character. The lowest one wins. A request is only
// valid for a frame, so an effect that ends, is hidden or pauses with its scene needs no cleanup.
class SpeedRequests {
public:
    void Request(float rate) { lowest_ = std::min(rate, lowest_.value_or(rate)); }
    // The lowest speed requested since the last call, or 1 if there was no request.
    float Take() { return std::exchange(lowest_, std::nullopt).value_or(1.f); }

private:
    std::optional<float> lowest_;
};

} // namespace kivo::world
