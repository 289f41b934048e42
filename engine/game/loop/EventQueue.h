#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

namespace kivo::common {
class IEvent;
}

namespace kivo::game {

// The events that wait for their frame, by id. An event is released once: after it fired for the last time, or when
// it is removed. One that is removed by its own Fire is released when that returns. Main thread only.
class EventQueue {
public:
    using IEvent = common::IEvent;

    explicit EventQueue(uint32_t lastId = 0) : lastId_(lastId) {}

    // The event's new id; 0 when it is queued already. Ids count up; 0 and 0xFFFFFFFF are never given.
    uint32_t Register(IEvent *event);
    // Null when no event with that id waits.
    IEvent *Get(uint32_t id) const;
    void Remove(IEvent *event);
    void Remove(uint32_t id);
    // Those that wait now: their ends may run scripts, which register others.
    void RemoveAll();

    // Fires what is ready, in the order of the ids. What is registered meanwhile waits for the next call.
    void Process();

    // The first, by id, that `test` wants; an event that is about to fire for the last time still counts.
    template <class Test>
    IEvent *FindIf(Test test) const {
        for (const auto &[id, event] : waiting_)
            if (test(event)) return event;
        for (IEvent *event : finished_)
            if (test(event)) return event;
        return nullptr;
    }

    // Ends all events and names those that nobody removed.
    void Shutdown();

private:
    void Fire(IEvent *event);
    uint32_t NextId();
    void ReleaseFinished();

    std::map<uint32_t, IEvent *> waiting_;
    std::deque<IEvent *> ready_;     // to fire in this frame; each also stands in one of the other two
    std::vector<IEvent *> finished_; // to release after this frame
    IEvent *firing_ = nullptr;
    bool firingRemoved_ = false;
    uint32_t lastId_;
};

} // namespace kivo::game
