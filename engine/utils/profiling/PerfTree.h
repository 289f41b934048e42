#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

namespace kivo::utils {

class IPerfListener;
class PerfTimer;

// Which timers ran inside which during a frame, and for how long. Measures on one thread; calls on others do nothing.
// Starting and stopping is hot: it allocates only in a frame that needs more nodes than all before it.
class PerfTree {
public:
    explicit PerfTree(double (*now)()) : now_(now) {}
    PerfTree(const PerfTree &) = delete;
    PerfTree &operator=(const PerfTree &) = delete;

    // The first thread that is set stays.
    void SetThread(uint32_t id);

    void Start(PerfTimer &timer);
    // Ends what still runs inside the timer, too. A timer that does not run is left alone.
    void Stop(PerfTimer &timer);
    // The innermost; null when none runs, and on other threads.
    PerfTimer *GetRunning() const;

    void Clear();
    void Report(IPerfListener &listener) const { Report(listener, root_); }

private:
    struct Node {
        PerfTimer *timer = nullptr;
        Node *parent = nullptr;
        Node *firstChild = nullptr; // by the timers' addresses
        Node *next = nullptr;
        double begin = 0;
        double time = 0; // milliseconds, all runs together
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
