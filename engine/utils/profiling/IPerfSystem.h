#pragma once

#include <cstdint>

namespace kivo::utils {

class IPerfTimer;

// The values of a timer or counter in one frame. Timers use `first` for the milliseconds, and `second` is 0.
struct PerfValue {
    double first = 0;
    double second = 0;
};

class IPerfCounter {
public:
    virtual ~IPerfCounter() = default;
    virtual const char *GetName() const = 0;
    virtual IPerfTimer *GetParent() const = 0;
    virtual PerfValue GetValue() const = 0;     // this frame, so far
    virtual PerfValue GetLastValue() const = 0; // the last frame
    virtual void Add(double first, double second) = 0;
};

class IPerfTimer {
public:
    virtual ~IPerfTimer() = default;
    virtual const char *GetName() const = 0;
    // Returns the timer that was running when this one was created.
    virtual IPerfTimer *GetParent() const = 0;
    virtual PerfValue GetValue() const = 0;
    virtual PerfValue GetLastValue() const = 0;
    virtual void Start() = 0;
    virtual void Stop() = 0;
};

// Receives the measurements of every frame. The functions are called in this order.
class IPerfListener {
public:
    virtual void OnBeginFrame(int frame, int openFrames) = 0;
    virtual void OnTimer(const IPerfTimer &timer) = 0;
    // OnNode and OnNodeEnd describe the tree of nested timers. The root has no timer. Times are in milliseconds and
    // include nested timers.
    virtual void OnNode(const IPerfTimer *timer, double time, double childTime) = 0;
    virtual void OnNodeEnd() = 0;
    virtual void OnTreeEnd() = 0;
    virtual void OnBeginCounters(int frame, int openFrames) = 0;
    virtual void OnCounter(const char *name, int first, int second) = 0;
    virtual void OnEnd() = 0;

protected:
    ~IPerfListener() = default;
};

// Measures how long the parts of each frame take, on the main thread only. Published as "IPerfSystem_1.0". Timers and
// counters exist until the process ends, so callers can look them up once and keep the pointer.
class IPerfSystem {
public:
    virtual void SetEnabled(bool enable) = 0;
    virtual bool IsEnabled() const = 0;
    // If the name does not exist, Get functions create it, and Find functions return null.
    virtual IPerfTimer *GetTimer(const char *name) = 0;
    virtual IPerfTimer *FindTimer(const char *name) = 0;
    virtual IPerfCounter *GetCounter(const char *name) = 0;
    virtual IPerfCounter *FindCounter(const char *name) = 0;

    virtual void BeginFrame() = 0;
    virtual void EndFrame() = 0;
    virtual void AfterFrame() = 0;
    virtual void AddListener(IPerfListener *listener) = 0;
    // Writes an event into the system-wide trace, for tools that record it.
    virtual void Mark(int kind, int subKind, const char16_t *text) = 0;
    virtual void SetMainThread(uint32_t id) = 0;

protected:
    ~IPerfSystem() = default;
};

// Runs a timer until the end of the scope. Does nothing if the timer is null.
class [[nodiscard]] ScopedPerfTimer {
public:
    explicit ScopedPerfTimer(IPerfTimer *timer) : timer_(timer) {
        if (timer_) timer_->Start();
    }
    ~ScopedPerfTimer() {
        if (timer_) timer_->Stop();
    }
    ScopedPerfTimer(const ScopedPerfTimer &) = delete;
    ScopedPerfTimer &operator=(const ScopedPerfTimer &) = delete;

private:
    IPerfTimer *timer_;
};

} // namespace kivo::utils
