#pragma once

#include "engine/video/ffmpeg/FFmpeg.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace kivo::media {

// The packets between the parse thread and a decoding thread. The limits control how far the parse thread can read
// ahead.
class PacketQueue {
public:
    static constexpr int64_t kByteLimit = 15 << 20;

    explicit PacketQueue(size_t packetLimit) : packetLimit_(packetLimit) {}

    // Waits until there is room, and takes the packet. Returns false if a stop is requested; the caller then keeps the
    // packet.
    bool Push(Packet &packet, std::stop_token stop);
    // There will be no more packets until Clear.
    void End();
    // Waits for a packet. Returns null after the last packet, or if a stop is requested.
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
