#include "engine/video/IFrameDecoder.h"

#include <cstring>

namespace kivo::media {

void FrameRecord::CopyRows(void *destination, ptrdiff_t pitch) const {
    const ptrdiff_t length = ptrdiff_t{width} * 4;
    if (!data) return;
    if (linesize == length && pitch == length) return void(std::memcpy(destination, data, size_t(length * height)));
    for (ptrdiff_t row = 0; row < height; ++row)
        std::memcpy(static_cast<uint8_t *>(destination) + row * pitch, data + row * linesize, size_t(length));
}

const uint8_t *FrameRecord::PackRows(std::vector<uint8_t> &room) const {
    const int pitch = width * 4;
    if (linesize == pitch) return data;
    room.resize(size_t(pitch) * size_t(height));
    CopyRows(room.data(), pitch);
    return room.data();
}

} // namespace kivo::media
