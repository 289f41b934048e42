#pragma once

#include "uikit/action/Action.h"

#include <vector>

// Actions that are made of others. Time that one part leaves over goes to the next. `create` answers null, with a line
// in the log, when a part is null or nested as deeply as an action may be.

namespace cocos2d {

// Its parts are stopped with it.
class CompositeAction : public ActionInterval {
public:
    using Parts = std::vector<FiniteTimeAction *>;

    void stop() override;

    // The most rounds that one tick can run of an innermost part of the action; 1 when nothing in it repeats.
    static unsigned getRoundsPerStep(const FiniteTimeAction &action);

protected:
    CompositeAction(double seconds, const Parts &parts);

    // What became of a part when it was told the time.
    enum class Outcome { Running, Ended, Interrupted /* a callback has stopped or restarted this whole action */ };
    // Starts the part when it has not begun, and stops it at its end.
    Outcome advance(FiniteTimeAction &part, double progress);
    // For a clone, which takes clones of them.
    Parts getParts() const { return {_parts.begin(), _parts.end()}; }

    std::vector<RefPtr<FiniteTimeAction>> _parts;
    unsigned _roundsPerStep = 1;
};

// One after the other.
class Sequence : public CompositeAction {
public:
    static Sequence *create(const Parts &actions);
    explicit Sequence(const Parts &actions);

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return create(getParts()); }

    size_t _current = 0;
    double _currentStart = 0; // seconds
};

// All at once, for as long as the longest takes.
class Spawn : public CompositeAction {
public:
    static Spawn *create(const Parts &actions);
    explicit Spawn(const Parts &actions);

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return create(getParts()); }
};

class Repeat : public CompositeAction {
public:
    // Of more rounds than this that fall into one tick, only the last ones happen. The rounds of repeats
    // within it count too.
    static constexpr unsigned kMaxRoundsPerStep = 100'000;

    static Repeat *create(FiniteTimeAction *action, unsigned times);
    Repeat(FiniteTimeAction *action, unsigned times);

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _times); }

    const unsigned _times;
    const unsigned _ownRoundsPerStep;
    unsigned _round = 0;
};

// An action that takes no time happens once a tick.
class RepeatForever : public Action {
public:
    // A tick has no more rounds than this, however short they are, and fewer when the repeats within it would
    // exceed their own limit; the time for more is dropped.
    static constexpr unsigned kMaxRoundsPerStep = 1000;

    static RepeatForever *create(FiniteTimeAction *action);
    explicit RepeatForever(FiniteTimeAction *action);

    void startWithTarget(Node *target) override;
    void stop() override;
    void step(float seconds) override;

private:
    Action *createCloneInstance() const override { return create(_inner); }

    const RefPtr<FiniteTimeAction> _inner;
    const unsigned _ownRoundsPerStep;
    double _elapsed = 0; // in this round
};

// Bends the time of another action by a power. A rate that is not above 0 counts as 1.
class EaseRateAction : public CompositeAction {
public:
    EaseRateAction(FiniteTimeAction *action, float rate)
        : CompositeAction(action->getDuration(), {action}), _rate(rate > 0 ? rate : 1) {}

    float getRate() const { return _rate; }
    void startWithTarget(Node *target) final;
    void update(double progress) final;

protected:
    virtual double ease(double progress) const = 0;

    const float _rate;
};

// Slow at first: t to the power of the rate.
class EaseIn : public EaseRateAction {
public:
    static EaseIn *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

// Fast at first: t to the power of one over the rate.
class EaseOut : public EaseRateAction {
public:
    static EaseOut *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

// EaseIn up to the middle, and its mirror image from there.
class EaseInOut : public EaseRateAction {
public:
    static EaseInOut *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

} // namespace cocos2d
