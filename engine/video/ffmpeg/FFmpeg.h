#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <algorithm>
#include <cmath>
#include <memory>

// FFmpeg's objects with owners. For this library's own files.
namespace kivo::media {

template <auto release>
struct Releaser {
    template <class T>
    void operator()(T *object) const {
        if constexpr (std::is_invocable_v<decltype(release), T *>)
            release(object);
        else
            release(&object);
    }
};
template <class T, auto release>
using Owned = std::unique_ptr<T, Releaser<release>>;

using Packet = Owned<AVPacket, av_packet_free>;
using Frame = Owned<AVFrame, av_frame_free>;
using Codec = Owned<AVCodecContext, avcodec_free_context>;

// What decoding needs of a stream. A copy: reading goes on changing the input's own records.
struct Track {
    int index = -1;
    AVRational timeBase{};
    Owned<AVCodecParameters, avcodec_parameters_free> parameters;
    double pictureSeconds = 0; // for pictures that do not tell their length

    double ToSeconds(int64_t timestamp) const { return double(timestamp) * timeBase.num / timeBase.den; }
    int64_t ToTimestamp(double seconds) const {
        constexpr double kFarthest = 0x1p61;
        return std::llround(std::clamp(seconds * timeBase.den / timeBase.num, -kFarthest, kFarthest));
    }
};

} // namespace kivo::media
