#pragma once

#include "platform/d3d9/Types.h"

// The part of Direct3D 9 that the engine uses, implemented with OpenGL (see docs/direct3d.md). This file has the
// display adapter, its capabilities, and the creation of a device. For the main thread.

namespace platform::d3d9 {

class IDirect3DDevice9;

enum D3DDEVTYPE : uint32_t { D3DDEVTYPE_HAL, D3DDEVTYPE_REF };

struct D3DADAPTER_IDENTIFIER9 {
    std::string Description;
    uint64_t DriverVersion = 0; // four words, the most significant first
    uint32_t VendorId = 0;      // PCI vendor ID
};

struct D3DDISPLAYMODE {
    uint32_t Width = 0;
    uint32_t Height = 0;
    uint32_t RefreshRate = 0;
    D3DFORMAT Format = D3DFMT_UNKNOWN;
};

// Bits of the fields in D3DCAPS9. The prefix of the name stands for the field.
inline constexpr uint32_t D3DDEVCAPS_HWTRANSFORMANDLIGHT = 1;
inline constexpr uint32_t D3DPMISCCAPS_TSSARGTEMP = 1, D3DPMISCCAPS_PERSTAGECONSTANT = 2,
                          D3DPMISCCAPS_SEPARATEALPHABLEND = 4;
inline constexpr uint32_t D3DPTEXTURECAPS_POW2 = 1, D3DPTEXTURECAPS_NONPOW2CONDITIONAL = 2;
inline constexpr uint32_t D3DPTADDRESSCAPS_BORDER = 1;
inline constexpr uint32_t D3DSTENCILCAPS_TWOSIDED = 1;
inline constexpr uint32_t D3DVS20CAPS_PREDICATION = 1;
inline constexpr uint32_t D3DPS20CAPS_ARBITRARYSWIZZLE = 1, D3DPS20CAPS_GRADIENTINSTRUCTIONS = 2,
                          D3DPS20CAPS_PREDICATION = 4, D3DPS20CAPS_NODEPENDENTREADLIMIT = 8,
                          D3DPS20CAPS_NOTEXINSTRUCTIONLIMIT = 16;

struct D3DCAPS9 {
    struct ShaderCaps {
        uint32_t Caps = 0;
        uint32_t DynamicFlowControlDepth = 0;
        uint32_t NumTemps = 0;
    };

    uint32_t DevCaps = 0;
    uint32_t PrimitiveMiscCaps = 0;
    uint32_t TextureCaps = 0;
    uint32_t TextureAddressCaps = 0;
    uint32_t StencilCaps = 0;
    uint32_t MaxTextureWidth = 0;
    uint32_t MaxAnisotropy = 1;
    uint32_t MaxTextureBlendStages = 0;
    uint32_t MaxActiveLights = 0;
    uint32_t MaxUserClipPlanes = 0;
    uint32_t MaxVertexBlendMatrices = 0;
    uint32_t MaxVertexShaderConst = 0;
    uint32_t NumSimultaneousRTs = 1;
    float MaxPointSize = 1;
    uint32_t VertexShaderVersion = 0; // the major number in byte 1, the minor one in byte 0
    uint32_t PixelShaderVersion = 0;
    ShaderCaps VS20Caps;
    ShaderCaps PS20Caps;
};

enum D3DSWAPEFFECT : uint32_t { D3DSWAPEFFECT_DISCARD, D3DSWAPEFFECT_FLIP };
inline constexpr uint32_t D3DPRESENT_INTERVAL_IMMEDIATE = 0, D3DPRESENT_INTERVAL_ONE = 1;
inline constexpr uint32_t D3DPRESENTFLAG_DISCARD_DEPTHSTENCIL = 1;

struct D3DPRESENT_PARAMETERS {
    uint32_t BackBufferWidth = 0; // 0: the window's width, which is then stored here
    uint32_t BackBufferHeight = 0;
    D3DFORMAT BackBufferFormat = D3DFMT_UNKNOWN;
    uint32_t BackBufferCount = 0;
    uint32_t MultiSampleType = D3DMULTISAMPLE_NONE;
    uint32_t MultiSampleQuality = 0;
    D3DSWAPEFFECT SwapEffect = D3DSWAPEFFECT_DISCARD;
    WindowHandle hDeviceWindow = 0;
    bool Windowed = false;
    bool EnableAutoDepthStencil = false;
    D3DFORMAT AutoDepthStencilFormat = D3DFMT_UNKNOWN;
    uint32_t Flags = 0;
    uint32_t FullScreen_RefreshRateInHz = 0;
    uint32_t PresentationInterval = D3DPRESENT_INTERVAL_IMMEDIATE;
};

// Flags for CreateDevice. They have no effect, because all devices behave the same here.
inline constexpr uint32_t D3DCREATE_FPU_PRESERVE = 1, D3DCREATE_MULTITHREADED = 2,
                          D3DCREATE_SOFTWARE_VERTEXPROCESSING = 4, D3DCREATE_HARDWARE_VERTEXPROCESSING = 8,
                          D3DCREATE_MIXED_VERTEXPROCESSING = 16;

// All queries are about devices of type HAL. Any thread may call those that begin with Check.
class IDirect3D9 {
public:
    virtual ~IDirect3D9() = default;

    virtual uint32_t GetAdapterCount() = 0;
    virtual HRESULT GetAdapterIdentifier(uint32_t adapter, D3DADAPTER_IDENTIFIER9 *identifier) = 0;
    virtual uint32_t GetAdapterModeCount(uint32_t adapter, D3DFORMAT format) = 0;
    virtual HRESULT EnumAdapterModes(uint32_t adapter, D3DFORMAT format, uint32_t index, D3DDISPLAYMODE *mode) = 0;
    virtual HRESULT GetAdapterDisplayMode(uint32_t adapter, D3DDISPLAYMODE *mode) = 0;

    virtual HRESULT CheckDeviceType(uint32_t adapter, D3DFORMAT display, D3DFORMAT backBuffer, bool windowed) = 0;
    virtual HRESULT CheckDeviceFormat(uint32_t adapter, D3DFORMAT display, uint32_t usage, D3DRESOURCETYPE type,
                                      D3DFORMAT format) = 0;
    virtual HRESULT CheckDeviceMultiSampleType(uint32_t adapter, D3DFORMAT format, bool windowed, uint32_t samples,
                                               uint32_t *qualityLevels) = 0;
    virtual HRESULT CheckDepthStencilMatch(uint32_t adapter, D3DFORMAT display, D3DFORMAT target, D3DFORMAT depth) = 0;
    virtual HRESULT GetDeviceCaps(uint32_t adapter, D3DCAPS9 *caps) = 0;

    // The device draws on the calling thread, which can have only one device at a time.
    virtual HRESULT CreateDevice(uint32_t adapter, D3DDEVTYPE type, WindowHandle window, uint32_t flags,
                                 D3DPRESENT_PARAMETERS *parameters, Ref<IDirect3DDevice9> *device) = 0;
};

inline constexpr uint32_t D3D_SDK_VERSION = 32;
// Null for any other version, or if there is no OpenGL.
Ref<IDirect3D9> Direct3DCreate9(uint32_t sdkVersion);

// Markers for graphics debuggers. They do nothing, because there is no such debugger for this layer.
inline void D3DPERF_BeginEvent(uint32_t /*color*/, const char16_t * /*name*/) {}
inline void D3DPERF_EndEvent() {}

} // namespace platform::d3d9
