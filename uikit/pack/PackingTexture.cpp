/*
 * Copies prepared pictures into one shared texture. Plain pixels are assembled with their border
 * in a temporary buffer and uploaded at once. Compressed blocks go into a copy of the whole
 * texture, which create() fills with neutral blocks and flush() uploads if something has changed.
 * A separate alpha that is not compressed is uploaded immediately, even while its colors still
 * wait for flush().
 */
#include "uikit/pack/PackingTexture.h"

#include "engine/kvimage/PixelFormats.h"
#include "uikit/base/Configuration.h"

#include <cstring>

namespace cocos2d {

namespace {

namespace image = kivo::image;

// Shaders read a separate alpha from the red channel, which A8 lacks.
image::PixelFormat getAlphaOnDevice(image::PixelFormat format) {
    if (format != image::PF_A8) return format;
    const Configuration &device = *Configuration::getInstance();
    // Both R8 and L8 deliver their value in the red channel. A8 remains if the device has neither.
    return device.supportsR8() ? image::PF_R8 : device.supportsL8() ? image::PF_L8 : format;
}

// Copies all blocks of `source` to the given column and row of `target`.
void copyBlocks(const uint8_t *source, const BlockGrid &from, uint8_t *target, const BlockGrid &to, int column,
                int row) {
    // Without twiddling, the blocks of a row are adjacent and can be copied in one piece: 100
    // pixels of 4 bytes are a single copy of 400 bytes. Twiddled neighbors are scattered, so they
    // go one by one. Both grids must have the same block size.
    const int run = from.twiddled || to.twiddled ? 1 : from.columns;
    for (int y = 0; y < from.rows; ++y)
        for (int x = 0; x < from.columns; x += run)
            std::memcpy(target + to.getOffset(column + x, row + y), source + from.getOffset(x, y),
                        size_t(run * from.blockBytes));
}

// Each color c becomes c * (a + 1) / 256. Red and blue are multiplied together.
void premultiply(std::span<uint32_t> pixels) {
    for (uint32_t &pixel : pixels) {
        // The + 1 makes opaque pixels exact: alpha 255 gives 256, which leaves the color as it is.
        // Alpha 127 turns 200 into 200 * 128 / 256 = 100, and alpha 0 turns everything into 0.
        const uint32_t factor = (pixel >> 24) + 1;
        // A product is at most 255 * 256, which fits into 16 bits, so the lower color cannot spill
        // into the upper one. The masks drop the fractions.
        pixel = (pixel & 0xff000000) | ((pixel & 0xff00ff) * factor >> 8 & 0xff00ff) |
                ((pixel & 0xff00) * factor >> 8 & 0xff00);
    }
}

} // namespace

std::unique_ptr<PackingTexture> PackingTexture::create(const PackingFormat &format, int side, bool premultiplied) {
    const auto grid = BlockGrid::of(format.color, side, side);
    if (!grid) return nullptr;
    std::unique_ptr<PackingTexture> packing(new PackingTexture(format, *grid));
    Texture2D &texture = *packing->_texture;
    if (!texture.initWithImagePixelFormat(format.color, side, side)) return nullptr;
    // copyPixels() multiplies plain pixels where needed, so they always end up premultiplied.
    // Compressed blocks cannot be changed, so the state of the first picture applies.
    texture.setPremultipliedAlpha(premultiplied || !format.color.IsCompressed());
    if (format.alpha) {
        const RefPtr alpha = makeRef<Texture2D>();
        if (!alpha->initWithImagePixelFormat(getAlphaOnDevice(format.alpha), side, side)) return nullptr;
        texture.setSeparateAlphaTexture(alpha);
    }
    for (auto [blocks, layout] :
         {std::pair(&packing->_colorBlocks, format.color), {&packing->_alphaBlocks, format.alpha}})
        if (layout.IsCompressed()) {
            // Large enough for both the blocks written through the grid and the size that the
            // format reports for the whole texture.
            blocks->resize(std::max<size_t>(grid->getSize(), layout.GetDataSize(uint32_t(side), uint32_t(side), 0)));
            packing->clearBlocks(*blocks, {0, 0, grid->columns, grid->rows});
        }
    return packing;
}

// `area` is in blocks.
void PackingTexture::clearBlocks(std::vector<uint8_t> &blocks, const BinRect &area) const {
    static constexpr uint8_t kZeros[16] = {};
    uint32_t size;
    // Formats without a dummy block are cleared with zeros, which suffices for blocks of up to 16
    // bytes.
    const uint8_t *plain = image::PixelFormat::GetDummyBlock(_format.color.GetCompressionType(), size);
    for (int row = area.y; row < area.y + area.h; ++row)
        for (int column = area.x; column < area.x + area.w; ++column)
            std::memcpy(&blocks[_grid.getOffset(column, row)], plain ? plain : kZeros, size_t(_grid.blockBytes));
}

void PackingTexture::copyImage(const PackedPicture &picture, const BinRect &bin) {
    // The reserved space may have been rounded up. Using the picture's own size keeps the border
    // next to the picture; the rest of the bin is not touched.
    const BinRect used{bin.x, bin.y, picture.binWidth, picture.binHeight};
    _format.color.IsCompressed() ? copyCompressed(picture, used) : copyPixels(picture, used);
}

// The border repeats the outermost pixels, so that filtering shows nothing of the neighbors.
void PackingTexture::copyPixels(const PackedPicture &picture, const BinRect &bin) {
    const int border = picture.borderBlocks;
    // Can stay uninitialized, because the picture and the four sides of the border together write
    // every pixel.
    const auto pixels = std::make_unique_for_overwrite<uint32_t[]>(size_t(bin.w) * size_t(bin.h));
    auto getRow = [&](int y) { return pixels.get() + size_t(y) * size_t(bin.w); };
    copyBlocks(picture.colors.data(), picture.grid, reinterpret_cast<uint8_t *>(pixels.get()),
               *BlockGrid::of(_format.color, bin.w, bin.h), border, border);
    for (int y = border; y < bin.h - border; ++y) {
        const std::span inner(getRow(y) + border, size_t(picture.content.w));
        // Has to precede the border, which repeats the finished colors.
        if (!picture.premultiplied) premultiply(inner);
        std::fill_n(getRow(y), border, inner.front());
        std::fill_n(getRow(y + 1) - border, border, inner.back());
    }
    // Comes after the sides, so that the copied rows bring the corners along. With a border of 2
    // and a height of 34, row 2 goes to rows 0 and 1, and row 31 to rows 33 and 32.
    for (int y = 0; y < border; ++y) {
        std::copy_n(getRow(border), bin.w, getRow(y));
        std::copy_n(getRow(bin.h - border - 1), bin.w, getRow(bin.h - 1 - y));
    }
    _texture->updateWithData(pixels.get(), bin.x, bin.y, bin.w, bin.h);
}

void PackingTexture::copyCompressed(const PackedPicture &picture, const BinRect &bin) {
    // From pixels to blocks: with blocks of 4, x = 40 is column 10, and a border of 1 puts the
    // picture at column 11.
    const int column = bin.x / _grid.blockWidth, row = bin.y / _grid.blockHeight, border = picture.borderBlocks;
    // The border may still contain blocks of another picture.
    if (border) clearBlocks(_colorBlocks, {column, row, bin.w / _grid.blockWidth, bin.h / _grid.blockHeight});
    copyBlocks(picture.colors.data(), picture.grid, _colorBlocks.data(), _grid, column + border, row + border);
    _dirty = true;

    if (_format.alpha.IsCompressed()) {
        // Needs no border offset, because pictures with their own alpha come from block files,
        // whose border is part of the blocks.
        copyBlocks(picture.alpha.data(), picture.grid, _alphaBlocks.data(), _grid, column, row);
    } else if (Texture2D *alpha = _texture->getSeparateAlphaTexture()) {
        // Without this, a picture that lacks alpha would show the alpha of whatever occupied the
        // space before.
        const std::vector<uint8_t> opaque(picture.format.alpha ? 0 : size_t(bin.w) * size_t(bin.h), 255);
        alpha->updateWithData(picture.format.alpha ? picture.alpha.data() : opaque.data(), bin.x, bin.y, bin.w, bin.h);
    }
}

void PackingTexture::flush() {
    // Clears the flag at once, so further calls cost nothing until the next compressed picture.
    // Plain pixels never set it.
    if (!std::exchange(_dirty, false)) return;
    auto upload = [](Texture2D *texture, const std::vector<uint8_t> &blocks) {
        // An alpha without a copy has been uploaded already.
        if (texture && !blocks.empty())
            texture->updateWithData(blocks.data(), 0, 0, texture->getPixelsWide(), texture->getPixelsHigh());
    };
    upload(_texture, _colorBlocks);
    upload(_texture->getSeparateAlphaTexture(), _alphaBlocks);
}

} // namespace cocos2d
