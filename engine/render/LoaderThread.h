#pragma once

#include "engine/device/KivoDevice.h"

namespace kivo::render {

// Lets KivoDevice::SetupThreads run work on the game's loader thread. Empty if that thread may not use the device.
device::LoaderThread GetLoaderThread();
// Call before destroying the device. Otherwise tasks that the loader has not started would keep the window alive.
void RemoveLoaderTasks();

} // namespace kivo::render
