#pragma once

#include "engine/kvmedia/VideoPlayerBase.h"
#include "platform/OverlayWindow.h"

namespace kivo::media {

// Scripts may pass other values, which mean SM_SHOW_ALL.
enum ScaleMode : int32_t {
    SM_NO_SCALE,  // original size, centered
    SM_SHOW_ALL,  // as large as fits, between black bars
    SM_EXACT_FIT, // stretched
    SM_NO_BORDER, // fills the window, and is cut on two sides
};

struct PictureFit {
    platform::Area source, destination; // in the picture, and in the window; empty if one of these is empty
    bool operator==(const PictureFit &) const = default;
};
PictureFit FitPicture(ScaleMode mode, platform::Size picture, platform::Size window);

// A player with its own window over the main window. At first, that is hidden, and covers the whole main window.
class VideoPlayerWindowed final : public VideoPlayerBase {
public:
    using VideoPlayerBase::VideoPlayerBase;

    // Call this first. False if the window cannot be created.
    bool Create(platform::WindowHandle parent);

    // In the main window's client area.
    void SetVideoPlayerSize(int32_t x, int32_t y, int32_t width, int32_t height);
    const platform::Area &GetVideoPlayerSize() const { return window_->GetArea(); }
    void RequestFullScreen() { SetPlacement({}); }
    bool IsFullScreen() const { return !placement_; }
    void SetScaleMode(ScaleMode mode);
    ScaleMode GetScaleMode() const { return scaleMode_; }
    void SetVisible(bool isVisible);

    // Call after events of the main window.
    void UpdateLocation();
    void PostTouchOutside() const { Post(MEDIA_EVENT_VIDEOPLAYER_TOUCH_OUTSIDE); }

    void Render() override;

private:
    void OnFrameRenderingData(const FrameRecord &) override { needsDrawing_ = true; }
    void SetPlacement(std::optional<platform::Area> placement);

    platform::WindowHandle parent_ = 0;
    std::unique_ptr<platform::OverlayWindow> window_;
    std::optional<platform::Area> placement_;
    ScaleMode scaleMode_ = SM_SHOW_ALL;
    bool isVisible_ = false, needsDrawing_ = false;
};

} // namespace kivo::media
