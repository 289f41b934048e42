#pragma once

#include "engine/video/IFrameDecoder.h"
#include "engine/video/ffmpeg/FFmpeg.h"

#include <optional>

extern "C" {
#include <libswscale/swscale.h>
}

namespace kivo::media {

// Converts decoded images to the requested pixel format. Uses the color space of the image, rotates it if necessary,
// and makes its pixels square. The memory of the results is reused.
class PictureConverter {
public:
    std::optional<FrameRecord> Convert(const AVFrame &decoded, PictureFormat format, const Track &track);

private:
    struct Setup {
        PictureSize decoded, shown;
        int from, to, colorSpace, range;
        bool operator==(const Setup &) const = default;
    };
    bool Prepare(const Setup &setup);
    Frame Scale(const AVFrame &decoded, PictureSize shown, AVPixelFormat format);
    Frame Rotate(const AVFrame &picture, const Orientation &orientation);
    Frame MakePicture(PictureSize size, int format) const;

    Setup setup_{};
    Owned<SwsContext, sws_freeContext> scaler_;
    Owned<AVBufferPool, av_buffer_pool_uninit> pool_; // exists until its last image is deleted
};

} // namespace kivo::media
