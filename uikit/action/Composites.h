#pragma once

#include "uikit/action/Action.h"

#include <vector>

// Actions that contain other actions. If a part ends within a tick, the next part gets the rest of the time. create()
// logs an error and returns null if a part is null or has the maximum nesting already.

namespace cocos2d {

// Stopping a composite action also stops its parts.
class CompositeAction : public ActionInterval {
public:
    using Parts = std::vector<FiniteTimeAction *>;

    void stop() override;

    // Maximum number of times that one tick can run an innermost part of the action. 1 if nothing in it repeats.
    static unsigned getRoundsPerStep(const FiniteTimeAction &action);

protected:
    CompositeAction(double seconds, const Parts &parts);

    // Result of updating a part.
    enum class Outcome { Running, Ended, Interrupted /* a callback has stopped or restarted this whole action */ };
    // Updates the part. Starts it first if necessary, and stops it at its end.
    Outcome advance(FiniteTimeAction &part, double progress);
    // For clones, which clone the parts themselves.
    Parts getParts() const { return {_parts.begin(), _parts.end()}; }

    std::vector<RefPtr<FiniteTimeAction>> _parts;
    unsigned _roundsPerStep = 1;
};

// Runs its parts one after the other.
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

// Runs all parts at the same time, and ends with the longest.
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
    // If one tick covers more rounds than this, only the last ones are run. The rounds of nested repeats count, too.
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

// Repeats an action without end. An action that takes no time runs once per tick.
class RepeatForever : public Action {
public:
    // Maximum number of rounds per tick. The limit is lower if nested repeats would exceed their own. The time for
    // further rounds is dropped.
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
    double _elapsed = 0; // seconds since this round began
};

// Base class of easing actions, which bend the time of another action by a power. Rates that are not above 0 count as
// 1.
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

// Starts slowly: progress to the power of the rate.
class EaseIn : public EaseRateAction {
public:
    static EaseIn *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

// Starts fast: progress to the power of 1 / rate.
class EaseOut : public EaseRateAction {
public:
    static EaseOut *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

// EaseIn in the first half, and its mirror image in the second.
class EaseInOut : public EaseRateAction {
public:
    static EaseInOut *create(FiniteTimeAction *action, float rate);
    using EaseRateAction::EaseRateAction;

private:
    Action *createCloneInstance() const override { return create(_parts[0], _rate); }
    double ease(double progress) const override;
};

} // namespace cocos2d
