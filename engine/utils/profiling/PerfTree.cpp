/*
 * Builds the tree of a frame from linked nodes, with current_ at the innermost running timer.
 * Start moves down to the timer's child node; Stop adds the time and moves up to the parent of the
 * ended node. Runs of a timer under the same parent share one node. Clear keeps the allocated
 * nodes for the next frame.
 */
#include "engine/utils/profiling/PerfTree.h"

#include "engine/framework/Thread.h"
#include "engine/utils/profiling/PerfItem.h"

#include <functional>

namespace kivo::utils {

void PerfTree::SetThread(uint32_t id) {
    if (thread_ == 0) thread_ = id;
}

bool PerfTree::IsMeasured() const { return sys::CurrentThreadId() == thread_; }

PerfTimer *PerfTree::GetRunning() const { return IsMeasured() ? current_->timer : nullptr; }

PerfTree::Node &PerfTree::NewNode(const Node &values) {
    // Growing a deque at its end moves no elements, so the pointers between nodes stay valid.
    if (nodesUsed_ == nodes_.size()) nodes_.emplace_back();
    return nodes_[nodesUsed_++] = values;
}

void PerfTree::Start(PerfTimer &timer) {
    if (!IsMeasured()) return;
    Node **place = &current_->firstChild;
    while (*place && std::less<>()((*place)->timer, &timer)) place = &(*place)->next;
    if (!*place || (*place)->timer != &timer) *place = &NewNode({.timer = &timer, .parent = current_, .next = *place});
    current_ = *place;
    current_->begin = now_();
}

PerfTree::Node *PerfTree::FindRunning(Node *node, const PerfTimer &timer) {
    while (node && node->timer != &timer) node = node->parent;
    return node;
}

void PerfTree::Stop(PerfTimer &timer) {
    if (!IsMeasured()) return;
    // Null if the frame in which the timer was started has ended.
    Node *node = FindRunning(current_, timer);
    if (!node) return;
    const double time = now_() - node->begin;
    node->time += time;
    // Moved up before the search below, which would otherwise find the ended run itself. If A runs
    // for 10 ms and again for 4 ms inside that, A gets 10 ms.
    current_ = node->parent;
    if (current_ != &root_) current_->childTime += time;
    // If a timer runs inside itself, only the outermost run counts.
    if (!FindRunning(current_, timer)) timer.AddTime(time);
}

void PerfTree::Clear() {
    root_.firstChild = nullptr;
    current_ = &root_;
    nodesUsed_ = 0;
}

void PerfTree::Report(IPerfListener &listener, const Node &node) const {
    listener.OnNode(node.timer, node.time, node.childTime);
    for (const Node *child = node.firstChild; child; child = child->next) Report(listener, *child);
    listener.OnNodeEnd();
}

} // namespace kivo::utils
