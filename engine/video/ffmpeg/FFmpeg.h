#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <algorithm>
#include <cmath>
#include <memory>

// Owning pointers for FFmpeg's objects. Only for the files in this folder.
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

// How an image must be rotated or mirrored before it is shown, for videos from phones. The steps lead from a pixel of
// the decoded image to the one that is shown to the right of it or below it. Only steps to direct neighbors are
// allowed.
struct Orientation {
    struct Step {
        int x, y;
        bool operator==(const Step &) const = default;
    };
    Step right{1, 0}, down{0, 1};

    bool IsRotated() const { return right.x == 0; } // width and height are swapped
    bool operator==(const Orientation &) const = default;
};

// The properties of a stream that decoders need. This is a copy, because FFmpeg changes its own records while it reads.
struct Track {
    int index = -1;
    AVRational timeBase{};
    Owned<AVCodecParameters, avcodec_parameters_free> parameters;
    double pictureSeconds = 0; // duration of an image, if it does not contain one
    Orientation orientation;
    AVRational pixelShape{}; // aspect ratio of a pixel, from the file; 0: use that of the images

    double ToSeconds(int64_t timestamp) const { return double(timestamp) * timeBase.num / timeBase.den; }
    int64_t ToTimestamp(double seconds) const {
        constexpr double kFarthest = 0x1p61;
        return std::llround(std::clamp(seconds * timeBase.den / timeBase.num, -kFarthest, kFarthest));
    }
};

} // namespace kivo::media
