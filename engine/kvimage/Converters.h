#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

// The single steps from which the registry makes every conversion. Each makes new pixels of the target format; the
// registry pairs it only with formats that it is for. All may run on several threads at once.

namespace kivo::image {

class SurfaceData;

using ConvertFunction = std::shared_ptr<SurfaceData>(const SurfaceData &source, PixelFormat target);

// Colours of whole bytes.
ConvertFunction ConvertMSBAlpha;      // 24 to 32 bits, opaque
ConvertFunction ConvertStripMSBAlpha; // 32 to 24 bits
ConvertFunction ConvertOpaque;        // 32 to 32 bits, where one has no alpha
ConvertFunction ConvertSwapChannel24; // red and blue change places
ConvertFunction ConvertSwapChannel32;
ConvertFunction ConvertRevert8888; // all bytes in reverse
ConvertFunction Convert8To8888;    // one value in all channels, alpha included
ConvertFunction ConvertGreyTo8888; // opaque

// Packed colours of 16 bits. Widened channels have zeros below, not copies of their top bits.
ConvertFunction ConvertRevert4444;
ConvertFunction ConvertAlphaToBottom; // A4R4G4B4 to R4G4B4A4
ConvertFunction ConvertAlphaToTop;
ConvertFunction ConvertAlphaBitToTop; // R5G5B5A1 to A1R5G5B5
ConvertFunction Convert1555To8888;
ConvertFunction Convert4444To8888;
ConvertFunction Convert565To888;

// Channels of 16 bits to bytes.
ConvertFunction ConvertShortToUbyte;
ConvertFunction ConvertSignedShortToUbyte;
ConvertFunction Convert2ShortTo3Ubyte; // the third is 255
ConvertFunction Convert2SignedShortTo3Ubyte;
ConvertFunction Convert3ShortTo3Byte;
ConvertFunction Convert4ShortTo4Byte;
ConvertFunction Convert4ShortTo4ByteSwapped; // red and blue change places

// Single bits, the top one first.
ConvertFunction Convert1To8;
ConvertFunction Convert1To8888; // opaque black or white

// The same bytes under another name; not copied when they lie in shared memory.
ConvertFunction ConvertReinterpret;

// Compressed blocks. Empty when the source is shorter than its size says.
ConvertFunction ConvertDXTC; // DXT1, DXT1_A1, DXT3, DXT5
ConvertFunction ConvertATC;
ConvertFunction Convert3DC;
ConvertFunction ConvertETC; // ETC1, ETC2, EAC
ConvertFunction ConvertPVRTC;
ConvertFunction ConvertASTC; // flat blocks

} // namespace kivo::image
