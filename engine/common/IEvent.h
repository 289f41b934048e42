#pragma once

#include <cstdint>

namespace kivo::common {

// Something that the game runs in a frame as soon as it is ready: a timer, a delayed call, or the end of a load. Create
// it with new and pass it to IGame::RegisterEvent. From then on, the game owns it. Main thread only.
class IEvent {
public:
    virtual const char *GetTypeName() const = 0;
    // Called once per frame. If it returns true, the event fires in this frame.
    virtual bool IsReady() = 0;
    virtual void Fire() = 0;
    // Whether the event is removed from the queue when it fires.
    virtual bool IsOnce() const = 0;
    virtual void Release() = 0;
    // Whether a script waits for the event. If so, its time counts as script time, and it may still exist when the game
    // ends.
    virtual bool IsScriptCall() const = 0;
    // Whether the event belongs to `object`.
    virtual bool Matches(const void *object) const = 0;
    // Whether the event calls `callable`.
    virtual bool Find(const void *callable) const = 0;
    virtual void Cancel() = 0;
    // Called when the event has been removed from the queue, because it fires for the last time or was cancelled.
    virtual void OnRemoved() = 0;
    virtual bool IsCancelled() const = 0;
    // 0 if the event is not in the queue.
    virtual void SetId(uint32_t id) = 0;
    virtual uint32_t GetId() const = 0;

protected:
    virtual ~IEvent() = default;
};

// Base class for most events. They fire once, do not belong to an object, and delete themselves.
class EventBase : public IEvent {
public:
    bool IsOnce() const override { return true; }
    void Release() override { delete this; }
    bool Matches(const void *) const override { return false; }
    void Cancel() override {
        cancelled_ = true;
        OnRemoved();
    }
    void OnRemoved() override {}
    bool IsCancelled() const override { return cancelled_; }
    void SetId(uint32_t id) override { id_ = id; }
    uint32_t GetId() const override { return id_; }

private:
    bool cancelled_ = false;
    uint32_t id_ = 0;
};

} // namespace kivo::common
