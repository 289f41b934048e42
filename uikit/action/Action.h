#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/base/WalkList.h"

namespace cocos2d {

class Node;

// Tolerance for rounding errors: the lengths of frames may add up to slightly less than a duration.
inline constexpr double kTimeSlack = 1e-5; // seconds

// Something that happens to a node over time. An action can run on one node, or as a part of one other action, at a
// time. If it is already in use, a clone is used instead. Main thread only.
class Action : public Ref, public WalkListItem {
public:
    static constexpr int INVALID_TAG = -1;
    // Maximum nesting of actions, including the outermost. Limited, because each action calls its parts.
    static constexpr int kMaxDepth = 1000;

    // Returns an autoreleased action with the same tag that has not been started.
    Action *clone() const;

    // Null while the action is not running.
    Node *getTarget() const { return _target; }
    // True if the action has reached its end since it was last started.
    bool isDone() const { return _done; }
    int getDepth() const { return _depth; }
    void setTag(int tag) { _tag = tag; }
    int getTag() const { return _tag; }

    // For ActionManager and composite actions. Overrides must call the base class.
    virtual void startWithTarget(Node *target);
    virtual void stop();
    // Advances the action. Hot path.
    virtual void step(float seconds) = 0;

protected:
    virtual Action *createCloneInstance() const = 0;

    // Marks the action as a part of this one and returns it, or a clone if it is already in use.
    template <class T>
    RefPtr<T> takeAsPart(T *action) {
        Action *part = action->isInUse() ? action->clone() : action;
        part->_isPart = true;
        _depth = std::max(_depth, uint16_t(part->_depth + 1));
        return static_cast<T *>(part);
    }
    // Changes with every start and stop. Callbacks may do either, so after calling one, compare with the value from
    // before.
    uint32_t getRun() const { return _run; }

    bool _done = false;

private:
    friend class ActionManager;

    bool isInUse() const { return _isPart || _target; }

    bool _isPart = false;
    uint16_t _depth = 1;
    Node *_target = nullptr;
    uint32_t _run = 0;
    int _tag = INVALID_TAG;
};

// An action with an end. It is controlled by its progress, so that other actions can stretch, ease and chain it.
class FiniteTimeAction : public Action {
public:
    double getDuration() const { return _duration; }

    void startWithTarget(Node *target) override;
    void step(float seconds) override;
    // `progress` goes from 0 to 1 and never decreases. In the last call, it is exactly 1. Hot path.
    virtual void update(double progress) = 0;

    // Progress after `seconds`, from 0 to 1.
    double getProgressAt(double seconds) const {
        return seconds + kTimeSlack >= _duration ? 1 : seconds > 0 ? seconds / _duration : 0;
    }

protected:
    // Negative values and NaN count as 0.
    explicit FiniteTimeAction(double seconds);

private:
    const double _duration;
    double _elapsed = 0;
};

// An action that takes time.
class ActionInterval : public FiniteTimeAction {
protected:
    using FiniteTimeAction::FiniteTimeAction;
};

// An action that takes no time.
class ActionInstant : public FiniteTimeAction {
protected:
    ActionInstant() : FiniteTimeAction(0) {}
};

} // namespace cocos2d
