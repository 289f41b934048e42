/*
 * Builds actions out of other actions by passing progress down. A composite turns its own progress
 * into seconds, and those into the progress of each part, which advance() starts, updates and
 * stops. Whether a part has a target tells whether it is running, and the run counter tells
 * whether a callback has stopped or restarted the whole. RepeatForever has no end, so it is
 * stepped in seconds and handles its part itself.
 */
#include "uikit/action/Composites.h"

#include "uikit/base/Log.h"

#include <cmath>

namespace cocos2d {

namespace {

using Parts = CompositeAction::Parts;

template <class T, class... Arguments>
T *createOf(const Parts &parts, const Arguments &...arguments) {
    for (const Action *part : parts) {
        // The whole will be one level deeper than its deepest part, so a part of depth 999 is
        // accepted and one of depth 1000 is not.
        if (part && part->getDepth() < Action::kMaxDepth) continue;
        logWithLevel(kLogError, "cocos2d: an action cannot be made of one that is %s",
                     part ? "nested too deeply" : "null");
        return nullptr;
    }
    return makeAutoreleased<T>(arguments...);
}

double getTotalDuration(const Parts &parts) {
    double total = 0;
    for (const FiniteTimeAction *part : parts) total += part->getDuration();
    return total;
}

double getLongestDuration(const Parts &parts) {
    double longest = 0;
    for (const FiniteTimeAction *part : parts) longest = std::max(longest, part->getDuration());
    return longest;
}

// Progress of a part that starts `start` seconds into the whole. When the whole is at its end, so is the part, despite
// rounding errors.
double getPartProgress(const FiniteTimeAction &part, const FiniteTimeAction &whole, double progress, double start) {
    // For example, in a whole of 4 seconds at progress 0.5, a part of 3 seconds that starts at 1
    // gets (2 - 1) / 3, a third.
    return progress == 1 ? 1 : part.getProgressAt(progress * whole.getDuration() - start);
}

} // namespace

CompositeAction::CompositeAction(double seconds, const Parts &parts) : ActionInterval(seconds) {
    for (FiniteTimeAction *part : parts) {
        _parts.push_back(takeAsPart(part));
        _roundsPerStep = std::max(_roundsPerStep, getRoundsPerStep(*part));
    }
}

unsigned CompositeAction::getRoundsPerStep(const FiniteTimeAction &action) {
    const auto *composite = dynamic_cast<const CompositeAction *>(&action);
    return composite ? composite->_roundsPerStep : 1;
}

void CompositeAction::stop() {
    ActionInterval::stop();
    for (FiniteTimeAction *part : _parts)
        if (part->getTarget()) part->stop();
}

CompositeAction::Outcome CompositeAction::advance(FiniteTimeAction &part, double progress) {
    // The callback may restart this whole action, and then the part may already belong to the new
    // run. Stopping it here would break that run, so the counter is compared before anything else
    // is touched.
    const uint32_t run = getRun();
    if (!part.getTarget()) part.startWithTarget(getTarget());
    part.update(progress);
    if (run != getRun()) return Outcome::Interrupted;
    if (progress != 1) return Outcome::Running;
    part.stop();
    return Outcome::Ended;
}

// --- Sequence

Sequence *Sequence::create(const Parts &actions) { return createOf<Sequence>(actions, actions); }
Sequence::Sequence(const Parts &actions) : CompositeAction(getTotalDuration(actions), actions) {}

void Sequence::startWithTarget(Node *target) {
    CompositeAction::startWithTarget(target);
    _current = 0;
    _currentStart = 0;
}

// Each part that ends hands the rest of the tick to the next. With parts of 1 and 3 seconds, a
// first tick of 1.5 gives progress 0.375: the first part gets 1 and ends, the second starts and
// gets 0.5 / 3. After an interruption _current must not be advanced, because a restart has just
// set it to 0.
void Sequence::update(double progress) {
    for (; _current < _parts.size(); ++_current) {
        FiniteTimeAction &part = *_parts[_current];
        if (advance(part, getPartProgress(part, *this, progress, _currentStart)) != Outcome::Ended) return;
        _currentStart += part.getDuration();
    }
}

// --- Spawn

Spawn *Spawn::create(const Parts &actions) { return createOf<Spawn>(actions, actions); }
Spawn::Spawn(const Parts &actions) : CompositeAction(getLongestDuration(actions), actions) {}

void Spawn::startWithTarget(Node *target) {
    CompositeAction::startWithTarget(target);
    // All parts start here, so that in update() a missing target can only mean that a part has
    // ended. advance() would start such a part again.
    for (FiniteTimeAction *part : _parts) part->startWithTarget(target);
}

void Spawn::update(double progress) {
    for (FiniteTimeAction *part : _parts)
        if (part->getTarget() && advance(*part, getPartProgress(*part, *this, progress, 0)) == Outcome::Interrupted)
            return;
}

// --- Repeat

Repeat *Repeat::create(FiniteTimeAction *action, unsigned times) { return createOf<Repeat>({action}, action, times); }

// The base constructor has set _roundsPerStep to that of the inner action. If that is 1000, this
// action may run 100 rounds per step, and with 500 times the product is 100,000. The product never
// exceeds the limit, so the division gives at least 1 at every level of nesting.
Repeat::Repeat(FiniteTimeAction *action, unsigned times)
    : CompositeAction(action->getDuration() * times, {action}), _times(times),
      _ownRoundsPerStep(kMaxRoundsPerStep / _roundsPerStep) {
    _roundsPerStep *= std::clamp(times, 1u, _ownRoundsPerStep);
}

void Repeat::startWithTarget(Node *target) {
    CompositeAction::startWithTarget(target);
    _round = 0;
}

void Repeat::update(double progress) {
    FiniteTimeAction &inner = *_parts[0];
    const double due = progress * _times;
    // Skips rounds that are too many for one step. With a limit of 100,000 and 1,000,000 rounds
    // due at once, it jumps from 0 to 900,000 and runs the rest. It never moves backwards, because
    // it applies only if more than the limit is due.
    if (due > double(_round) + _ownRoundsPerStep) _round = unsigned(due) - _ownRoundsPerStep;
    for (; _round < _times; ++_round)
        if (advance(inner, getPartProgress(inner, *this, progress, _round * inner.getDuration())) != Outcome::Ended)
            return;
}

// --- RepeatForever

RepeatForever *RepeatForever::create(FiniteTimeAction *action) { return createOf<RepeatForever>({action}, action); }

// At least two, because one round may end and the next begin in the same tick.
RepeatForever::RepeatForever(FiniteTimeAction *action)
    : _inner(takeAsPart(action)),
      _ownRoundsPerStep(
          std::clamp(Repeat::kMaxRoundsPerStep / CompositeAction::getRoundsPerStep(*action), 2u, kMaxRoundsPerStep)) {}

void RepeatForever::startWithTarget(Node *target) {
    Action::startWithTarget(target);
    _elapsed = 0;
    _inner->startWithTarget(target);
}

void RepeatForever::stop() {
    Action::stop();
    _inner->stop();
}

void RepeatForever::step(float seconds) {
    const uint32_t run = getRun();
    _elapsed += seconds;
    for (unsigned round = 0; round < _ownRoundsPerStep; ++round) {
        const double progress = _inner->getProgressAt(_elapsed);
        _inner->update(progress);
        // After an interruption, the inner action and _elapsed belong to the new run or are
        // stopped, so they must be left alone.
        if (run != getRun() || progress != 1) return;
        _inner->stop();
        _inner->startWithTarget(getTarget());
        _elapsed -= _inner->getDuration();
        if (_inner->getDuration() <= kTimeSlack) break;
    }
    // Reached when the round limit is used up or the inner action takes no time. Without this, the
    // backlog would carry over to later ticks.
    _elapsed = 0;
}

// --- Easing

void EaseRateAction::startWithTarget(Node *target) {
    CompositeAction::startWithTarget(target);
    // Started at once, because update() takes a part without a target as ended.
    _parts[0]->startWithTarget(target);
}

// With a steep curve, ease() may round to 1 before the time is up. The part must still end only once.
void EaseRateAction::update(double progress) {
    if (_parts[0]->getTarget()) advance(*_parts[0], progress == 1 ? 1 : ease(progress));
}

EaseIn *EaseIn::create(FiniteTimeAction *action, float rate) { return createOf<EaseIn>({action}, action, rate); }
EaseOut *EaseOut::create(FiniteTimeAction *action, float rate) { return createOf<EaseOut>({action}, action, rate); }
EaseInOut *EaseInOut::create(FiniteTimeAction *action, float rate) {
    return createOf<EaseInOut>({action}, action, rate);
}

// With a rate of 2, progress 0.25 becomes 0.0625 here, 0.5 in EaseOut and 0.125 in EaseInOut.
double EaseIn::ease(double progress) const { return std::pow(progress, _rate); }
double EaseOut::ease(double progress) const { return std::pow(progress, 1.0 / _rate); }
double EaseInOut::ease(double progress) const {
    return progress < 0.5 ? std::pow(2 * progress, _rate) / 2 : 1 - std::pow(2 - 2 * progress, _rate) / 2;
}

} // namespace cocos2d
