#pragma once

#include "engine/kvmedia/VideoPlayerBase.h"
#include "engine/video/DataProviders.h"

#include <map>

namespace kivo::media {

// A player that provides its pictures to dynamic textures, without copying them.
class VideoPlayerTextured final : public VideoPlayerBase {
public:
    using VideoPlayerBase::VideoPlayerBase;
    ~VideoPlayerTextured() override { slot_->Set({}); }

    // Each device has its own provider. Null before the first picture. A provider may outlive the player, and then has
    // no data.
    std::shared_ptr<dyntex::IDataProvider> FetchDataProvider(dyntex::DeviceType device);

private:
    void OnFrameRenderingData(const FrameRecord &frame) override { slot_->Set(frame); }

    const std::shared_ptr<FrameSlot> slot_ = std::make_shared<FrameSlot>();
    std::map<dyntex::DeviceType, std::shared_ptr<dyntex::IDataProvider>> providers_;
};

} // namespace kivo::media
