/*
 * Reads and writes files that hold one level of compressed blocks, and turns them into pyramids.
 * Load and Create check a region and formats first, then let the constructor compute where color
 * and alpha lie, and finally set the file's bytes, from which all getters read. Blocks are in
 * plain rows in the file, while PVRTC surfaces order them by TwiddledIndex: WriteBlocks undoes
 * that order, and ExpandBlocks restores it on a square.
 */
#include "engine/kvimage/ImageCompBlks.h"

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"
#include "engine/common/RoundUp.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/GLNumbers.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/LevelWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/TwiddledIndex.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace kivo::image {

namespace {

// The file, little-endian:
//   0 "CompBlks"
//   8 color format, as OpenGL's internal format (4)    older files: a code of their own (4)
//  12 alpha format (4)                                              content width, height (4 each)
//  16 the region's six numbers (2 each)                          20 blocks
//  28 blocks, alpha
constexpr std::string_view kMagic = "CompBlks";
// The sums of the fields above: 8 + 4 + 4 + 6 * 2, and 8 + 4 + 4 + 4.
constexpr uint32_t kHeaderSize = 28, kOldHeaderSize = 20;

// Indexed by the old code minus kFirstOldCode, so the order is part of the file format: 10 is the
// first entry and 14 the last. These codes can't be confused with OpenGL's, which start at 0x83F0
// in FormatTables.cpp.
constexpr PixelFormat kOldFormats[] = {PF_PVRTC_4bpp_RGB, PF_PVRTC_4bpp_RGBA, PF_PVRTC_2bpp_RGB, PF_PVRTC_2bpp_RGBA,
                                       PF_ETC1};
constexpr uint32_t kFirstOldCode = 10;

// Limit for PVRTC images, which are extended to a square. Without it, a narrow strip could become huge.
constexpr uint32_t kMaxSquareSide = 16384;

// Relies on the PVRTC types being consecutive in CompressionType.
bool IsPVRTC(PixelFormat format) {
    CompressionType type = format.GetCompressionType();
    return type >= CompressionType::PVRTC_2bpp_RGB && type <= CompressionType::PVRTC_4bpp_RGBA;
}

// Must pass before an ImageCompBlks is constructed, as the constructor divides by the block size.
// A width of 0 is refused first, because IsBlockAligned divides by it too.
bool HasWholeBlocks(const CompBlksRegion &region, PixelFormat format) {
    uint32_t blockWidth, blockHeight;
    format.GetBlockSize(blockWidth, blockHeight);
    if (!blockWidth)
        ImageLogError("Can't determine compress format block dimension!");
    else if (!region.IsBlockAligned(blockWidth, blockHeight))
        ImageLogError("CmpBlks size must be integer multiple of compress format block size");
    else
        return true;
    return false;
}

// Older files only store the size of the content. It has a border of one block.
CompBlksRegion RegionOfOldFile(PixelFormat format, uint16_t width, uint16_t height) {
    uint32_t blockWidth, blockHeight;
    format.GetBlockSize(blockWidth, blockHeight);
    // A width of 101 with blocks of 4 gives (26 + 2) * 4 = 112: one block of border on each side,
    // and 3 pixels to fill the last content block. If the result exceeds 16 bits, it wraps to a
    // small number, which IsConsistent then refuses.
    auto withBorder = [](uint32_t content, uint32_t block) {
        return uint16_t((common::DivideUp(content, block) + 2) * block);
    };
    return {withBorder(width, blockWidth), withBorder(height, blockHeight), width, height, uint16_t(blockWidth),
            uint16_t(blockHeight)};
}

} // namespace

// The sums are computed as int, so they can't wrap at 16 bits. The region may be larger than
// content and borders together, which block alignment often requires.
bool CompBlksRegion::IsConsistent() const {
    return width >= contentWidth + 2 * borderX && height >= contentHeight + 2 * borderY;
}

bool CompBlksRegion::IsBlockAligned(uint32_t blockWidth, uint32_t blockHeight) const {
    return width % blockWidth == 0 && height % blockHeight == 0;
}

// Computes the layout without checking anything. For 128x64 pixels in 4x4 blocks of 8 bytes, color
// has 32 * 16 * 8 = 4096 bytes. With PF_A8 alpha of 8192 bytes and the new header, alpha starts at
// 4124 and the total is 12316.
ImageCompBlks::ImageCompBlks(const CompBlksRegion &region, PixelFormat colorFormat, PixelFormat alphaFormat,
                             uint32_t headerSize)
    : region_(region), colorFormat_(colorFormat), alphaFormat_(alphaFormat) {
    uint32_t blockWidth, blockHeight;
    colorFormat.GetBlockSize(blockWidth, blockHeight);
    blocksX_ = region.width / blockWidth;
    blocksY_ = region.height / blockHeight;
    colorOffset_ = headerSize;
    // Two planes of the largest region can exceed 32 bits. The 64-bit total keeps the comparison
    // with the file size in Load correct, and that comparison also ensures that alphaOffset_ below
    // fits.
    uint64_t colorSize = uint64_t(colorFormat.GetBytesPerBlock()) * blocksX_ * blocksY_;
    uint64_t alphaSize = !alphaFormat                 ? 0
                         : alphaFormat == colorFormat ? colorSize
                                                      : uint64_t(region.width) * region.height;
    alphaOffset_ = uint32_t(headerSize + colorSize);
    totalSize_ = headerSize + colorSize + alphaSize;
}

std::shared_ptr<ImageCompBlks> ImageCompBlks::Load(SharedBytes data, uint32_t size) {
    // This covers all header reads below. It refuses no complete older file, despite their shorter
    // header: even without content, the border takes 2x2 blocks of 8 bytes, which makes 52 bytes.
    if (size < kHeaderSize) return nullptr;
    common::ByteReader reader(data.get(), size);
    if (reader.ReadText(kMagic.size()) != kMagic) {
        ImageLogError("Invalid CompBlks Format");
        return nullptr;
    }
    uint32_t colorCode = reader.Read<uint32_t>(), alphaCode = reader.Read<uint32_t>();
    // Codes below 10 wrap to huge numbers, so one comparison tests both ends of the range.
    bool isOld = colorCode - kFirstOldCode < std::size(kOldFormats);
    PixelFormat color = isOld ? kOldFormats[colorCode - kFirstOldCode] : FromGLInternalFormat(colorCode);
    if (!color.IsCompressed()) {
        ImageLogError("CompBlks container only support compressed pixel format");
        return nullptr;
    }
    PixelFormat alpha;
    CompBlksRegion region;
    if (isOld) {
        // In older files, the number just read as alphaCode is the content width. They have no
        // alpha image, so `alpha` stays empty.
        uint32_t contentHeight = reader.Read<uint32_t>();
        region = RegionOfOldFile(color, uint16_t(alphaCode), uint16_t(contentHeight));
    } else {
        // Zero means no alpha image. Any other code that is neither the color's nor Alpha8 leaves
        // `alpha` empty and is refused next.
        if (alphaCode) alpha = alphaCode == colorCode ? color : alphaCode == gl::Alpha8 ? PF_A8 : PixelFormat();
        if (alphaCode && !alpha) {
            ImageLogError("CompBlks container with separate alpha format must be A8 or of the same compress format as "
                          "rgb component");
            return nullptr;
        }
        // The same order as in Create, which writes these fields.
        for (uint16_t *field : {&region.width, &region.height, &region.contentWidth, &region.contentHeight,
                                &region.borderX, &region.borderY})
            reader.Read(*field);
    }
    if (!region.IsConsistent()) {
        ImageLogError("CmpBlks size unmatch");
        return nullptr;
    }
    if (!HasWholeBlocks(region, color)) return nullptr;
    std::shared_ptr<ImageCompBlks> image(new ImageCompBlks(region, color, alpha, isOld ? kOldHeaderSize : kHeaderSize));
    bool isEmpty = !region.width || !region.height;
    // Bytes after the last block are tolerated. The square is checked here, before GetPyramid
    // allocates it: a PVRTC region of 16x32768 would need a side of 32768 and is refused.
    if (isEmpty || image->totalSize_ > size || (IsPVRTC(color) && image->GetSquareSide() > kMaxSquareSide)) {
        ImageLogError("Invalid CompBlks format, Size not match!");
        return nullptr;
    }
    image->data_ = std::move(data);
    return image;
}

std::shared_ptr<ImageCompBlks> ImageCompBlks::Create(const std::shared_ptr<Surface> &color,
                                                     const std::shared_ptr<Surface> &alpha,
                                                     const CompBlksRegion &region) {
    auto refuse = [](const char *reason) {
        ImageLogError("%s", reason);
        return nullptr;
    };
    if (!region.IsConsistent()) return refuse("CompBlks size unmatch");
    // A null `color` gives an empty format, which is refused below before `color` is used.
    PixelFormat format = color ? color->GetPixelFormat() : PixelFormat();
    uint32_t colorCode = ToGLInternalFormat(format);
    if (!format.IsCompressed() || !colorCode)
        return refuse("Only surface of compress pixel format can be converted to ImageCompBlks");
    PixelFormat alphaFormat = alpha ? alpha->GetPixelFormat() : PixelFormat();
    if (alpha && alphaFormat != PF_A8 && alphaFormat != format)
        return refuse("Alpha surface format must be A8 or of the same as color component");
    if (alpha && (alpha->GetWidth() != color->GetWidth() || alpha->GetHeight() != color->GetHeight()))
        return refuse("Alpha surface must be of the same size as color surface");
    if (!HasWholeBlocks(region, format)) return nullptr;
    // Alpha has the size of the color surface at this point, so this covers both.
    if (region.width > color->GetWidth() || region.height > color->GetHeight())
        return refuse("CmpBlks size must not exceed surface size");
    if (IsPVRTC(format) && !color->IsPowerOfTwo()) return refuse("Sides of a PVRTC surface must be powers of two");

    std::shared_ptr<ImageCompBlks> image(new ImageCompBlks(region, format, alphaFormat, kHeaderSize));
    common::ByteWriter file;
    file.WriteText(kMagic);
    file.Write<uint32_t>(colorCode);
    file.Write<uint32_t>(!alpha ? 0 : alphaFormat == format ? colorCode : gl::Alpha8);
    for (uint16_t value :
         {region.width, region.height, region.contentWidth, region.contentHeight, region.borderX, region.borderY})
        file.Write<uint16_t>(value);
    // Color must come first and alpha directly after it, since the constructor has already fixed
    // both offsets.
    image->WriteBlocks(file, *color->GetData());
    if (alpha && alphaFormat == format) image->WriteBlocks(file, *alpha->GetData());
    // PF_A8 rows may be padded in the surface, so they are copied one by one without the rest of
    // the pitch.
    if (alpha && alphaFormat != format)
        for (size_t y = 0; y < region.height; ++y)
            file.WriteBytes(alpha->GetData()->GetData() + y * alpha->GetData()->GetPitch(), region.width);
    uint32_t size;
    image->data_ = FinishFile(file, size);
    return image->data_ ? image : nullptr;
}

// Copies the top left blocks of the region. Positions in the source depend on its full size, not
// on the region's: with 64 columns, column 3 of row 2 is block 2 * 64 + 3 = 131. Surfaces below
// the compression's minimum size still store blocks for that minimum, hence the std::max.
void ImageCompBlks::WriteBlocks(common::ByteWriter &file, const SurfaceData &source) const {
    uint32_t blockWidth, blockHeight, bytes = colorFormat_.GetBytesPerBlock();
    colorFormat_.GetBlockSize(blockWidth, blockHeight);
    uint32_t minWidth, minHeight;
    PixelFormat::GetMinimumSize(colorFormat_.GetCompressionType(), minWidth, minHeight);
    uint32_t columns = common::DivideUp(std::max(source.GetWidth(), minWidth), blockWidth);
    uint32_t rows = common::DivideUp(std::max(source.GetHeight(), minHeight), blockHeight);
    bool twiddled = IsPVRTC(colorFormat_);
    for (uint32_t row = 0; row < blocksY_; ++row)
        for (uint32_t column = 0; column < blocksX_; ++column) {
            size_t index = twiddled ? TwiddledIndex(column, row, columns, rows) : size_t(row) * columns + column;
            file.WriteBytes(source.GetData() + index * bytes, bytes);
        }
}

// The result shares the image's memory. For a loaded file, the size leaves out any bytes after the
// last block, and an older file keeps its old header.
SharedBytes ImageCompBlks::GetFile(uint32_t &size) const {
    size = uint32_t(totalSize_);
    return data_;
}

std::shared_ptr<Pyramid> ImageCompBlks::GetPyramid(bool alpha) const {
    if (alpha && !alphaFormat_) return nullptr;
    PixelFormat format = alpha ? alphaFormat_ : colorFormat_;
    uint32_t offset = alpha ? alphaOffset_ : colorOffset_, side = GetSquareSide();
    std::shared_ptr<SurfaceData> data;
    // PVRTC is rebuilt even if the region is already a square, because the file's row order isn't
    // the order of a surface.
    if (IsPVRTC(format))
        data = ExpandBlocks(offset, side);
    else if (IsPVRTC(colorFormat_) && (side != region_.width || side != region_.height))
        data = ExpandAlpha(side);
    else
        data = SurfaceDataSharedMemory::Create(data_, offset, format, region_.width, region_.height, 0);
    return data ? Pyramid::Create(std::make_shared<Surface>(std::move(data)), false) : nullptr;
}

// A region of 100x60 gives max(128, 64), so 128, unless the compression's minimum is larger.
uint32_t ImageCompBlks::GetSquareSide() const {
    uint32_t minWidth, minHeight;
    PixelFormat::GetMinimumSize(colorFormat_.GetCompressionType(), minWidth, minHeight);
    return std::max(
        {std::bit_ceil(uint32_t(region_.width)), std::bit_ceil(uint32_t(region_.height)), minWidth, minHeight});
}

std::shared_ptr<SurfaceData> ImageCompBlks::ExpandBlocks(uint32_t offset, uint32_t side) const {
    uint32_t blockWidth, blockHeight, bytes;
    colorFormat_.GetBlockSize(blockWidth, blockHeight);
    // Also sets `bytes`, the block size that the copies below depend on.
    const uint8_t *plain = PixelFormat::GetDummyBlock(colorFormat_.GetCompressionType(), bytes);
    uint32_t columns = side / blockWidth, rows = side / blockHeight;
    // The new memory is uninitialized; the loops fill it by writing one block for each position of
    // the square.
    SharedBytes blocks(new uint8_t[colorFormat_.GetDataSize(side, side, 0)]);
    for (uint32_t row = 0; row < rows; ++row)
        for (uint32_t column = 0; column < columns; ++column) {
            // The image stays in the top left corner. With 4x4 blocks, a region of 96x64 fills
            // 24x16 of the 32x32 blocks, and the others become plain.
            bool stored = row < blocksY_ && column < blocksX_;
            const uint8_t *block = stored ? data_.get() + offset + (size_t(row) * blocksX_ + column) * bytes : plain;
            std::memcpy(blocks.get() + size_t(TwiddledIndex(column, row, columns, rows)) * bytes, block, bytes);
        }
    return SurfaceDataSharedMemory::Create(std::move(blocks), 0, colorFormat_, side, side, 0);
}

std::shared_ptr<SurfaceData> ImageCompBlks::ExpandAlpha(uint32_t side) const {
    std::shared_ptr<SurfaceData> plane = SurfaceDataBitmap::Create(side, side, alphaFormat_, 0);
    // Makes the added area opaque.
    std::fill_n(plane->GetData(), plane->GetSize(), uint8_t(255));
    // Rows are `side` bytes apart in the plane but region_.width bytes apart in the file, so they
    // can't be copied in one go.
    for (size_t y = 0; y < region_.height; ++y)
        std::memcpy(plane->GetData() + y * side, data_.get() + alphaOffset_ + y * region_.width, region_.width);
    return plane;
}

} // namespace kivo::image
