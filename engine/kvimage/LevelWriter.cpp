#include "engine/kvimage/LevelWriter.h"

#include "engine/kvimage/Surface.h"

#include <limits>

namespace kivo::image {

bool WriteSurface(common::ByteWriter &file, Mipmap *level, uint32_t surface, PixelFormat format, uint32_t width,
                  uint32_t height, uint32_t rowAlignShift) {
    std::shared_ptr<Surface> picture = level ? level->GetSurface(surface) : nullptr;
    const SurfaceData *data = picture ? picture->GetData().get() : nullptr;
    if (!data || data->GetPixelFormat() != format || data->GetWidth() != width || data->GetHeight() != height)
        return false;
    if (format.IsCompressed()) {
        file.WriteBytes(data->GetData(), data->GetSize());
        return true;
    }
    size_t row = format.GetPitch(width, 0), padding = format.GetPitch(width, rowAlignShift) - row;
    for (size_t y = 0; y < height; ++y) {
        file.WriteBytes(data->GetData() + y * data->GetPitch(), row);
        file.WriteZeros(padding);
    }
    return true;
}

SharedBytes FinishFile(common::ByteWriter &file, uint32_t &size) {
    if (file.Size() > std::numeric_limits<uint32_t>::max()) return nullptr;
    size = uint32_t(file.Size());
    auto bytes = std::make_shared<std::string>(file.Take());
    return SharedBytes(bytes, reinterpret_cast<uint8_t *>(bytes->data()));
}

} // namespace kivo::image
