#pragma once

#include "engine/device/KivoDevice.h"

namespace kivo::device {

// Between 0xAARRGGBB and the bytes of a vertex on the current device, both ways: it exchanges two channels or none.
inline uint32_t ToVertexColor(uint32_t color) {
    const KivoDevice *device = KivoDevice::Current();
    return device ? device->ConvertColor(color) : color;
}

} // namespace kivo::device
