#pragma once

#include "uikit/action/Action.h"
#include "uikit/loader/TimelineTracks.h"

#include <memory>

namespace cocostudio::timeline {

// Plays a layout's timeline. The action runs on the layout's root and never ends by itself. It does not change the
// nodes until it is told to go to a frame, which may happen before it runs.
//
// When it starts, it finds the nodes of its tracks by name. If several have the same name, it takes the one that is
// closest to the root. It holds references to the nodes until it is stopped.
class ActionTimeline : public cocos2d::Action {
public:
    static constexpr double kFramesPerSecond = 60;

    explicit ActionTimeline(std::shared_ptr<const cocos2d::TimelineTracks> tracks);
    ~ActionTimeline() override;

    // Both show the frame immediately. Frames are clamped to the duration, and the last frame is never before the
    // first. A loop shows the first frame in place of the last.
    void gotoFrameAndPlay(int firstFrame, int lastFrame, bool loop);
    void gotoFrameAndPause(int frame);

    int getCurrentFrame() const { return int(_play.frame); }
    int getDuration() const { return _tracks->duration; }
    bool isPlaying() const { return _play.isPlaying; }

    void startWithTarget(cocos2d::Node *target) override;
    void stop() override;
    void step(float seconds) override;

private:
    // The state that a clone copies.
    struct Play {
        double frame = 0;
        int first = 0, last = 0;
        bool loops = false;
        bool isPlaying = false;
        bool hasBegun = false;
    };
    struct Binding {
        const cocos2d::TimelineTracks::Track *track;
        cocos2d::RefPtr<cocos2d::Node> node; // null for the target, because an action must not hold a reference to it
    };

    Action *createCloneInstance() const override;
    void apply();

    const std::shared_ptr<const cocos2d::TimelineTracks> _tracks;
    Play _play;
    std::vector<Binding> _bindings;
};

} // namespace cocostudio::timeline
