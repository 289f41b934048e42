#include "engine/video/ffmpeg/PictureConverter.h"

#include "engine/video/VideoLog.h"

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
}

#include <cstring>
#include <utility>

namespace kivo::media {

namespace {

static_assert(int(PictureFormat::BGR24) == AV_PIX_FMT_BGR24 && int(PictureFormat::BGRA) == AV_PIX_FMT_BGRA);

// The scaler writes several pixels at once, and would skip the last pixels of a row if they do not fit.
constexpr int kRowAlignment = 64; // in pixels

bool HasAlpha(int format) {
    const AVPixFmtDescriptor *layout = av_pix_fmt_desc_get(AVPixelFormat(format));
    return layout && layout->flags & (AV_PIX_FMT_FLAG_ALPHA | AV_PIX_FMT_FLAG_PAL);
}

int GetRowSize(int width, int format) {
    return av_image_get_linesize(AVPixelFormat(format), FFALIGN(width, kRowAlignment), 0);
}

// Processes several rows at once. If the image is rotated by 90 degrees, it is read column by column, and adjacent
// columns share cache lines.
template <size_t kPixelBytes>
void RotatePixels(const AVFrame &from, const Orientation &orientation, AVFrame &to) {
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

std::optional<FrameRecord> PictureConverter::Convert(const AVFrame &decoded, PictureFormat format, const Track &track) {
    const PictureSize size{decoded.width, decoded.height};
    if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) > kMaxPictureSide)
        return std::nullopt;
    const AVRational shape = track.pixelShape.num ? track.pixelShape : decoded.sample_aspect_ratio;
    const PictureSize shown = ToSquarePixels(size, shape.num, shape.den);
    const bool isUpright = track.orientation == Orientation();
    const bool isReady = isUpright && shown == size && decoded.format == int(format) && !HasAlpha(decoded.format);
    Frame picture = isReady ? Frame(av_frame_clone(&decoded)) : Scale(decoded, shown, AVPixelFormat(format));
    if (picture && !isUpright) picture = Rotate(*picture, track.orientation);
    if (!picture) return std::nullopt;
    return FrameRecord{.data = picture->data[0],
                       .linesize = picture->linesize[0],
                       .width = picture->width,
                       .height = picture->height,
                       .storage = std::move(picture)};
}

Frame PictureConverter::Scale(const AVFrame &decoded, PictureSize shown, AVPixelFormat format) {
    if (!Prepare({.decoded = {decoded.width, decoded.height},
                  .shown = shown,
                  .from = decoded.format,
                  .to = format,
                  .colorSpace = decoded.colorspace,
                  .range = decoded.color_range}))
        return nullptr;
    Frame picture = MakePicture(shown, format);
    if (!picture) return nullptr;
    if (sws_scale(scaler_.get(), decoded.data, decoded.linesize, 0, decoded.height, picture->data, picture->linesize) <=
        0) {
        LogError("sws_scale failed");
        return nullptr;
    }
    if (format == AV_PIX_FMT_BGRA && HasAlpha(decoded.format)) MakeOpaque(*picture);
    return picture;
}

Frame PictureConverter::Rotate(const AVFrame &picture, const Orientation &orientation) {
    PictureSize size{picture.width, picture.height};
    if (orientation.IsRotated()) std::swap(size.width, size.height);
    Frame rotated = MakePicture(size, picture.format);
    if (rotated)
        picture.format == AV_PIX_FMT_BGRA ? RotatePixels<4>(picture, orientation, *rotated)
                                          : RotatePixels<3>(picture, orientation, *rotated);
    return rotated;
}

Frame PictureConverter::MakePicture(PictureSize size, int format) const {
    Frame picture(av_frame_alloc());
    picture->buf[0] = av_buffer_pool_get(pool_.get());
    if (!picture->buf[0]) return nullptr;
    picture->data[0] = picture->buf[0]->data;
    picture->linesize[0] = GetRowSize(size.width, format);
    picture->width = size.width;
    picture->height = size.height;
    picture->format = format;
    return picture;
}

bool PictureConverter::Prepare(const Setup &setup) {
    if (std::exchange(setup_, setup) == setup) return scaler_ && pool_;
    const auto [width, height] = setup.shown;
    scaler_.reset(sws_getContext(setup.decoded.width, setup.decoded.height, AVPixelFormat(setup.from), width, height,
                                 AVPixelFormat(setup.to), SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!scaler_) return false;

    // By default, the scaler assumes the color matrix of standard-definition TV, and derives the range from the pixel
    // format.
    int *fromMatrix, *toMatrix, isFull, isOutputFull, brightness, contrast, saturation;
    if (sws_getColorspaceDetails(scaler_.get(), &fromMatrix, &isFull, &toMatrix, &isOutputFull, &brightness, &contrast,
                                 &saturation) >= 0)
        sws_setColorspaceDetails(scaler_.get(), sws_getCoefficients(setup.colorSpace),
                                 isFull || setup.range == AVCOL_RANGE_JPEG, toMatrix, isOutputFull, brightness,
                                 contrast, saturation);

    const auto getSize = [&](int across, int down) { return size_t(GetRowSize(across, setup.to)) * size_t(down + 1); };
    const size_t size = std::max(getSize(width, height), getSize(height, width));
    pool_.reset(av_buffer_pool_init(size, nullptr));
    return pool_ != nullptr;
}

} // namespace kivo::media
