#include "engine/kvimage/ImagePKM.h"

#include "engine/common/ByteReader.h"
#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"

namespace kivo::image {

// The header is "PKM ", "10", and then big-endian 16-bit numbers: the data type, the size rounded up to whole 4 x 4
// blocks, and the real size. The blocks follow.
std::shared_ptr<ImagePKM> ImagePKM::Load(SharedBytes data, uint32_t size) {
    constexpr uint16_t kETC1 = 0;
    common::ByteReader reader(data.get(), size, common::ByteOrder::Big);
    bool known = reader.ReadText(6) == "PKM 10" && reader.Read<uint16_t>() == kETC1;
    int fullWidth = reader.Read<uint16_t>(), fullHeight = reader.Read<uint16_t>();
    uint16_t width = reader.Read<uint16_t>(), height = reader.Read<uint16_t>();
    auto covers = [](int full, int real) { return full >= real && full - real < 4; };
    if (!reader.Ok() || !known || !covers(fullWidth, width) || !covers(fullHeight, height)) return nullptr;

    const LevelLayout layout = {.format = PF_ETC1, .width = width, .height = height};
    auto levels = LevelReader(data, size, reader.Position()).ReadLevels(layout, "PKM");
    if (levels.empty()) return nullptr;
    return std::shared_ptr<ImagePKM>(
        new ImagePKM(ImageFileType::PKM, layout, Pyramid::Create(std::move(levels), false)));
}

} // namespace kivo::image
