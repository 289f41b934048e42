/*
 * Turns a loaded image into blocks that can be copied one by one into a shared texture. prepare()
 * takes one of two paths: a block file brings its own border and is laid out row by row, while the
 * first surface of a pyramid is converted if necessary and gets a border computed here. Both paths
 * fill the same fields, and a BlockGrid tells where each block lies, so the copying code need not
 * know the source. The color and alpha spans point into the image or into `converted`, so bytes
 * are duplicated only when the pixel format changes.
 */
#include "uikit/pack/PackedPicture.h"

#include "engine/kvimage/ImageCompBlks.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/TwiddledIndex.h"
#include "uikit/hal/Renderer.h"
#include "uikit/texture/Image.h"

namespace cocos2d {

namespace {

namespace image = kivo::image;

// Relies on the order of the enum: everything between these two values counts as PVRTC.
bool isTwiddled(image::PixelFormat format) {
    using enum image::CompressionType;
    return format.GetCompressionType() >= PVRTC_2bpp_RGB && format.GetCompressionType() <= PVRTC_4bpp_RGBA;
}

// Fills `picture` before it has checked the alpha, so the picture must be dropped if this returns
// false. The size of the colors is checked later, by prepare().
bool takeBlockFile(const image::ImageCompBlks &file, PackedPicture &picture) {
    const image::CompBlksRegion &region = file.GetRegion();
    const auto grid = BlockGrid::inRows(file.GetColorFormat(), region.width, region.height);
    if (!grid) return false;
    picture.format = {file.GetColorFormat(), file.GetAlphaFormat()};
    picture.grid = *grid;
    picture.binWidth = region.width, picture.binHeight = region.height;
    picture.content = {region.borderX, region.borderY, region.contentWidth, region.contentHeight};
    picture.colors = file.GetColorData();
    picture.alpha = file.GetAlphaData();
    // Three cases pass: no alpha, alpha in the same format as the color and thus with the same
    // grid, or A8 with one byte per pixel. A region of 64 x 32 needs 2048 bytes of A8.
    if (!picture.format.alpha) return true;
    if (picture.format.alpha == picture.format.color) return picture.alpha.size() >= grid->getSize();
    return picture.format.alpha == image::PF_A8 && picture.alpha.size() >= size_t(region.width) * region.height;
}

bool takeSurface(std::shared_ptr<image::SurfaceData> surface, PackedPicture &picture) {
    const bool compressed = surface->GetPixelFormat().IsCompressed();
    if (!compressed) {
        const bool blueFirst = hal::g_currentRenderer->isPixelFormatSupported(image::PF_A8R8G8B8);
        const image::PixelFormat wanted = blueFirst ? image::PF_A8R8G8B8 : image::PF_A8B8G8R8;
        // `colors` will point into the new surface, so `converted` has to keep it alive after this
        // function returns. A failed conversion leaves null in both.
        if (surface->GetPixelFormat() != wanted) surface = picture.converted = surface->Convert(wanted);
        if (!surface) return false;
    }
    const auto width = int(surface->GetWidth()), height = int(surface->GetHeight());
    const auto grid = BlockGrid::of(surface->GetPixelFormat(), width, height);
    if (!grid) return false;
    picture.format = {surface->GetPixelFormat()};
    picture.grid = *grid;
    // Rows of the surface may be longer than their pixels, so its own pitch replaces the tight one
    // from inRows().
    if (!compressed) picture.grid.pitch = surface->GetPitch();
    // The border is counted in blocks. A 30 x 30 picture in 4 x 4 blocks has 8 columns, so it
    // needs 8 * 4 + 2 * 4 = 40 pixels and its content starts at 4. As plain pixels it needs 30 + 2
    // * 2 = 34 and starts at 2.
    picture.borderBlocks = compressed ? 1 : PackedPicture::kPixelBorder;
    picture.content = {picture.borderBlocks * grid->blockWidth, picture.borderBlocks * grid->blockHeight, width,
                       height};
    picture.binWidth = grid->columns * grid->blockWidth + 2 * picture.content.x;
    picture.binHeight = grid->rows * grid->blockHeight + 2 * picture.content.y;
    picture.colors = {surface->GetData(), surface->GetSize()};
    return true;
}

} // namespace

std::optional<BlockGrid> BlockGrid::inRows(image::PixelFormat format, int width, int height) {
    uint32_t blockWidth = 1, blockHeight = 1, pixelCount;
    if (format.IsCompressed()) format.GetBlockSize(blockWidth, blockHeight);
    const uint32_t bytes = format.IsCompressed() ? format.GetBytesPerBlock() : format.GetBytesPerPixel(pixelCount);
    // Zero block sizes would divide by zero below.
    if (!blockWidth || !blockHeight || !bytes || width <= 0 || height <= 0) return {};
    BlockGrid grid{int(blockWidth), int(blockHeight), int(bytes)};
    // Rounds up without overflowing for large sizes: a width of 30 in blocks of 4 gives 29 / 4 + 1
    // = 8 columns.
    grid.columns = (width - 1) / grid.blockWidth + 1;
    grid.rows = (height - 1) / grid.blockHeight + 1;
    grid.pitch = size_t(grid.columns) * bytes;
    return grid;
}

std::optional<BlockGrid> BlockGrid::of(image::PixelFormat format, int width, int height) {
    if (!isTwiddled(format)) return inRows(format, width, height);
    // The twiddled order interleaves the bits of column and row, which works only for powers of
    // two.
    if (!std::has_single_bit(uint32_t(width)) || !std::has_single_bit(uint32_t(height))) return {};
    uint32_t leastWidth, leastHeight;
    // Smaller PVRTC pictures still occupy the minimum size, so the grid can be larger than the
    // picture. With a minimum of 8 x 8, a 4 x 4 picture gets a grid for 8 x 8.
    image::PixelFormat::GetMinimumSize(format.GetCompressionType(), leastWidth, leastHeight);
    auto grid = inRows(format, std::max(width, int(leastWidth)), std::max(height, int(leastHeight)));
    if (grid) grid->twiddled = true;
    return grid;
}

// Does not check the range. With 8 columns of 8 bytes in rows, block (3, 2) is at 2 * 64 + 3 * 8 =
// 152. `pitch` plays no part in the twiddled order.
size_t BlockGrid::getOffset(int column, int row) const {
    if (!twiddled) return size_t(row) * pitch + size_t(column) * size_t(blockBytes);
    return size_t(blockBytes) *
           image::TwiddledIndex(uint32_t(column), uint32_t(row), uint32_t(columns), uint32_t(rows));
}

std::optional<PackedPicture> PackedPicture::prepare(const Image &image) {
    PackedPicture picture{.premultiplied = image.hasPremultipliedAlpha()};
    const bool taken = image.getBlockImage()
                           ? takeBlockFile(*image.getBlockImage(), picture)
                           : image.getPyramid() && takeSurface(image.getPyramid()->GetSurface(0)->GetData(), picture);
    // The copying code reads the whole grid without checks of its own, so this is where short data
    // must be stopped.
    if (!taken || picture.colors.size() < picture.grid.getSize()) return {};
    return picture;
}

// If the textures have an A8 alpha, a picture without alpha can be used, because its alpha is filled with opaque bytes.
// Compressed alpha cannot be filled.
bool PackedPicture::suits(const PackingFormat &textures) const {
    return format.color == textures.color &&
           (format.alpha == textures.alpha || (!format.alpha && textures.alpha == image::PF_A8));
}

} // namespace cocos2d
