#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/base/WalkList.h"

namespace cocos2d {

class Node;

// Frames whose lengths add up to a time in decimals may miss it in floats: what is short by less than this has arrived.
inline constexpr double kTimeSlack = 1e-5; // seconds

// Something that happens to a node over time. It runs on one node, or as a part of one other action, at a time: whoever
// is given an action that is in use takes a clone. Main thread only.
class Action : public Ref, public WalkListItem {
public:
    static constexpr int INVALID_TAG = -1;
    // Of actions within each other, the outermost counted: each calls its parts.
    static constexpr int kMaxDepth = 1000;

    // Autoreleased, with the same tag, and not started.
    Action *clone() const;

    // Null while it does not run.
    Node *getTarget() const { return _target; }
    // It has come to its end since it was last started.
    bool isDone() const { return _done; }
    int getDepth() const { return _depth; }
    void setTag(int tag) { _tag = tag; }
    int getTag() const { return _tag; }

    // For the manager, and for actions that are made of others. Overriders call their base.
    virtual void startWithTarget(Node *target);
    virtual void stop();
    // So many seconds have passed. Hot.
    virtual void step(float seconds) = 0;

protected:
    virtual Action *createCloneInstance() const = 0;

    // The action itself, or a clone when it is in use; from now on it is.
    template <class T>
    RefPtr<T> takeAsPart(T *action) {
        Action *part = action->isInUse() ? action->clone() : action;
        part->_isPart = true;
        _depth = std::max(_depth, uint16_t(part->_depth + 1));
        return static_cast<T *>(part);
    }
    // Changes with every start and stop. A callback may do either: whoever called out compares before going on.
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

// An action with an end. It is told how far it is, so that others can stretch, bend and chain it.
class FiniteTimeAction : public Action {
public:
    double getDuration() const { return _duration; }

    void startWithTarget(Node *target) override;
    void step(float seconds) override;
    // From 0 to 1, never backwards; exactly 1 the last time. Hot.
    virtual void update(double progress) = 0;

    // How far it is after so many seconds.
    double getProgressAt(double seconds) const {
        return seconds + kTimeSlack >= _duration ? 1 : seconds > 0 ? seconds / _duration : 0;
    }

protected:
    // What is negative or no number counts as 0.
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

// An action that takes none.
class ActionInstant : public FiniteTimeAction {
protected:
    ActionInstant() : FiniteTimeAction(0) {}
};

} // namespace cocos2d
