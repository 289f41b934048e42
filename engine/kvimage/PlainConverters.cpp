/*
 * Converts surfaces between uncompressed pixel layouts by running a small rule over each pixel. A
 * converter names the source and target pixel types and hands a lambda to ForEachPixel, which
 * creates the result, steps through both images by their own pitch and returns null if no bitmap
 * can be created. FromBits does the same for sources with eight pixels in a byte, while
 * ConvertReinterpret keeps the bytes and changes the format. The pixel types decide how many bytes
 * are read and written, so the caller must pick a converter that fits both formats.
 */
#include "engine/common/memory/Pooled.h"
#include "engine/kvimage/Converters.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/math3d/ColorChannels.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace kivo::image {

namespace {

// Holds raw bytes, so it has no padding and its size is the stride in a row: exactly three bytes
// for Pixel<3>.
template <size_t size>
struct Pixel {
    uint8_t bytes[size];
};

// Converts each pixel with `rule`. The loops are fast because the compiler knows the sizes of the pixels.
template <class Source, class Target, class Rule>
std::shared_ptr<SurfaceData> ForEachPixel(const SurfaceData &source, PixelFormat target, Rule rule) {
    uint32_t width = source.GetWidth(), height = source.GetHeight();
    std::shared_ptr<SurfaceData> result = SurfaceDataBitmap::Create(width, height, target, 2);
    if (!result) return nullptr;
    for (size_t y = 0; y < height; ++y) {
        // The result is a new bitmap that does not overlap the source, which __restrict relies on.
        const uint8_t *__restrict from = source.GetData() + y * source.GetPitch();
        uint8_t *__restrict to = result->GetData() + y * result->GetPitch();
        for (size_t x = 0; x < width; ++x) {
            Source pixel;
            // A row of bytes need not be aligned for uint16_t or uint32_t, and reading it through
            // such a pointer would break the aliasing rules.
            std::memcpy(&pixel, from + x * sizeof pixel, sizeof pixel);
            Target converted = rule(pixel);
            std::memcpy(to + x * sizeof converted, &converted, sizeof converted);
        }
    }
    return result;
}

uint8_t HighByte(uint16_t value) { return uint8_t(value >> 8); }
// Flipping the sign bit moves the signed range to the unsigned one before the low byte is cut off:
// -32768 (0x8000) becomes 0, 0 becomes 128 and 32767 (0x7FFF) becomes 255.
uint8_t SignedHighByte(uint16_t value) { return uint8_t((value ^ 0x8000) >> 8); }

// Fills the third channel with 255, since the source has just two: with HighByte, 0x1234 and
// 0xABCD become 0x12, 0xAB, 0xFF.
template <class Channels>
std::shared_ptr<SurfaceData> TwoToThree(const SurfaceData &source, PixelFormat target, Channels toByte) {
    return ForEachPixel<std::array<uint16_t, 2>, Pixel<3>>(source, target, [toByte](auto s) {
        return Pixel<3>{toByte(s[0]), toByte(s[1]), 255};
    });
}

// Creates rows without padding.
template <class Target>
std::shared_ptr<SurfaceData> FromBits(const SurfaceData &source, PixelFormat target, Target clear, Target set) {
    uint32_t width = source.GetWidth(), height = source.GetHeight();
    std::shared_ptr<SurfaceData> result = SurfaceDataBitmap::Create(width, height, target, 0);
    if (!result) return nullptr;
    for (size_t y = 0; y < height; ++y) {
        const uint8_t *from = source.GetData() + y * source.GetPitch();
        uint8_t *to = result->GetData() + y * result->GetPitch();
        for (size_t x = 0; x < width; ++x) {
            // The leftmost pixel is the highest bit of a byte: x = 10 reads byte 1 and shifts it
            // right by 7 - 2 = 5, which leaves that bit at the bottom for the mask.
            Target pixel = from[x / 8] >> (7 - x % 8) & 1 ? set : clear;
            std::memcpy(to + x * sizeof pixel, &pixel, sizeof pixel);
        }
    }
    return result;
}

} // namespace

std::shared_ptr<SurfaceData> ConvertMSBAlpha(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<3>, Pixel<4>>(source, target, [](Pixel<3> s) {
        return Pixel<4>{s.bytes[0], s.bytes[1], s.bytes[2], 255};
    });
}

std::shared_ptr<SurfaceData> ConvertOpaque(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<4>, Pixel<4>>(source, target, [](Pixel<4> s) {
        return Pixel<4>{s.bytes[0], s.bytes[1], s.bytes[2], 255};
    });
}

std::shared_ptr<SurfaceData> ConvertStripMSBAlpha(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<4>, Pixel<3>>(source, target, [](Pixel<4> s) {
        return Pixel<3>{s.bytes[0], s.bytes[1], s.bytes[2]};
    });
}

std::shared_ptr<SurfaceData> ConvertSwapChannel24(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<3>, Pixel<3>>(source, target, [](Pixel<3> s) {
        return Pixel<3>{s.bytes[2], s.bytes[1], s.bytes[0]};
    });
}

std::shared_ptr<SurfaceData> ConvertSwapChannel32(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint32_t, uint32_t>(source, target, [](uint32_t s) { return math3d::SwapRedAndBlue(s); });
}

// Reverses the four bytes: 0x11223344 becomes 0x44332211. The masks remove the neighbors that the
// 8-bit shifts bring along.
std::shared_ptr<SurfaceData> ConvertRevert8888(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint32_t, uint32_t>(
        source, target, [](uint32_t s) { return s >> 24 | (s >> 8 & 0xFF00) | (s << 8 & 0xFF0000) | s << 24; });
}

// The product repeats the byte in all four positions without a carry: 0x7F becomes 0x7F7F7F7F.
std::shared_ptr<SurfaceData> Convert8To8888(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint8_t, uint32_t>(source, target, [](uint8_t s) { return s * 0x01010101u; });
}

std::shared_ptr<SurfaceData> ConvertGreyTo8888(const SurfaceData &source, PixelFormat target) {
    // Unlike Convert8To8888, this fixes the top byte at 255: 0x80 becomes 0xFF808080.
    const auto show = [](uint8_t grey) { return 0xFF000000u | grey * 0x010101u; };
    if (source.GetPixelFormat() == PF_L8) return ForEachPixel<uint8_t, uint32_t>(source, target, show);
    // Any format but PF_L8 is read as 16 bits per pixel.
    return ForEachPixel<uint16_t, uint32_t>(source, target, [show](uint16_t s) { return show(HighByte(s)); });
}

// Reverses the four nibbles: 0x1234 becomes 0x4321. The shifts work on int, so the cast must drop
// what s << 12 pushes above bit 15.
std::shared_ptr<SurfaceData> ConvertRevert4444(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint16_t>(
        source, target, [](uint16_t s) { return uint16_t(s << 12 | (s << 4 & 0xF00) | (s >> 4 & 0xF0) | s >> 12); });
}

// Rotates left by four bits, 0x1234 to 0x2341, so the other channels keep their order.
// ConvertAlphaToTop undoes this.
std::shared_ptr<SurfaceData> ConvertAlphaToBottom(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint16_t>(source, target, [](uint16_t s) { return uint16_t(s << 4 | s >> 12); });
}

std::shared_ptr<SurfaceData> ConvertAlphaToTop(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint16_t>(source, target, [](uint16_t s) { return uint16_t(s >> 4 | s << 12); });
}

std::shared_ptr<SurfaceData> ConvertAlphaBitToTop(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint16_t>(source, target, [](uint16_t s) { return uint16_t(s >> 1 | s << 15); });
}

std::shared_ptr<SurfaceData> Convert1555To8888(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint32_t>(source, target, [](uint32_t s) {
        // Each 5-bit channel lands in the upper bits of its byte and leaves the lower three zero,
        // so 31 becomes 248. The single top bit becomes 0 or 255.
        return (s & 0x8000 ? 0xFF000000 : 0) | (s & 0x7C00) << 9 | (s & 0x3E0) << 6 | (s & 0x1F) << 3;
    });
}

std::shared_ptr<SurfaceData> Convert4444To8888(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint32_t>(source, target, [](uint32_t s) {
        return (s & 0xF000) << 16 | (s & 0xF00) << 12 | (s & 0xF0) << 8 | (s & 0xF) << 4;
    });
}

std::shared_ptr<SurfaceData> Convert565To888(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, Pixel<3>>(source, target, [](uint16_t s) {
        // The lowest five bits go to the first byte, so 0xF800 becomes 0, 0, 0xF8. The masks clear
        // bits of the neighboring channel, and the cast does so for s << 3.
        return Pixel<3>{uint8_t(s << 3), uint8_t(s >> 3 & 0xFC), uint8_t(s >> 8 & 0xF8)};
    });
}

std::shared_ptr<SurfaceData> ConvertShortToUbyte(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint8_t>(source, target, HighByte);
}

std::shared_ptr<SurfaceData> ConvertSignedShortToUbyte(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<uint16_t, uint8_t>(source, target, SignedHighByte);
}

std::shared_ptr<SurfaceData> Convert2ShortTo3Ubyte(const SurfaceData &source, PixelFormat target) {
    return TwoToThree(source, target, HighByte);
}

std::shared_ptr<SurfaceData> Convert2SignedShortTo3Ubyte(const SurfaceData &source, PixelFormat target) {
    return TwoToThree(source, target, SignedHighByte);
}

std::shared_ptr<SurfaceData> Convert3ShortTo3Byte(const SurfaceData &source, PixelFormat target) {
    // On a little-endian machine, the odd bytes are the high halves of the shorts, as HighByte
    // would return them.
    return ForEachPixel<Pixel<6>, Pixel<3>>(source, target, [](Pixel<6> s) {
        return Pixel<3>{s.bytes[1], s.bytes[3], s.bytes[5]};
    });
}

std::shared_ptr<SurfaceData> Convert4ShortTo4Byte(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<8>, Pixel<4>>(source, target, [](Pixel<8> s) {
        return Pixel<4>{s.bytes[1], s.bytes[3], s.bytes[5], s.bytes[7]};
    });
}

// A, R, G, B in memory to A, B, G, R.
std::shared_ptr<SurfaceData> Convert4ShortTo4ByteSwapped(const SurfaceData &source, PixelFormat target) {
    return ForEachPixel<Pixel<8>, Pixel<4>>(source, target, [](Pixel<8> s) {
        return Pixel<4>{s.bytes[1], s.bytes[7], s.bytes[5], s.bytes[3]};
    });
}

std::shared_ptr<SurfaceData> Convert1To8(const SurfaceData &source, PixelFormat target) {
    return FromBits<uint8_t>(source, target, 0, 255);
}

std::shared_ptr<SurfaceData> Convert1To8888(const SurfaceData &source, PixelFormat target) {
    return FromBits<uint32_t>(source, target, 0xFF000000, 0xFFFFFFFF);
}

std::shared_ptr<SurfaceData> ConvertReinterpret(const SurfaceData &source, PixelFormat target) {
    if (auto shared = dynamic_cast<const SurfaceDataSharedMemory *>(&source)) return shared->Reinterpret(target);
    // Copies the rows with their padding, because the new surface keeps the old pitch. It owns
    // this copy and does not depend on the life of the source.
    SharedBytes copy(new uint8_t[source.GetSize()]);
    std::copy_n(source.GetData(), source.GetSize(), copy.get());
    return common::MakePooled<SurfaceDataSharedMemory>(std::move(copy), 0u, source.GetSize(), target, source.GetWidth(),
                                                       source.GetHeight(), source.GetPitch());
}

} // namespace kivo::image
