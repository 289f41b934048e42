#pragma once

#include "engine/kvdyntex/IDataProvider.h"
#include "engine/video/IFrameDecoder.h"

#include <atomic>
#include <mutex>

namespace kivo::media {

// The current frame of a video, passed from the player to the thread that draws. Pixels are never copied while the lock
// is held.
class FrameSlot {
public:
    void Set(const FrameRecord &frame);
    FrameRecord Get() const;
    uint64_t GetSerial() const { return serial_; } // changes with each Set

private:
    mutable std::mutex mutex_;
    FrameRecord frame_;
    std::atomic<uint64_t> serial_ = 1;
};

// Returns a provider that copies the frames in `slot` to a texture of that device. Returns null if the device is
// unknown. HasData selects a frame, and the size functions refer to this frame until CopyTo has copied it.
std::shared_ptr<dyntex::IDataProvider> CreateDataProvider(dyntex::DeviceType device,
                                                          std::shared_ptr<const FrameSlot> slot);

} // namespace kivo::media
