#pragma once

#include "uikit/base/OwnerIndex.h"
#include "uikit/base/Ref.h"
#include "uikit/base/WalkList.h"

#include <functional>
#include <string>

namespace cocos2d {

class Node;

// Runs all actions and timers of the UI. A tick first updates the actions, then the timers in the order in which they
// were set. Main thread only.
//
// A timer is identified by its target and key. It fires at most once per tick, and its callback gets the seconds since
// the last call. The timer keeps its rhythm: if a call is late, the next one comes sooner. Timers that are set during a
// tick start with the next one.
class Scheduler : public Ref {
public:
    using Callback = std::function<void(float seconds)>;

    // The owner of a timer. The timers of a node pause while the node is not active, and are removed when it is
    // destroyed. Other owners must unschedule theirs.
    struct Target {
        Target(Node *owner) : address(owner), node(owner) {}
        Target(const void *owner) : address(owner) {}
        const void *address;
        Node *node = nullptr;
    };

    // Lives as long as the process.
    static Scheduler *getInstance();

    // Negative values and NaN count as 0. Does nothing if one of its own callbacks calls it.
    void update(float seconds);
    // Factor for all times: 0 stops them, 2 doubles the speed.
    void setTimeScale(float timeScale) { _timeScale = timeScale; }
    float getTimeScale() const { return _timeScale; }

    // Both replace a timer with the same target and key. An interval of 0 means every tick.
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
