/*
 * Maps the picture to the window for a scale mode, and redraws the overlay window when something
 * has changed. A new picture, place or scale mode sets needsDrawing_, and the next Render of a
 * visible player draws once and clears it. Create must succeed before the placement, visibility
 * and Render methods are called, because they use window_ without a check.
 */
#include "engine/kvmedia/VideoPlayerWindowed.h"

#include "engine/video/VideoLog.h"

#include <utility>

namespace kivo::media {

using platform::Area;

namespace {

Area Center(int64_t width, int64_t height, const Area &in) {
    return {(in.width - width) / 2, (in.height - height) / 2, width, height};
}

// Returns the largest part of `in` that has the proportions of `shape`.
Area Inscribe(const Area &shape, const Area &in) {
    // Cross products compare the proportions without division. For a 1920 x 1080 picture in an 800
    // x 600 window, 1080 * 800 < 1920 * 600, so it takes the full width and 1080 * 800 / 1920 =
    // 450 rows, starting at y = 75.
    const bool isWider = shape.height * in.width < shape.width * in.height;
    return isWider ? Center(in.width, shape.height * in.width / shape.width, in)
                   : Center(shape.width * in.height / shape.height, in.height, in);
}

} // namespace

PictureFit FitPicture(ScaleMode mode, platform::Size pictureSize, platform::Size windowSize) {
    const Area picture{0, 0, pictureSize.width, pictureSize.height}, window{0, 0, windowSize.width, windowSize.height};
    if (picture.IsEmpty() || window.IsEmpty()) return {};
    switch (mode) {
    case SM_NO_SCALE: {
        // A picture larger than the window is cut evenly: of 1000 columns, a window of 800 shows
        // columns 100 to 899.
        const int64_t width = std::min(picture.width, window.width), height = std::min(picture.height, window.height);
        return {Center(width, height, picture), Center(width, height, window)};
    }
    case SM_EXACT_FIT:
        return {picture, window};
    case SM_NO_BORDER:
        return {Inscribe(window, picture), window};
    default:
        return {picture, Inscribe(picture, window)};
    }
}

bool VideoPlayerWindowed::Create(platform::WindowHandle parent) {
    if (window_) return true;
    window_ = platform::OverlayWindow::Create(parent);
    if (!window_) return false;
    parent_ = parent;
    UpdateLocation();
    return true;
}

void VideoPlayerWindowed::SetVideoPlayerSize(int32_t x, int32_t y, int32_t width, int32_t height) {
    SetPlacement(Area{x, y, std::max(width, 0), std::max(height, 0)});
}

void VideoPlayerWindowed::SetPlacement(std::optional<Area> placement) {
    if (std::exchange(placement_, placement) != placement) UpdateLocation();
}

void VideoPlayerWindowed::UpdateLocation() {
    LogPrint(0, "UpdateLocation");
    const platform::Size client = platform::GetClientSize(parent_);
    window_->Place(placement_.value_or(Area{0, 0, client.width, client.height}));
    needsDrawing_ = true;
}

void VideoPlayerWindowed::SetScaleMode(ScaleMode mode) { needsDrawing_ |= std::exchange(scaleMode_, mode) != mode; }

void VideoPlayerWindowed::SetVisible(bool isVisible) { window_->SetVisible(isVisible_ = isVisible); }

void VideoPlayerWindowed::Render() {
    VideoPlayerBase::Render();
    // isVisible_ is tested first, so a hidden player keeps the request and draws once it is shown.
    if (isVisible_ && std::exchange(needsDrawing_, false)) {
        const Area &rect = window_->GetArea();
        const PictureFit fit = FitPicture(scaleMode_, GetVideoSize(), {int(rect.width), int(rect.height)});
        window_->Draw({GetShownFrame().data, GetShownFrame().linesize}, fit.source, fit.destination);
    }
    for (int presses = window_->Update(); presses > 0; --presses) Post(MEDIA_EVENT_VIDEOPLAYER_TOUCH_INSIDE);
}

} // namespace kivo::media
