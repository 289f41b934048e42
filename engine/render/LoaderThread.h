#pragma once

#include "engine/device/KivoDevice.h"

namespace kivo::render {

// The game's loader for KivoDevice::SetupThreads.
device::LoaderThread GetLoaderThread();
// Before the device goes: work that the loader has not come to yet would keep its window alive.
void ForgetLoaderThread();

} // namespace kivo::render
