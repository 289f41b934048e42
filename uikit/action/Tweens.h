#pragma once

#include "uikit/action/Action.h"
#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"

// Actions that change one property linearly, from the value that it has at the start. They end exactly at the target
// value.

namespace cocos2d {

// Several of these actions can move one node at once: the moves add up. Other changes of the position are kept, too.
class MoveBy : public ActionInterval {
public:
    static MoveBy *create(float seconds, const Vec2 &delta) { return makeAutoreleased<MoveBy>(seconds, delta); }
    MoveBy(double seconds, const Vec2 &delta) : ActionInterval(seconds), _value(delta) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<MoveBy>(getDuration(), _value); }

    const Vec2 _value;
    Vec2 _from;
    Vec2 _to;
    Vec2 _previous; // where the last update left the node
};

// Ends at `position`, even if something else moves the node.
class MoveTo : public ActionInterval {
public:
    static MoveTo *create(float seconds, const Vec2 &position) { return makeAutoreleased<MoveTo>(seconds, position); }
    MoveTo(double seconds, const Vec2 &position) : ActionInterval(seconds), _to(position) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<MoveTo>(getDuration(), _to); }

    const Vec2 _to;
    Vec2 _from;
};

class ScaleTo : public ActionInterval {
public:
    static ScaleTo *create(float seconds, float scale) { return create(seconds, scale, scale); }
    static ScaleTo *create(float seconds, float x, float y) { return makeAutoreleased<ScaleTo>(seconds, Vec2{x, y}); }
    ScaleTo(double seconds, const Vec2 &scale) : ActionInterval(seconds), _value(scale) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

protected:
    Action *createCloneInstance() const override { return makeAutoreleased<ScaleTo>(getDuration(), _value); }

    const Vec2 _value;
    Vec2 _from;
    Vec2 _to;
};

// Multiplies the current scale by a factor.
class ScaleBy : public ScaleTo {
public:
    static ScaleBy *create(float seconds, float factor) { return create(seconds, factor, factor); }
    static ScaleBy *create(float seconds, float x, float y) { return makeAutoreleased<ScaleBy>(seconds, Vec2{x, y}); }
    using ScaleTo::ScaleTo;

    void startWithTarget(Node *target) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<ScaleBy>(getDuration(), _value); }
};

class RotateBy : public ActionInterval {
public:
    static RotateBy *create(float seconds, float degrees) { return makeAutoreleased<RotateBy>(seconds, degrees); }
    RotateBy(double seconds, float degrees) : ActionInterval(seconds), _degrees(degrees) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<RotateBy>(getDuration(), _degrees); }

    const float _degrees;
    double _from = 0;
};

// Rotates in the shorter direction.
class RotateTo : public ActionInterval {
public:
    static RotateTo *create(float seconds, float degrees) { return makeAutoreleased<RotateTo>(seconds, degrees); }
    RotateTo(double seconds, float degrees) : ActionInterval(seconds), _to(degrees) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<RotateTo>(getDuration(), _to); }

    const float _to;
    float _from = 0;
    float _turn = 0;
};

class FadeTo : public ActionInterval {
public:
    static FadeTo *create(float seconds, uint8_t opacity) { return makeAutoreleased<FadeTo>(seconds, opacity); }
    FadeTo(double seconds, uint8_t opacity) : ActionInterval(seconds), _to(opacity) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<FadeTo>(getDuration(), _to); }

    const uint8_t _to;
    uint8_t _from = 0;
};

class FadeIn : public FadeTo {
public:
    static FadeIn *create(float seconds) { return makeAutoreleased<FadeIn>(seconds); }
    explicit FadeIn(double seconds) : FadeTo(seconds, 255) {}

private:
    Action *createCloneInstance() const override { return makeAutoreleased<FadeIn>(getDuration()); }
};

class FadeOut : public FadeTo {
public:
    static FadeOut *create(float seconds) { return makeAutoreleased<FadeOut>(seconds); }
    explicit FadeOut(double seconds) : FadeTo(seconds, 0) {}

private:
    Action *createCloneInstance() const override { return makeAutoreleased<FadeOut>(getDuration()); }
};

class TintTo : public ActionInterval {
public:
    static TintTo *create(float seconds, const Color3B &color) { return makeAutoreleased<TintTo>(seconds, color); }
    static TintTo *create(float seconds, uint8_t r, uint8_t g, uint8_t b) { return create(seconds, Color3B{r, g, b}); }
    TintTo(double seconds, const Color3B &color) : ActionInterval(seconds), _to(color) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<TintTo>(getDuration(), _to); }

    const Color3B _to;
    Color3B _from;
};

class DelayTime : public ActionInterval {
public:
    static DelayTime *create(float seconds) { return makeAutoreleased<DelayTime>(seconds); }
    explicit DelayTime(double seconds) : ActionInterval(seconds) {}

    void update(double) override {}

private:
    Action *createCloneInstance() const override { return makeAutoreleased<DelayTime>(getDuration()); }
};

} // namespace cocos2d
