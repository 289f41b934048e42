/*
 * Drives actions and timers from one scaled clock. Each timer is held in a list, which update()
 * walks, and in an index by owner address, which find() and removal by owner use; add() and
 * remove() keep the two in step. tick() decides whether a timer is due and calls it.
 */
#include "uikit/action/Scheduler.h"

#include "uikit/action/ActionManager.h"
#include "uikit/node/Node.h"

namespace cocos2d {

struct Scheduler::Timer : Ref, WalkListItem {
    Timer(Callback function, Target owner, const std::string &name)
        : callback(std::move(function)), target(owner), key(name) {}

    const Callback callback;
    const Target target;
    const std::string key;
    bool once = false;
    uint64_t setInTick = 0;
    double interval = 0;
    double towardsNext = 0; // seconds since the timer was last due
    double sinceLast = 0;   // seconds since the last call
};

Scheduler *Scheduler::getInstance() {
    static Scheduler *const scheduler = new Scheduler;
    return scheduler;
}

Scheduler::Scheduler() = default;
Scheduler::~Scheduler() = default;

void Scheduler::update(float seconds) {
    if (_updating) return;
    seconds *= _timeScale;
    // Checked after scaling, so that a negative or infinite time scale also yields 0.
    if (!(seconds > 0 && std::isfinite(seconds))) seconds = 0;
    _updating = true;
    // Raised before the actions run, so that timers set by their callbacks carry this tick's
    // number and are skipped until the next one.
    ++_tick;
    ActionManager::getInstance()->update(seconds);
    _timers.walk([&](Timer *timer) { tick(*timer, seconds); });
    _updating = false;
}

void Scheduler::tick(Timer &timer, float seconds) {
    if (timer.setInTick == _tick || (timer.target.node && !timer.target.node->isActive())) return;
    timer.sinceLast += seconds;
    timer.towardsNext += seconds;
    if (timer.towardsNext + kTimeSlack < timer.interval) return;
    // Keeps the part of the delay that goes beyond whole intervals. With an interval of 1 and 2.5
    // seconds gathered, 0.5 remains, so the next call is due in 0.5 seconds. The missed call is
    // not made up for, but the callback is told all the seconds in sinceLast.
    timer.towardsNext = timer.interval > 0 ? std::fmod(timer.towardsNext - timer.interval, timer.interval) : 0;
    // The callback may release the node, which has to last until the call returns.
    const RefPtr node(timer.target.node);
    if (timer.once) remove(&timer); // before the call, because the callback may set it again
    timer.callback(float(std::exchange(timer.sinceLast, 0)));
}

void Scheduler::schedule(Callback callback, Target target, float interval, const std::string &key) {
    add(std::move(callback), target, interval, key, false);
}

void Scheduler::scheduleOnce(Callback callback, Target target, float delay, const std::string &key) {
    add(std::move(callback), target, delay, key, true);
}

void Scheduler::add(Callback callback, Target target, float interval, const std::string &key, bool once) {
    if (!callback) return;
    const RefPtr replaced(find(key, target)); // released last, together with what its callback owns
    if (replaced) remove(replaced);
    const RefPtr timer = makeRef<Timer>(std::move(callback), target, key);
    timer->once = once;
    timer->setInTick = _tick;
    timer->interval = interval > 0 ? interval : 0;
    _timers.add(timer);
    _byTarget.add(target.address, timer);
    if (target.node) target.node->_hasHadTimers = true;
}

Scheduler::Timer *Scheduler::find(const std::string &key, Target target) const {
    for (Timer *timer : _byTarget.of(target.address))
        if (timer->key == key) return timer;
    return nullptr;
}

void Scheduler::remove(Timer *timer) {
    _byTarget.remove(timer->target.address, timer);
    _timers.remove(timer);
}

void Scheduler::unschedule(const std::string &key, Target target) {
    if (Timer *timer = find(key, target)) remove(timer);
}

void Scheduler::unscheduleAllForTarget(Target target) {
    // Each timer goes through remove(), so that it leaves the walked list as well as the index.
    _byTarget.drain(target.address, [this](Timer *timer) { remove(timer); });
}

void Scheduler::unscheduleAll() {
    _timers.walk([this](Timer *timer) { remove(timer); });
}

} // namespace cocos2d
