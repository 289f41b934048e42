#include "tests/game/props/Assets.h"
#include "tests/support/TrackFile.h"

#include <cmath>
#include <numbers>

namespace kivo::props {

// A camera track: one round around the crates, always facing them, low where it is near and high where it is far.
void AddFlight(Assets &assets) {
    constexpr int kSteps = 240;
    constexpr float kMilliseconds = 24000;
    tests::TrackFile flight = {.name = "round"};
    tests::KeyBlock keys = {.positions = {}, .rotations = {}};
    for (int step = 0; step <= kSteps; ++step) {
        const float round = float(step) / kSteps, angle = 2 * std::numbers::pi_v<float> * round;
        const float swell = std::sin(2 * angle), distance = 8 + swell;
        const math3d::Vector3 position = {distance * std::sin(angle), 1.9f + 0.7f * swell, -distance * std::cos(angle)};
        math3d::Matrix3 look;
        look.MakeOrient(math3d::Vector3{0, 0.6f, 0} - position, {0, 1, 0});
        flight.times.push_back(round * kMilliseconds);
        keys.positions.push_back(position);
        keys.rotations.push_back(math3d::QuaternionFromMatrix3(look));
    }
    flight.segments = {keys};
    assets["flight/round.trk"] = flight.Bytes();
}

} // namespace kivo::props
