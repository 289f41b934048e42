#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/device/AdapterInfoList.h"
#include "engine/device/DeviceCaps.h"

// Convert Direct3D's description of the hardware to the engine's types.

namespace kivo::device {

inline constexpr uint32_t kD3D9SamplerCount = 16;

AdapterInfoList DescribeAdapters(d3d::IDirect3D9 &direct3D);
DeviceCaps DescribeCaps(const d3d::D3DCAPS9 &own);

} // namespace kivo::device
