#pragma once

#include "uikit/base/OwnerIndex.h"
#include "uikit/base/Ref.h"
#include "uikit/base/WalkList.h"

#include <functional>
#include <string>

namespace cocos2d {

class Node;

// The UI's time. A tick steps all actions, then the timers in the order in which they were set. Main thread only.
//
// A timer is known by its target and a key. It fires at most once a tick, with the seconds since it last did, and keeps
// its beat: what a late call overshoots counts towards the next. One that is set during a tick begins with the next.
class Scheduler : public Ref {
public:
    using Callback = std::function<void(float seconds)>;

    // Whose timer it is. That of a node waits while the node is not active, and goes with it; anybody else unschedules
    // their own.
    struct Target {
        Target(Node *owner) : address(owner), node(owner) {}
        Target(const void *owner) : address(owner) {}
        const void *address;
        Node *node = nullptr;
    };

    // Lives as long as the process.
    static Scheduler *getInstance();

    // What is negative or no number counts as 0. Does nothing when one of its own callbacks calls it.
    void update(float seconds);
    // The factor of all time: 0 stands still, 2 runs twice as fast.
    void setTimeScale(float timeScale) { _timeScale = timeScale; }
    float getTimeScale() const { return _timeScale; }

    // Both replace a timer of the same target and key. An interval of 0 is every tick.
    void schedule(Callback callback, Target target, float interval, const std::string &key);
    void scheduleOnce(Callback callback, Target target, float delay, const std::string &key);
    bool isScheduled(const std::string &key, Target target) const { return find(key, target); }
    void unschedule(const std::string &key, Target target);
    void unscheduleAllForTarget(Target target);
    void unscheduleAll();

private:
    struct Timer;

    Scheduler();
    ~Scheduler() override;

    void add(Callback callback, Target target, float interval, const std::string &key, bool once);
    Timer *find(const std::string &key, Target target) const;
    void remove(Timer *timer);
    void tick(Timer &timer, float seconds);

    float _timeScale = 1;
    bool _updating = false;
    uint64_t _tick = 0;
    WalkList<Timer> _timers;
    OwnerIndex<Timer> _byTarget;
};

} // namespace cocos2d
