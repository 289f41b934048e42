#pragma once

#include "engine/device/AdapterInfoList.h"
#include "engine/device/DeviceCaps.h"

namespace kivo::device {

// These query the driver of the current context.
void QueryCaps(DeviceCaps &caps);
AdapterInfoList QueryAdapters();
// Adds shader models such as "vs_3_0", for a GLSL version such as "3.30".
void AddShaderModels(DeviceCaps &caps, const char *languageVersion);

} // namespace kivo::device
