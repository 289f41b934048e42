#include "uikit/action/Tweens.h"

#include "uikit/node/Node.h"

namespace cocos2d {

namespace {

template <class T>
T mix(const T &from, const T &to, double progress) {
    return progress == 1 ? to : from + (to - from) * float(progress);
}

uint8_t mixBytes(uint8_t from, uint8_t to, double progress) { return roundToByte(from + (to - from) * progress); }

} // namespace

void MoveBy::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _previous = _from = target->getPosition();
    _to = _from + _value;
}

void MoveBy::update(double progress) {
    const Vec2 byOthers = getTarget()->getPosition() - _previous;
    _from += byOthers;
    _to += byOthers;
    _previous = mix(_from, _to, progress);
    getTarget()->setPosition(_previous);
}

void MoveTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = target->getPosition();
}

void MoveTo::update(double progress) { getTarget()->setPosition(mix(_from, _to, progress)); }

void ScaleTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = {target->getScaleX(), target->getScaleY()};
    _to = _value;
}

void ScaleTo::update(double progress) {
    const Vec2 scale = mix(_from, _to, progress);
    getTarget()->setScale(scale.x, scale.y);
}

void ScaleBy::startWithTarget(Node *target) {
    ScaleTo::startWithTarget(target);
    _to = {_from.x * _value.x, _from.y * _value.y};
}

void RotateBy::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = target->getRotation();
}

void RotateBy::update(double progress) { getTarget()->setRotation(mix(_from, _from + _degrees, progress)); }

void RotateTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = float(target->getRotation());
    _turn = std::remainder(_to - _from, 360.f);
}

void RotateTo::update(double progress) {
    getTarget()->setRotation(progress == 1 ? _to : _from + _turn * float(progress));
}

void FadeTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = target->getOpacity();
}

void FadeTo::update(double progress) { getTarget()->setOpacity(mixBytes(_from, _to, progress)); }

void TintTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    _from = target->getColor();
}

void TintTo::update(double progress) {
    getTarget()->setColor(
        {mixBytes(_from.r, _to.r, progress), mixBytes(_from.g, _to.g, progress), mixBytes(_from.b, _to.b, progress)});
}

} // namespace cocos2d
