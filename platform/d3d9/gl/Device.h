#pragma once

#include "platform/d3d9/Device.h"

namespace platform::d3d9 {

// Creates a device that draws with OpenGL. Fails if the calling thread already has one.
HRESULT CreateGLDevice(WindowHandle window, D3DPRESENT_PARAMETERS *parameters, Ref<IDirect3DDevice9> *device);

} // namespace platform::d3d9
