#include "engine/video/ffmpeg/PictureConverter.h"

#include "engine/video/VideoLog.h"

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
}

namespace kivo::media {

namespace {

static_assert(int(PictureFormat::BGR24) == AV_PIX_FMT_BGR24 && int(PictureFormat::BGRA) == AV_PIX_FMT_BGRA);

// The scaler writes many pixels at once, and leaves the last ones of a row out where they would not fit.
constexpr int kRowAlignment = 64; // pixels

bool HasAlpha(int format) {
    const AVPixFmtDescriptor *layout = av_pix_fmt_desc_get(AVPixelFormat(format));
    return layout && layout->flags & (AV_PIX_FMT_FLAG_ALPHA | AV_PIX_FMT_FLAG_PAL);
}

void MakeOpaque(AVFrame &picture) {
    for (ptrdiff_t y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) picture.data[0][y * picture.linesize[0] + 4 * x + 3] = 255;
}

} // namespace

std::optional<FrameRecord> PictureConverter::Convert(const AVFrame &decoded, PictureFormat format) {
    if (std::min(decoded.width, decoded.height) < 1 || std::max(decoded.width, decoded.height) > kLargestPictureSide)
        return std::nullopt;
    const bool isReady = decoded.format == int(format) && !HasAlpha(decoded.format);
    Frame picture = isReady ? Frame(av_frame_clone(&decoded)) : Scale(decoded, AVPixelFormat(format));
    if (!picture) return std::nullopt;
    AVRational shape = decoded.sample_aspect_ratio;
    if (!shape.num || !shape.den) shape = {1, 1};
    return FrameRecord{picture->data[0], picture->linesize[0], decoded.width, decoded.height, shape.num,
                       shape.den,        std::move(picture)};
}

Frame PictureConverter::Scale(const AVFrame &decoded, AVPixelFormat format) {
    if (!Prepare({decoded.width, decoded.height, decoded.format, format, decoded.colorspace, decoded.color_range}))
        return nullptr;
    Frame picture(av_frame_alloc());
    picture->buf[0] = av_buffer_pool_get(pool_.get());
    if (!picture->buf[0]) return nullptr;
    picture->data[0] = picture->buf[0]->data;
    picture->linesize[0] = linesize_;
    picture->width = decoded.width;
    picture->height = decoded.height;
    if (sws_scale(scaler_.get(), decoded.data, decoded.linesize, 0, decoded.height, picture->data, picture->linesize) <=
        0) {
        LogError("sws_scale failed");
        return nullptr;
    }
    if (format == AV_PIX_FMT_BGRA && HasAlpha(decoded.format)) MakeOpaque(*picture);
    return picture;
}

bool PictureConverter::Prepare(const Setup &setup) {
    if (std::exchange(setup_, setup) == setup) return scaler_ && pool_;
    scaler_.reset(sws_getContext(setup.width, setup.height, AVPixelFormat(setup.from), setup.width, setup.height,
                                 AVPixelFormat(setup.to), SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!scaler_) return false;

    // It has taken the range from the format, and the matrix of standard television.
    int *fromMatrix, *toMatrix, isFull, isOutputFull, brightness, contrast, saturation;
    if (sws_getColorspaceDetails(scaler_.get(), &fromMatrix, &isFull, &toMatrix, &isOutputFull, &brightness, &contrast,
                                 &saturation) >= 0)
        sws_setColorspaceDetails(scaler_.get(), sws_getCoefficients(setup.colourSpace),
                                 isFull || setup.range == AVCOL_RANGE_JPEG, toMatrix, isOutputFull, brightness,
                                 contrast, saturation);

    linesize_ = av_image_get_linesize(AVPixelFormat(setup.to), FFALIGN(setup.width, kRowAlignment), 0);
    pool_.reset(av_buffer_pool_init(size_t(linesize_) * size_t(setup.height + 1), nullptr));
    return pool_ != nullptr;
}

} // namespace kivo::media
