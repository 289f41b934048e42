#pragma once

#include "platform/LazyFunction.h"

#include <FreeImage.h>

// FreeImage depends on thirty other libraries, so it is only loaded when the first image needs it.

namespace kivo::image {

// The type comes from FreeImage's header, and the text after # becomes the symbol name to look up,
// so both follow from one spelling. `inline` gives all source files the same object, and
// `constinit` guarantees that it is initialized before any code runs, even constructors of other
// globals.
#define KIVO_FREEIMAGE(name)                                                                                           \
    inline constinit platform::LazyFunction<decltype(::name)> name { "libfreeimage.so.3", #name }
// A function missing from this list would resolve to the global declaration and need the library
// when linking.
KIVO_FREEIMAGE(FreeImage_AcquireMemory);
KIVO_FREEIMAGE(FreeImage_Allocate);
KIVO_FREEIMAGE(FreeImage_AllocateT);
KIVO_FREEIMAGE(FreeImage_Clone);
KIVO_FREEIMAGE(FreeImage_CloseMemory);
KIVO_FREEIMAGE(FreeImage_ConvertFromRawBits);
KIVO_FREEIMAGE(FreeImage_ConvertFromRawBitsEx);
KIVO_FREEIMAGE(FreeImage_ConvertTo24Bits);
KIVO_FREEIMAGE(FreeImage_ConvertTo32Bits);
KIVO_FREEIMAGE(FreeImage_ConvertTo8Bits);
KIVO_FREEIMAGE(FreeImage_ConvertToGreyscale);
KIVO_FREEIMAGE(FreeImage_Copy);
KIVO_FREEIMAGE(FreeImage_FIFSupportsExportBPP);
KIVO_FREEIMAGE(FreeImage_FIFSupportsExportType);
KIVO_FREEIMAGE(FreeImage_FlipHorizontal);
KIVO_FREEIMAGE(FreeImage_FlipVertical);
KIVO_FREEIMAGE(FreeImage_GetBPP);
KIVO_FREEIMAGE(FreeImage_GetBits);
KIVO_FREEIMAGE(FreeImage_GetColorType);
KIVO_FREEIMAGE(FreeImage_GetGreenMask);
KIVO_FREEIMAGE(FreeImage_GetHeight);
KIVO_FREEIMAGE(FreeImage_GetImageType);
KIVO_FREEIMAGE(FreeImage_GetLine);
KIVO_FREEIMAGE(FreeImage_GetPalette);
KIVO_FREEIMAGE(FreeImage_GetPitch);
KIVO_FREEIMAGE(FreeImage_GetScanLine);
KIVO_FREEIMAGE(FreeImage_GetTransparencyCount);
KIVO_FREEIMAGE(FreeImage_GetWidth);
KIVO_FREEIMAGE(FreeImage_Initialise);
KIVO_FREEIMAGE(FreeImage_IsTransparent);
KIVO_FREEIMAGE(FreeImage_LoadFromMemory);
KIVO_FREEIMAGE(FreeImage_OpenMemory);
KIVO_FREEIMAGE(FreeImage_Rescale);
KIVO_FREEIMAGE(FreeImage_Rotate);
KIVO_FREEIMAGE(FreeImage_SaveToMemory);
KIVO_FREEIMAGE(FreeImage_SeekMemory);
KIVO_FREEIMAGE(FreeImage_SetOutputMessage);
KIVO_FREEIMAGE(FreeImage_SetTransparencyTable);
KIVO_FREEIMAGE(FreeImage_Unload);
#undef KIVO_FREEIMAGE

} // namespace kivo::image
