#pragma once

#include "engine/common/SocketDebugger.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <cstdint>
#include <span>

namespace kivo::utils {

class IUtils;

// Runs the first command in `bytes`, unless `utils` is null. Returns its length, or 0 if it is still incomplete.
size_t RunViewerCommand(std::span<const uint8_t> bytes, const IUtils *utils);

// Streams the measurements of every frame to a remote viewer, which can send commands that switch charts on and off. A
// message to the viewer is a byte for its kind, the length of its text as a 32-bit number, and the text:
//
//     1  "frame open-frames"
//     2  "timer depth milliseconds child-milliseconds", for each node in the frame's tree
//     3  end of the tree
//     4  "frame open-frames"
//     5  "counter 0 first second", for each counter
//     6  end of the frame
class PerfSocketSender final : public IPerfListener {
public:
    static PerfSocketSender &Instance();

    // Starts to send each frame of `system`. Returns a negative value if the port cannot be opened.
    int Start(IPerfSystem &system, uint16_t port);
    // Call once per frame. Accepts a waiting viewer and runs its commands.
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
