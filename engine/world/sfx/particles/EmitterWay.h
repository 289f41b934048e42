#pragma once

#include "engine/math3d/Quaternion.h"
#include "engine/world/space/Transform.h"

#include <vector>

namespace kivo::world {

// The way that an emitter has come since it was last seen: that of its effect through the world, and its own within the
// effect. By it particles are born late where they would have been born in time. One that stands still needs none.
//
// Who is put elsewhere has not travelled: his way so far comes along, as if it had led there.
class EmitterWay {
public:
    struct Place {
        Transform effect; // in the world
        Transform own;    // in the effect
    };

    // It has come straight here, at that speed and for so many seconds. A particle lives for `longestLife`.
    EmitterWay(const Place &place, const math3d::Vector3 &velocity, float seconds, float longestLife);

    // A frame later.
    void Note(const Place &place, float step);
    // Nothing has moved for as long as a particle lives.
    bool IsOver() const;
    void MoveWithScene(const math3d::Vector3 &offset);

    // --- No more frames come, and it is asked for the past

    void Finish();
    // The time of which the others tell.
    void GoTo(float secondsAgo) { ago_ = secondsAgo; }
    // The scales stay.
    void GetPast(Place &place) const;
    // Of the effect, a second.
    math3d::Vector3 GetVelocity() const;

private:
    struct Stop {
        Stop(const Transform &place, float time);

        math3d::Vector3 position;
        math3d::Quaternion rotation;
        float time; // since the stop before it
    };
    // The last one is where it is now.
    using Stops = std::vector<Stop>;

    void Add(Stops &stops, Stop now) const;
    void TakeAlong();
    static void GoBack(const Stops &stops, float seconds, Transform &place);

    Stops effect_, own_;
    Stop beforeLast_; // where the effect was a frame ago
    float longestLife_;
    float ago_ = 0;
    float speed_;           // of the effect in the last frame
    bool isSudden_ = false; // and that was far above the one before it
};

} // namespace kivo::world
