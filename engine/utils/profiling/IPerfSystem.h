#pragma once

#include <cstdint>

namespace kivo::utils {

class IPerfTimer;

// The first and the second number of a frame: of a timer the milliseconds and 0.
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
    // The timer that ran when this one was first asked for.
    virtual IPerfTimer *GetParent() const = 0;
    virtual PerfValue GetValue() const = 0;
    virtual PerfValue GetLastValue() const = 0;
    virtual void Start() = 0;
    virtual void Stop() = 0;
};

// Hears of every frame in this order.
class IPerfListener {
public:
    virtual void OnBeginFrame(int frame, int openFrames) = 0;
    virtual void OnTimer(const IPerfTimer &timer) = 0;
    // The tree of the frame's nested timers, from a root that has none. Inclusive times in milliseconds.
    virtual void OnNode(const IPerfTimer *timer, double time, double childTime) = 0;
    virtual void OnNodeEnd() = 0;
    virtual void OnTreeEnd() = 0;
    virtual void OnBeginCounters(int frame, int openFrames) = 0;
    virtual void OnCounter(const char *name, int first, int second) = 0;
    virtual void OnEnd() = 0;

protected:
    ~IPerfListener() = default;
};

// Where each frame's time goes. Published as "IPerfSystem_1.0". Timers and counters live until the process ends, so
// that callers look them up once. Measures on the main thread only.
class IPerfSystem {
public:
    virtual void SetEnabled(bool enable) = 0;
    virtual bool IsEnabled() const = 0;
    // The Get... make what is missing, the Find... answer null.
    virtual IPerfTimer *GetTimer(const char *name) = 0;
    virtual IPerfTimer *FindTimer(const char *name) = 0;
    virtual IPerfCounter *GetCounter(const char *name) = 0;
    virtual IPerfCounter *FindCounter(const char *name) = 0;

    virtual void BeginFrame() = 0;
    virtual void EndFrame() = 0;
    virtual void AfterFrame() = 0;
    virtual void AddListener(IPerfListener *listener) = 0;
    // A step of the frame, for tools that record the system's events.
    virtual void Mark(int kind, int subKind, const char16_t *text) = 0;
    virtual void SetMainThread(uint32_t id) = 0;

protected:
    ~IPerfSystem() = default;
};

// Runs a timer for as long as it lives; null is nothing.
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
