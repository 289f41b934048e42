#pragma once

#include "uikit/action/Action.h"
#include "uikit/sprite/SpriteFrame.h"

namespace cocos2d {

// Sprite frames that are shown one after the other, each for the same time.
class Animation : public Ref {
public:
    // Logs an error and returns null if a frame is null.
    static Animation *createWithSpriteFrames(const std::vector<SpriteFrame *> &frames, float delayPerUnit = 0);
    Animation(const std::vector<SpriteFrame *> &frames, float delayPerUnit)
        : _frames(frames.begin(), frames.end()), _delayPerUnit(delayPerUnit) {}

    const std::vector<RefPtr<SpriteFrame>> &getFrames() const { return _frames; }
    float getDelayPerUnit() const { return _delayPerUnit; } // seconds per frame
    float getDuration() const { return _delayPerUnit * float(_frames.size()); }

private:
    const std::vector<RefPtr<SpriteFrame>> _frames;
    const float _delayPerUnit;
};

// Plays an animation on a sprite, which keeps the last frame. Any other node is not changed.
class Animate : public ActionInterval {
public:
    // Null without an animation.
    static Animate *create(Animation *animation) { return animation ? makeAutoreleased<Animate>(*animation) : nullptr; }
    explicit Animate(Animation &animation) : ActionInterval(animation.getDuration()), _animation(&animation) {}

    Animation *getAnimation() const { return _animation; }
    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return create(_animation); }

    const RefPtr<Animation> _animation;
    size_t _shown = SIZE_MAX;
};

} // namespace cocos2d
