#pragma once

#include "engine/video/IFrameDecoder.h"
#include "engine/video/ffmpeg/FFmpeg.h"

#include <optional>

extern "C" {
#include <libswscale/swscale.h>
}

namespace kivo::media {

// Decoded pictures into the owner's format, by the colours that they name, upright and in square pixels. Their memory
// goes round.
class PictureConverter {
public:
    std::optional<FrameRecord> Convert(const AVFrame &decoded, PictureFormat format, const Track &track);

private:
    struct Setup {
        PictureSize decoded, shown;
        int from, to, colourSpace, range;
        bool operator==(const Setup &) const = default;
    };
    bool Prepare(const Setup &setup);
    Frame Scale(const AVFrame &decoded, PictureSize shown, AVPixelFormat format);
    Frame Turn(const AVFrame &picture, const Orientation &orientation);
    Frame MakePicture(PictureSize size, int format) const;

    Setup setup_{};
    Owned<SwsContext, sws_freeContext> scaler_;
    Owned<AVBufferPool, av_buffer_pool_uninit> pool_; // lasts until its last picture has gone
};

} // namespace kivo::media
