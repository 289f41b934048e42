#pragma once

namespace kivo::world {

class SkeletalAnim;

// Hears of a character's animations in its updates, and takes note: no script may run there.
class IAnimListener {
public:
    // The player has made a step, and has the events that were passed in it.
    virtual void OnAnimStep(const SkeletalAnim &player) = 0;
    virtual void OnAnimSeqEnd() = 0;

protected:
    ~IAnimListener() = default;
};

} // namespace kivo::world
