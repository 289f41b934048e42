#include "engine/video/ffmpeg/PacketQueue.h"

namespace kivo::media {

bool PacketQueue::Push(Packet &packet, std::stop_token stop) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait(lock, stop, [this] { return !IsFull(); })) return false;
    bytes_ += packet->size;
    packets_.push_back(std::move(packet));
    changed_.notify_all();
    return true;
}

void PacketQueue::End() {
    std::lock_guard lock(mutex_);
    hasEnded_ = true;
    changed_.notify_all();
}

Packet PacketQueue::Pop(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, stop, [this] { return hasEnded_ || !packets_.empty(); });
    if (stop.stop_requested() || packets_.empty()) return nullptr;
    Packet packet = std::move(packets_.front());
    packets_.pop_front();
    bytes_ -= packet->size;
    changed_.notify_all();
    return packet;
}

void PacketQueue::Clear() {
    std::lock_guard lock(mutex_);
    packets_.clear();
    bytes_ = 0;
    hasEnded_ = false;
}

} // namespace kivo::media
