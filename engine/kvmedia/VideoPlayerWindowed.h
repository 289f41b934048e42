#pragma once

#include "engine/kvmedia/VideoPlayerBase.h"
#include "platform/OverlayWindow.h"

namespace kivo::media {

// Any other number is taken for SM_SHOW_ALL.
enum ScaleMode : int32_t {
    SM_NO_SCALE,  // its own size, centred
    SM_SHOW_ALL,  // as large as fits, between black bars
    SM_EXACT_FIT, // stretched
    SM_NO_BORDER, // fills the window, and is cut on two sides
};

struct PictureFit {
    platform::Area source, destination; // of the picture, of the window; empty when either is
    bool operator==(const PictureFit &) const = default;
};
PictureFit FitPicture(ScaleMode mode, platform::Size picture, platform::Size window);

// A player with a window of its own over the main one. At first that is hidden, and covers all of it.
class VideoPlayerWindowed final : public VideoPlayerBase {
public:
    using VideoPlayerBase::VideoPlayerBase;

    // Before all else. False when the window cannot be made.
    bool Create(platform::WindowHandle parent);

    // In the main window's client area.
    void SetVideoPlayerSize(int32_t x, int32_t y, int32_t width, int32_t height);
    const platform::Area &GetVideoPlayerSize() const { return window_->GetPlace(); }
    void RequestFullScreen() { SetPlacement({}); }
    bool IsFullScreen() const { return !placement_; }
    void SetScaleMode(ScaleMode mode);
    ScaleMode GetScaleMode() const { return scaleMode_; }
    void SetVisible(bool isVisible);

    // What has happened to the main window.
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
