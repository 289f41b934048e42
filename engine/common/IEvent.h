#pragma once

#include <cstdint>

namespace kivo::common {

// Something that the game runs inside a frame once it is ready: a timer, a delayed call, the end of a load.
// Made with new, handed to IGame::RegisterEvent and from then on released by the game. Main thread only.
class IEvent {
public:
    virtual const char *GetTypeName() const = 0;
    // Asked once a frame; true fires the event in this frame.
    virtual bool IsReady() = 0;
    virtual void Fire() = 0;
    // True: the event leaves the queue when it fires.
    virtual bool IsOnce() const = 0;
    virtual void Release() = 0;
    // True: a script waits for it. Its time counts as script time, and it may still be there when the game ends.
    virtual bool IsScriptCall() const = 0;
    // Whether the event belongs to this object.
    virtual bool Matches(const void *object) const = 0;
    // Whether the event calls this callable.
    virtual bool Find(const void *callable) const = 0;
    virtual void Cancel() = 0;
    // The event has left the queue, because it fires for the last time or was cancelled.
    virtual void OnRemoved() = 0;
    virtual bool IsCancelled() const = 0;
    // 0 while the event is not queued.
    virtual void SetId(uint32_t id) = 0;
    virtual uint32_t GetId() const = 0;

protected:
    virtual ~IEvent() = default;
};

// What nearly every event shares: it fires once, belongs to nobody and deletes itself.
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
