#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/math3d/Color.h"

namespace kivo::device {

// Between 0xAARRGGBB and the bytes of a vertex on the current device, both ways: it exchanges two channels or none.
inline uint32_t ToVertexColor(math3d::Color32 color) {
    const KivoDevice *device = KivoDevice::Current();
    return device ? device->ConvertColor(color.value) : color.value;
}

// Whether it exchanges them.
inline bool DoVertexColorsBeginWithRed() { return ToVertexColor(0xFF) != 0xFF; }

} // namespace kivo::device
