#include "uikit/sprite/Animation.h"

#include "uikit/base/Log.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d {

Animation *Animation::createWithSpriteFrames(const std::vector<SpriteFrame *> &frames, float delayPerUnit) {
    if (!std::ranges::count(frames, nullptr)) return makeAutoreleased<Animation>(frames, delayPerUnit);
    logWithLevel(kLogError, "cocos2d: an animation cannot have a frame that is null");
    return nullptr;
}

void Animate::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _shown = SIZE_MAX;
}

void Animate::update(double progress) {
    const auto &frames = _animation->getFrames();
    if (frames.empty()) return;
    const double arrived = getDuration() > 0 ? progress + kTimeSlack / getDuration() : 1;
    const size_t index = std::min(size_t(std::min(arrived, 1.0) * double(frames.size())), frames.size() - 1);
    if (std::exchange(_shown, index) == index) return;
    if (auto *sprite = dynamic_cast<Sprite *>(getTarget())) sprite->setSpriteFrame(frames[index]);
}

} // namespace cocos2d
