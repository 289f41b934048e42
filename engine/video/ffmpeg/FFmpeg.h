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

// How a picture is to be turned before it is shown, as phones ask for: where the right and the lower neighbour of a
// shown pixel lie in the decoded picture. No other steps than to a neighbour.
struct Orientation {
    struct Step {
        int x, y;
        bool operator==(const Step &) const = default;
    };
    Step right{1, 0}, down{0, 1};

    bool IsTurned() const { return right.x == 0; } // width and height change places
    bool operator==(const Orientation &) const = default;
};

// What decoding needs of a stream. A copy: reading goes on changing the input's own records.
struct Track {
    int index = -1;
    AVRational timeBase{};
    Owned<AVCodecParameters, avcodec_parameters_free> parameters;
    double pictureSeconds = 0; // for pictures that do not tell their length
    Orientation orientation;
    AVRational pixelShape{}; // as the file tells it; 0: as its pictures do

    double ToSeconds(int64_t timestamp) const { return double(timestamp) * timeBase.num / timeBase.den; }
    int64_t ToTimestamp(double seconds) const {
        constexpr double kFarthest = 0x1p61;
        return std::llround(std::clamp(seconds * timeBase.den / timeBase.num, -kFarthest, kFarthest));
    }
};

} // namespace kivo::media
