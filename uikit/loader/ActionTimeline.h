#pragma once

#include "uikit/action/Action.h"
#include "uikit/loader/TimelineTracks.h"

#include <memory>

namespace cocostudio::timeline {

// Plays a layout's timeline. It is run on the layout's root and never ends by itself; it leaves the nodes alone until
// it is told to go to a frame, which may be before it is run.
//
// When it is started it finds the nodes of its tracks by name: the root, or the one that is least deep below it. It
// holds them until it is stopped.
class ActionTimeline : public cocos2d::Action {
public:
    static constexpr double kFramesPerSecond = 60;

    explicit ActionTimeline(std::shared_ptr<const cocos2d::TimelineTracks> tracks);
    ~ActionTimeline() override;

    // Both show the frame at once. Frames are held within the duration, and the last is not before the first. A loop
    // shows the first in place of the last.
    void gotoFrameAndPlay(int firstFrame, int lastFrame, bool loop);
    void gotoFrameAndPause(int frame);

    int getCurrentFrame() const { return int(_play.frame); }
    int getDuration() const { return _tracks->duration; }
    bool isPlaying() const { return _play.isPlaying; }

    void startWithTarget(cocos2d::Node *target) override;
    void stop() override;
    void step(float seconds) override;

private:
    // What a clone takes over.
    struct Play {
        double frame = 0;
        int first = 0, last = 0;
        bool loops = false;
        bool isPlaying = false;
        bool hasBegun = false;
    };
    struct Binding {
        const cocos2d::TimelineTracks::Track *track;
        cocos2d::RefPtr<cocos2d::Node> node; // null: the target, which its action must not hold
    };

    Action *createCloneInstance() const override;
    void apply();

    const std::shared_ptr<const cocos2d::TimelineTracks> _tracks;
    Play _play;
    std::vector<Binding> _bindings;
};

} // namespace cocostudio::timeline
