#pragma once

#include "engine/kvdyntex/IDataProvider.h"
#include "engine/video/IFrameDecoder.h"

#include <atomic>
#include <mutex>

namespace kivo::media {

// A picture on its way from its player to the thread that draws. The lock is held for no copy of pixels.
class FrameSlot {
public:
    void Set(const FrameRecord &frame);
    FrameRecord Get() const;
    uint64_t GetSerial() const { return serial_; } // of the last Set

private:
    mutable std::mutex mutex_;
    FrameRecord frame_;
    std::atomic<uint64_t> serial_ = 1;
};

// Gives a texture of that device what is in the slot; null for an unknown device. HasData takes hold of one picture,
// and the sizes are that one's until CopyTo has copied it.
std::shared_ptr<dyntex::IDataProvider> CreateDataProvider(dyntex::DeviceType device,
                                                          std::shared_ptr<const FrameSlot> slot);

} // namespace kivo::media
