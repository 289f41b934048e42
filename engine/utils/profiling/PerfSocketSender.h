#pragma once

#include "engine/common/SocketDebugger.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <cstdint>
#include <span>

namespace kivo::utils {

class IUtils;

// Does what the viewer's first message says, when there are charts to do it to. Its length; 0 until it is whole.
size_t ObeyViewer(std::span<const uint8_t> bytes, const IUtils *utils);

// Streams the measurements of every frame to a remote viewer, which switches the charts on and off in return. A message
// to the viewer is a byte for its kind, the length of its text in 32 bits, and the text:
//
//     1  "frame open-frames"
//     2  "timer depth milliseconds of-them-in-children", for each place in the frame's tree
//     3  the tree ends
//     4  "frame open-frames"
//     5  "counter 0 first second", for each counter
//     6  the frame ends
class PerfSocketSender final : public IPerfListener {
public:
    static PerfSocketSender &Instance();

    // Hears of each frame of the system from now on. Negative when the port cannot be had.
    int Start(IPerfSystem &system, uint16_t port);
    // Once a frame: takes a viewer that waits, and does what it says.
    void Poll();

    void OnBeginFrame(int frame, int openFrames) override;
    void OnTimer(const IPerfTimer &) override {}
    void OnNode(const IPerfTimer *timer, double time, double childTime) override;
    void OnNodeEnd() override { --depth_; }
    void OnTreeEnd() override;
    void OnBeginCounters(int frame, int openFrames) override;
    void OnCounter(const char *name, int first, int second) override;
    void OnEnd() override;

private:
    [[gnu::format(printf, 3, 4)]] void Send(uint8_t kind, const char *format, ...);
    void SendMark(uint8_t kind);

    common::SocketDebugger link_;
    int depth_ = 0;
};

} // namespace kivo::utils
