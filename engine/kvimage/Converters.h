#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

// The single steps that the registry combines into conversions. Each returns new pixels in the target format, and is
// only registered for formats that it supports. Thread-safe.

namespace kivo::image {

class SurfaceData;

using ConvertFunction = std::shared_ptr<SurfaceData>(const SurfaceData &source, PixelFormat target);

// Colors with one byte per channel.
ConvertFunction ConvertMSBAlpha;      // 24 to 32 bits, opaque
ConvertFunction ConvertStripMSBAlpha; // 32 to 24 bits
ConvertFunction ConvertOpaque;        // 32 to 32 bits, if one of them has no alpha
ConvertFunction ConvertSwapChannel24; // swaps red and blue
ConvertFunction ConvertSwapChannel32;
ConvertFunction ConvertRevert8888; // all bytes in reverse
ConvertFunction Convert8To8888;    // the same value in all channels, including alpha
ConvertFunction ConvertGreyTo8888; // opaque

// Packed 16-bit colors. If a channel gets wider, its new low bits are 0, not copies of the high bits.
ConvertFunction ConvertRevert4444;
ConvertFunction ConvertAlphaToBottom; // A4R4G4B4 to R4G4B4A4
ConvertFunction ConvertAlphaToTop;
ConvertFunction ConvertAlphaBitToTop; // R5G5B5A1 to A1R5G5B5
ConvertFunction Convert1555To8888;
ConvertFunction Convert4444To8888;
ConvertFunction Convert565To888;

// 16-bit channels to bytes.
ConvertFunction ConvertShortToUbyte;
ConvertFunction ConvertSignedShortToUbyte;
ConvertFunction Convert2ShortTo3Ubyte; // the third is 255
ConvertFunction Convert2SignedShortTo3Ubyte;
ConvertFunction Convert3ShortTo3Byte;
ConvertFunction Convert4ShortTo4Byte;
ConvertFunction Convert4ShortTo4ByteSwapped; // swaps red and blue

// One bit per pixel, the highest bit first.
ConvertFunction Convert1To8;
ConvertFunction Convert1To8888; // opaque black or white

// Keeps the bytes and only changes the format. Pixels in shared memory are not copied.
ConvertFunction ConvertReinterpret;

// Compressed blocks. These return null if the source is too short for its size.
ConvertFunction ConvertDXTC; // DXT1, DXT1_A1, DXT3, DXT5
ConvertFunction ConvertATC;
ConvertFunction Convert3DC;
ConvertFunction ConvertETC; // ETC1, ETC2, EAC
ConvertFunction ConvertPVRTC;
ConvertFunction ConvertASTC; // only 2D blocks

} // namespace kivo::image
