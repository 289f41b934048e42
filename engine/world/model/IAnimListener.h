#pragma once

namespace kivo::world {

class SkeletalAnim;

// Is notified during a character's update. Scripts must not run there, so listeners only record what has happened.
class IAnimListener {
public:
    // The player has advanced by one frame. Its events are those of this frame.
    virtual void OnAnimStep(const SkeletalAnim &player) = 0;
    virtual void OnAnimSeqEnd() = 0;

protected:
    ~IAnimListener() = default;
};

} // namespace kivo::world
