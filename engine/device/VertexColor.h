#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/math3d/Color.h"

namespace kivo::device {

// Converts between 0xAARRGGBB and the byte order of vertex colors on the current device. Works in both directions,
// because it either swaps red and blue or does nothing.
inline uint32_t ToVertexColor(math3d::Color32 color) {
    const KivoDevice *device = KivoDevice::Current();
    return device ? device->ConvertColor(color.value) : color.value;
}

// Returns whether ToVertexColor swaps red and blue.
inline bool DoVertexColorsBeginWithRed() { return ToVertexColor(0xFF) != 0xFF; }

} // namespace kivo::device
