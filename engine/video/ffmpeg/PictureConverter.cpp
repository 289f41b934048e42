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

int GetRowSize(int width, int format) {
    return av_image_get_linesize(AVPixelFormat(format), FFALIGN(width, kRowAlignment), 0);
}

// Some rows at once: a quarter turn reads down the columns, and their neighbours lie in the same cache lines.
template <size_t kPixelBytes>
void TurnPixels(const AVFrame &from, const Orientation &orientation, AVFrame &to) {
    constexpr int kRowsAtOnce = 16;
    const auto [right, down] = orientation;
    const auto getOffset = [&](int x, int y) { return ptrdiff_t(y) * from.linesize[0] + x * ptrdiff_t(kPixelBytes); };
    const ptrdiff_t toRight = getOffset(right.x, right.y), toNextRow = getOffset(down.x, down.y);
    const uint8_t *topLeft =
        from.data[0] + getOffset(right.x + down.x < 0 ? from.width - 1 : 0, right.y + down.y < 0 ? from.height - 1 : 0);
    for (int top = 0; top < to.height; top += kRowsAtOnce) {
        const int bottom = std::min(top + kRowsAtOnce, to.height);
        for (int x = 0; x < to.width; ++x)
            for (int y = top; y < bottom; ++y)
                std::memcpy(to.data[0] + ptrdiff_t(y) * to.linesize[0] + x * ptrdiff_t(kPixelBytes),
                            topLeft + x * toRight + y * toNextRow, kPixelBytes);
    }
}

void MakeOpaque(AVFrame &picture) {
    for (ptrdiff_t y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) picture.data[0][y * picture.linesize[0] + 4 * x + 3] = 255;
}

} // namespace

std::optional<FrameRecord> PictureConverter::Convert(const AVFrame &decoded, PictureFormat format,
                                                     const Orientation &orientation) {
    if (std::min(decoded.width, decoded.height) < 1 || std::max(decoded.width, decoded.height) > kLargestPictureSide)
        return std::nullopt;
    const bool isUpright = orientation == Orientation();
    const bool isReady = isUpright && decoded.format == int(format) && !HasAlpha(decoded.format);
    Frame picture = isReady ? Frame(av_frame_clone(&decoded)) : Scale(decoded, AVPixelFormat(format));
    if (picture && !isUpright) picture = Turn(*picture, orientation);
    if (!picture) return std::nullopt;
    AVRational shape = decoded.sample_aspect_ratio;
    if (!shape.num || !shape.den) shape = {1, 1};
    if (orientation.IsTurned()) std::swap(shape.num, shape.den);
    return FrameRecord{picture->data[0], picture->linesize[0], picture->width, picture->height, shape.num,
                       shape.den,        std::move(picture)};
}

Frame PictureConverter::Scale(const AVFrame &decoded, AVPixelFormat format) {
    if (!Prepare({decoded.width, decoded.height, decoded.format, format, decoded.colorspace, decoded.color_range}))
        return nullptr;
    Frame picture = MakePicture(decoded.width, decoded.height, format);
    if (!picture) return nullptr;
    if (sws_scale(scaler_.get(), decoded.data, decoded.linesize, 0, decoded.height, picture->data, picture->linesize) <=
        0) {
        LogError("sws_scale failed");
        return nullptr;
    }
    if (format == AV_PIX_FMT_BGRA && HasAlpha(decoded.format)) MakeOpaque(*picture);
    return picture;
}

Frame PictureConverter::Turn(const AVFrame &picture, const Orientation &orientation) {
    const bool isTurned = orientation.IsTurned();
    Frame turned = MakePicture(isTurned ? picture.height : picture.width, isTurned ? picture.width : picture.height,
                               picture.format);
    if (turned)
        picture.format == AV_PIX_FMT_BGRA ? TurnPixels<4>(picture, orientation, *turned)
                                          : TurnPixels<3>(picture, orientation, *turned);
    return turned;
}

Frame PictureConverter::MakePicture(int width, int height, int format) const {
    Frame picture(av_frame_alloc());
    picture->buf[0] = av_buffer_pool_get(pool_.get());
    if (!picture->buf[0]) return nullptr;
    picture->data[0] = picture->buf[0]->data;
    picture->linesize[0] = GetRowSize(width, format);
    picture->width = width;
    picture->height = height;
    picture->format = format;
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

    const auto getSize = [&](int width, int height) {
        return size_t(GetRowSize(width, setup.to)) * size_t(height + 1);
    };
    const size_t size = std::max(getSize(setup.width, setup.height), getSize(setup.height, setup.width));
    pool_.reset(av_buffer_pool_init(size, nullptr));
    return pool_ != nullptr;
}

} // namespace kivo::media
