#pragma once

#include "engine/video/ffmpeg/FFmpeg.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace kivo::media {

// The packets between the parse thread and one decoding thread. Its limits bound how far reading runs ahead.
class PacketQueue {
public:
    static constexpr int64_t kByteLimit = 15 << 20;

    explicit PacketQueue(size_t packetLimit) : packetLimit_(packetLimit) {}

    // Waits for room, and takes the packet. False when told to stop: the caller still has it.
    bool Push(Packet &packet, std::stop_token stop);
    // No more will come until Clear.
    void End();
    // Waits for one. Null behind the last, and when told to stop.
    Packet Pop(std::stop_token stop);
    void Clear();

private:
    bool IsFull() const { return bytes_ > kByteLimit || packets_.size() > packetLimit_; }

    const size_t packetLimit_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<Packet> packets_;
    int64_t bytes_ = 0;
    bool hasEnded_ = false;
};

} // namespace kivo::media
