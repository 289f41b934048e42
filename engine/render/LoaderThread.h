#pragma once

#include "engine/device/KivoDevice.h"

namespace kivo::render {

// The game's loader for KivoDevice::SetupThreads.
device::LoaderThread GetLoaderThread();

} // namespace kivo::render
