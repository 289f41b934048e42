#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

namespace kivo::utils {

class IPerfListener;
class PerfTimer;

// The tree of timers in a frame: which ran inside which others, and for how long. Measures one thread, and ignores
// calls on others. Start and Stop are on the hot path: they only allocate if a frame needs more nodes than all frames
// before.
class PerfTree {
public:
    explicit PerfTree(double (*now)()) : now_(now) {}
    PerfTree(const PerfTree &) = delete;
    PerfTree &operator=(const PerfTree &) = delete;

    // Only the first call has an effect.
    void SetThread(uint32_t id);

    void Start(PerfTimer &timer);
    // Also ends timers that still run inside this one. Ignored if the timer is not running.
    void Stop(PerfTimer &timer);
    // Returns the innermost timer. Null if none is running, and on other threads.
    PerfTimer *GetRunning() const;

    void Clear();
    void Report(IPerfListener &listener) const { Report(listener, root_); }

private:
    struct Node {
        PerfTimer *timer = nullptr;
        Node *parent = nullptr;
        Node *firstChild = nullptr; // sorted by the timers' addresses
        Node *next = nullptr;
        double begin = 0;
        double time = 0; // milliseconds, total of all runs
        double childTime = 0;
    };

    bool IsMeasured() const;
    Node &NewNode(const Node &values);
    static Node *FindRunning(Node *innermost, const PerfTimer &timer);
    void Report(IPerfListener &listener, const Node &node) const;

    double (*now_)(); // milliseconds
    uint32_t thread_ = 0;
    Node root_;
    Node *current_ = &root_;
    std::deque<Node> nodes_;
    size_t nodesUsed_ = 0;
};

} // namespace kivo::utils
