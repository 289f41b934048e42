#pragma once

#include "engine/device/AdapterInfoList.h"
#include "engine/device/DeviceCaps.h"

namespace kivo::device {

// What the current context's driver says of itself.
void QueryCaps(DeviceCaps &caps);
AdapterInfoList QueryAdapters();
// "vs_3_0" and others, for a text like "3.30".
void AddShaderModels(DeviceCaps &caps, const char *languageVersion);

} // namespace kivo::device
