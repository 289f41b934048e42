#pragma once

#include "engine/kvmedia/VideoPlayerBase.h"
#include "engine/video/DataProviders.h"

namespace kivo::media {

// A player whose pictures feed dynamic textures. It copies nothing itself.
class VideoPlayerTextured final : public VideoPlayerBase {
public:
    using VideoPlayerBase::VideoPlayerBase;
    ~VideoPlayerTextured() override { slot_->Set({}); }

    // One for each device; null before the first picture. It may outlive the player, and then has no data.
    std::shared_ptr<dyntex::IDataProvider> FetchDataProvider(dyntex::DeviceType device);

private:
    void OnFrameRenderingData(const FrameRecord &frame) override { slot_->Set(frame); }

    const std::shared_ptr<FrameSlot> slot_ = std::make_shared<FrameSlot>();
    std::map<dyntex::DeviceType, std::shared_ptr<dyntex::IDataProvider>> providers_;
};

} // namespace kivo::media
