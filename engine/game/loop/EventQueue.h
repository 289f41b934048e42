#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

namespace kivo::common {
class IEvent;
}

namespace kivo::game {

// Events that wait to fire, by id. Each is released once: after it has fired for the last time, or when it is removed.
// An event that is removed by its own Fire() is released when that returns. Main thread only.
class EventQueue {
public:
    using IEvent = common::IEvent;

    explicit EventQueue(uint32_t lastId = 0) : lastId_(lastId) {}

    // Returns the event's new id, or 0 if it is already in the queue. Ids count up; 0 and 0xFFFFFFFF are never used.
    uint32_t Register(IEvent *event);
    // Returns null if no event with this id is waiting.
    IEvent *Get(uint32_t id) const;
    void Remove(IEvent *event);
    void Remove(uint32_t id);
    // Removes the events that are waiting now. This may run scripts, and the events that these register stay.
    void RemoveAll();

    // Fires all events that are ready, in the order of their ids. Events that are registered meanwhile wait for the
    // next call.
    void Process();

    // Returns the first event, by id, for which `test` is true. Also finds events that are about to fire for the last
    // time.
    template <class Test>
    IEvent *FindIf(Test test) const {
        for (const auto &[id, event] : waiting_)
            if (test(event)) return event;
        for (IEvent *event : finished_)
            if (test(event)) return event;
        return nullptr;
    }

    // Releases all events, and logs those that should have been removed before.
    void Shutdown();

private:
    void Fire(IEvent *event);
    uint32_t NextId();
    void ReleaseFinished();

    std::map<uint32_t, IEvent *> waiting_;
    std::deque<IEvent *> ready_;     // to fire in this frame; each is also in one of the other two
    std::vector<IEvent *> finished_; // to release after this frame
    IEvent *firing_ = nullptr;
    bool firingRemoved_ = false;
    uint32_t lastId_;
};

} // namespace kivo::game
