/*
 * Decodes cursor files into frames of 32-bit pixels, top row first. A plain file is a list of
 * images, from which one is picked and decoded. An animation is first collected chunk by chunk,
 * each picture being such a list itself, and then laid out step by step with its timing. Unusable
 * input gives an empty optional inside and an empty vector at the end.
 */
#include "engine/toolkit/CursorFile.h"

#include "engine/common/ByteReader.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace kivo::toolkit {

namespace {

using common::ByteReader;
using platform::CursorFrame;

constexpr int kWantedSize = 32; // pixels; if there are several images, the closest one is used
constexpr int kMaxSize = 256;
// Limits pictures, order and lengths alike, so that a huge chunk cannot demand a huge allocation.
constexpr size_t kMaxSteps = 256; // of an animation

// --- One image: header, palette, color rows, then mask rows. The bottom row comes first, and each is padded to 32
// bits.

struct BitmapHeader {
    static constexpr uint32_t kSize = 40;

    int width = 0;
    int height = 0; // half of what the file says: it counts the mask too
    int bits = 0;   // per pixel: 1, 4, 8, 24 or 32
    uint32_t colors = 0;
};

// Leaves the reader just behind the 40 bytes of the header, where the palette or the color rows
// start. A PNG image already fails at the first number.
std::optional<BitmapHeader> ReadBitmapHeader(ByteReader &reader) {
    BitmapHeader header;
    if (reader.Read<uint32_t>() != BitmapHeader::kSize) return std::nullopt;
    header.width = reader.Read<int32_t>();
    header.height = reader.Read<int32_t>() / 2;
    reader.Skip(2); // planes
    header.bits = reader.Read<uint16_t>();
    uint32_t compression = reader.Read<uint32_t>();
    reader.Skip(12); // bytes, resolution
    header.colors = reader.Read<uint32_t>();
    reader.Skip(4); // number of important colors
    constexpr int known[] = {1, 4, 8, 24, 32};
    // A negative height, which marks a bitmap stored from the top down, is rejected too. The size
    // limits also keep the products in RowBytes small.
    bool usable = reader.Ok() && compression == 0 && header.width > 0 && header.width <= kMaxSize &&
                  header.height > 0 && header.height <= kMaxSize &&
                  std::find(std::begin(known), std::end(known), header.bits) != std::end(known);
    if (!usable) return std::nullopt;
    // Above 8 bits, pixels hold their colors themselves, so the color rows are expected right
    // after the header. Below, 0 stands for a full palette: 256 colors for 8 bits.
    if (header.bits > 8)
        header.colors = 0;
    else if (!header.colors)
        header.colors = 1u << header.bits;
    return header;
}

// Rounds up to whole groups of 32 bits: 33 pixels of 1 bit take (33 + 31) / 32 = 2 groups, or 8
// bytes.
size_t RowBytes(int width, int bits) { return static_cast<size_t>((width * bits + 31) / 32) * 4; }

// For example, pixel 3 at 4 bits starts at bit 12: byte 1, shifted by 8 - 4 - 4 = 0, which is its
// lower half.
uint32_t PixelAt(std::span<const uint8_t> row, int x, int bits) {
    auto at = static_cast<size_t>(x) * static_cast<size_t>(bits);
    const uint8_t *bytes = &row[at / 8];
    switch (bits) {
    case 24:
        return bytes[0] | uint32_t{bytes[1]} << 8 | uint32_t{bytes[2]} << 16;
    case 32:
        return common::LoadNumber<uint32_t>(bytes);
    default:
        return *bytes >> (8 - bits - static_cast<int>(at % 8)) & ((1u << bits) - 1); // left pixels have higher bits
    }
}

std::optional<CursorFrame> ReadBitmap(ByteReader reader) {
    auto header = ReadBitmapHeader(reader);
    if (!header) return std::nullopt;
    // The count comes unchecked from the file, so it is widened before the multiplication, which
    // could wrap around in 32 bits.
    ByteReader palette(reader.ReadBytes(uint64_t{header->colors} * 4));
    std::vector<uint32_t> colors(palette.Size() / 4);
    // Clearing the top byte keeps palette images from counting as images with alpha below.
    for (uint32_t &color : colors) color = palette.Read<uint32_t>() & 0xFFFFFF;

    size_t colorRow = RowBytes(header->width, header->bits);
    size_t maskRow = RowBytes(header->width, 1);
    auto rows = static_cast<size_t>(header->height);
    auto colorRows = reader.ReadBytes(rows * colorRow);
    auto maskRows = reader.ReadBytes(rows * maskRow);
    // Must come before the loops: they take subspans, which do not check their range.
    if (!reader.Ok()) return std::nullopt;

    CursorFrame frame{.width = header->width, .height = header->height};
    frame.pixels.reserve(rows * static_cast<size_t>(header->width));
    bool hasAlpha = false;
    // Counts down because the bottom row is stored first, while the frame starts with the top row.
    for (size_t row = rows; row-- > 0;)
        for (int x = 0; x < header->width; ++x) {
            uint32_t pixel = PixelAt(colorRows.subspan(row * colorRow, colorRow), x, header->bits);
            // An index beyond a short palette gives black.
            if (header->bits <= 8) pixel = pixel < colors.size() ? colors[pixel] : 0;
            hasAlpha |= pixel >> 24 != 0;
            frame.pixels.push_back(pixel);
        }
    // Only 32-bit images can get here with alpha, and then the mask is ignored. If all their top
    // bytes are 0, the mask decides as for other formats.
    if (hasAlpha) return frame;

    // Where the mask is set, black pixels are transparent. All other colors would invert the screen, which is not
    // possible here, so these pixels become black.
    auto pixel = frame.pixels.begin();
    // Same order of rows as above, so `pixel` stays in step with the mask.
    for (size_t row = rows; row-- > 0;)
        for (int x = 0; x < header->width; ++x, ++pixel) {
            bool masked = PixelAt(maskRows.subspan(row * maskRow, maskRow), x, 1);
            if (!masked)
                *pixel |= 0xFF000000;
            else
                *pixel = *pixel ? 0xFF000000 : 0;
        }
    return frame;
}

// --- .cur and .ico: a list of images in several sizes

struct Entry {
    int width = 0;
    int hotX = 0;
    int hotY = 0;
    uint32_t size = 0;
    uint32_t offset = 0;
};

// Offsets in the list count from the start of `file`, so a picture in an animation must come as a
// reader of its own chunk.
std::optional<CursorFrame> ReadPictureList(ByteReader file) {
    file.Skip(2);
    bool isCursor = file.Read<uint16_t>() == 2;
    std::optional<Entry> best;
    for (int left = file.Read<uint16_t>(); left > 0; --left) {
        Entry entry;
        entry.width = file.Read<uint8_t>();
        // A byte cannot hold 256, so the format stores 0 for it.
        if (!entry.width) entry.width = 256;
        file.Skip(3);
        entry.hotX = file.Read<uint16_t>(); // an icon has planes and bits here
        entry.hotY = file.Read<uint16_t>();
        file.Read(entry.size);
        if (!file.Read(entry.offset)) return std::nullopt;
        auto distance = [](const Entry &of) { return std::abs(of.width - kWantedSize); };
        // On a tie the earlier entry stays: of widths 16 and 48, both 16 away from 32, the first
        // one listed wins.
        if (!best || distance(entry) < distance(*best)) best = entry;
    }
    if (!best) return std::nullopt;
    auto frame = ReadBitmap(file.Part(best->offset, best->size));
    if (frame && isCursor) {
        // Limited by the size of the decoded bitmap, not by the list's, so that the hot spot lies
        // inside the image.
        frame->hotX = std::min(best->hotX, frame->width - 1);
        frame->hotY = std::min(best->hotY, frame->height - 1);
    }
    return frame;
}

// --- .ani: a RIFF file of such lists

uint32_t ToMilliseconds(uint32_t sixtieths) { return std::min(sixtieths, 3600u) * 1000 / 60; }

struct Animation {
    std::vector<CursorFrame> pictures;
    std::vector<uint32_t> order;   // empty: one after the other
    std::vector<uint32_t> lengths; // of each step, in sixtieths of a second; empty: all alike
    uint32_t length = 0;
};

std::vector<uint32_t> ReadNumbers(ByteReader chunk) {
    // Bytes after the last whole number are ignored: 10 bytes give 2 numbers.
    std::vector<uint32_t> numbers(std::min(chunk.Size() / 4, kMaxSteps));
    for (uint32_t &number : numbers) chunk.Read(number);
    return numbers;
}

void ReadChunk(std::string_view name, ByteReader chunk, Animation &animation) {
    if (name == "anih") {
        // What follows is the length for steps that have none of their own.
        chunk.Skip(28);
        chunk.Read(animation.length);
    } else if (name == "seq ") {
        animation.order = ReadNumbers(chunk);
    } else if (name == "rate") {
        animation.lengths = ReadNumbers(chunk);
    } else if (name == "icon" && animation.pictures.size() < kMaxSteps) {
        // An unreadable picture still takes its place as an empty frame. Otherwise the indices in
        // `order` would point to the wrong pictures.
        animation.pictures.push_back(ReadPictureList(chunk).value_or(CursorFrame{}));
    }
}

// Flattens the file: the pictures inside the "fram" list are handled by the same loop as the
// chunks around it. Chunks with other names are skipped.
Animation ReadChunks(ByteReader chunks) {
    Animation animation;
    while (chunks.Remaining() >= 8) {
        std::string_view name = chunks.ReadText(4);
        uint32_t size = chunks.Read<uint32_t>();
        ByteReader chunk = chunks.Part(chunks.Position(), size);
        if (!chunk.Ok()) break; // the file is cut off: use what came before
        bool pictures = name == "LIST" && chunk.ReadText(4) == "fram";
        if (!pictures) ReadChunk(name, chunk, animation);
        // For the list, only its type is skipped. Other chunks are padded to an even size, so one
        // of 5 bytes takes 6.
        chunks.Skip(pictures ? 4 : uint64_t{size} + size % 2); // continue with the chunks inside the list
    }
    return animation;
}

std::vector<CursorFrame> ReadAnimation(ByteReader chunks) {
    Animation animation = ReadChunks(chunks);
    size_t steps = animation.order.empty() ? animation.pictures.size() : animation.order.size();
    std::vector<CursorFrame> frames;
    for (size_t step = 0; step < steps; ++step) {
        // `order` may show a picture several times or not at all.
        size_t index = animation.order.empty() ? step : animation.order[step];
        // One bad step discards the whole animation, but a bad picture that no step uses does no
        // harm.
        if (index >= animation.pictures.size() || animation.pictures[index].pixels.empty()) return {};
        frames.push_back(animation.pictures[index]);
        // Lengths belong to steps, not pictures, so a repeated picture can stay for a different
        // time at each showing.
        uint32_t length = step < animation.lengths.size() ? animation.lengths[step] : animation.length;
        // 10 sixtieths become 166 ms. Lengths are capped at a minute, which also keeps the
        // multiplication by 1000 within 32 bits.
        frames.back().milliseconds = ToMilliseconds(length);
    }
    return frames;
}

} // namespace

std::vector<CursorFrame> ReadCursorFile(std::span<const uint8_t> file) {
    ByteReader reader(file);
    if (reader.ReadText(4) == "RIFF") {
        reader.Skip(4);
        return reader.ReadText(4) == "ACON" ? ReadAnimation(ByteReader(reader.ReadBytes(reader.Remaining())))
                                            : std::vector<CursorFrame>();
    }
    // Starts again with a new reader, because the first one has already consumed four bytes of the
    // list.
    auto picture = ReadPictureList(ByteReader(file));
    return picture ? std::vector{std::move(*picture)} : std::vector<CursorFrame>();
}

} // namespace kivo::toolkit
