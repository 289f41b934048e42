/*
 * Describes the single display adapter to the engine and starts device creation. Direct3DCreate9
 * hands out an Adapter, whose constructor reads the desktop mode and the mode list from SDL once;
 * nothing in it changes afterwards, so a later change of the desktop is not noticed. Queries
 * combine this snapshot with the formats and limits of the shared Driver. The checks build on each
 * other: the depth check goes through CheckDeviceType, which in turn is a CheckDeviceFormat for a
 * render target.
 */
#include "platform/d3d9/Direct3D9.h"

#include "platform/d3d9/gl/Device.h"
#include "platform/d3d9/gl/Driver.h"

#include <SDL.h>

#include <algorithm>

namespace platform::d3d9 {
namespace {

constexpr uint32_t kShaderModel3 = 0x0300;
constexpr D3DDISPLAYMODE kMinMode{640, 480, 60, D3DFMT_X8R8G8B8};

// For questions of support. Queries that return data go through Answer, which reports a wrong
// adapter as D3DERR_INVALIDCALL instead.
HRESULT Offer(bool isThere) { return isThere ? D3D_OK : D3DERR_NOTAVAILABLE; }

// SDL gives a rate of 0 if it does not know it, and the pixel format of SDL is ignored. So 1920 x
// 1080 at rate 0 becomes 1920 x 1080 at 60 Hz in X8R8G8B8.
D3DDISPLAYMODE ToMode(const SDL_DisplayMode &mode) {
    return {uint32_t(mode.w), uint32_t(mode.h), mode.refresh_rate ? uint32_t(mode.refresh_rate) : kMinMode.RefreshRate,
            D3DFMT_X8R8G8B8};
}

// The only adapter: the first screen, and the OpenGL driver that draws on it.
class Adapter final : public IDirect3D9 {
public:
    explicit Adapter(const Driver &driver) : driver_(driver) {
        SDL_DisplayMode mode{};
        // With an empty screen size, or if SDL fails, desktop_ keeps kMinMode.
        if (GetScreenSize() != Size{} && SDL_GetDesktopDisplayMode(0, &mode) == 0) desktop_ = ToMode(mode);
        // SDL sorts modes from the largest down, so counting backwards adds the small ones first,
        // behind kMinMode. On an error the count is negative and the loop does not run.
        for (int index = SDL_GetNumDisplayModes(0) - 1; index >= 0; --index)
            if (SDL_GetDisplayMode(0, index, &mode) == 0) modes_.push_back(ToMode(mode));
    }

    uint32_t GetAdapterCount() override { return 1; }

    HRESULT GetAdapterIdentifier(uint32_t adapter, D3DADAPTER_IDENTIFIER9 *identifier) override {
        return Answer(adapter, driver_.identifier, identifier);
    }

    uint32_t GetAdapterModeCount(uint32_t adapter, D3DFORMAT format) override {
        return adapter == 0 && format == D3DFMT_X8R8G8B8 ? uint32_t(modes_.size()) : 0;
    }

    HRESULT EnumAdapterModes(uint32_t adapter, D3DFORMAT format, uint32_t index, D3DDISPLAYMODE *mode) override {
        // The index must be checked before modes_ is read. For another adapter or format the count
        // is 0, so no index passes.
        return index < GetAdapterModeCount(adapter, format) ? Answer(adapter, modes_[index], mode) : D3DERR_INVALIDCALL;
    }

    HRESULT GetAdapterDisplayMode(uint32_t adapter, D3DDISPLAYMODE *mode) override {
        return Answer(adapter, desktop_, mode);
    }

    HRESULT CheckDeviceType(uint32_t adapter, D3DFORMAT display, D3DFORMAT backBuffer, bool) override {
        // A back buffer is possible if its format can be a render target surface; windowed or not
        // makes no difference.
        return CheckDeviceFormat(adapter, display, D3DUSAGE_RENDERTARGET, D3DRTYPE_SURFACE, backBuffer);
    }

    HRESULT CheckDeviceFormat(uint32_t adapter, D3DFORMAT display, uint32_t usage, D3DRESOURCETYPE type,
                              D3DFORMAT format) override {
        // The display format has to be that of the desktop, which is X8R8G8B8 even without a
        // screen.
        return Offer(adapter == 0 && display == desktop_.Format && driver_.FindFormat(format, usage, type));
    }

    HRESULT CheckDeviceMultiSampleType(uint32_t adapter, D3DFORMAT format, bool, uint32_t samples,
                                       uint32_t *qualityLevels) override {
        *qualityLevels = 1;
        const gl::Format *known = gl::FindFormat(format);
        // 0 and 1 mean no multisampling, so a drawable format is enough. Higher counts must be met
        // exactly: 4 passes only if FitSamples(4) returns 4, not a neighbouring count.
        return Offer(adapter == 0 && known && known->CanBeDrawnTo() &&
                     (samples < 2 || driver_.FitSamples(samples) == samples));
    }

    HRESULT CheckDepthStencilMatch(uint32_t adapter, D3DFORMAT display, D3DFORMAT target, D3DFORMAT depth) override {
        return Offer(!Failed(CheckDeviceType(adapter, display, target, true)) &&
                     driver_.FindFormat(depth, D3DUSAGE_DEPTHSTENCIL, D3DRTYPE_SURFACE));
    }

    // There are no fixed functions, because shaders do their work. The numbers are those of a card that had them.
    HRESULT GetDeviceCaps(uint32_t adapter, D3DCAPS9 *caps) override {
        // With all bits set, a test for any optional shader feature succeeds.
        constexpr uint32_t everything = ~0u, flowDepth = 24, temporaries = 32;
        // Fields left out keep their defaults from D3DCAPS9. TextureCaps is thus 0, which reports
        // no power-of-two limits. The float constants come from the register table, 1024 per
        // stage.
        const D3DCAPS9 own{.DevCaps = D3DDEVCAPS_HWTRANSFORMANDLIGHT,
                           .PrimitiveMiscCaps = D3DPMISCCAPS_SEPARATEALPHABLEND,
                           .TextureAddressCaps = D3DPTADDRESSCAPS_BORDER,
                           .StencilCaps = D3DSTENCILCAPS_TWOSIDED,
                           .MaxTextureWidth = driver_.longestSide,
                           .MaxAnisotropy = driver_.maxAnisotropy,
                           .MaxTextureBlendStages = 8,
                           .MaxActiveLights = 8,
                           .MaxUserClipPlanes = 6,
                           .MaxVertexBlendMatrices = 4,
                           .MaxVertexShaderConst = kRegisterCounts[D3DXRS_FLOAT4],
                           .NumSimultaneousRTs = kTargetCount,
                           .MaxPointSize = driver_.maxPointSize,
                           .VertexShaderVersion = kShaderModel3,
                           .PixelShaderVersion = kShaderModel3,
                           .VS20Caps = {everything, flowDepth, temporaries},
                           .PS20Caps = {everything, flowDepth, temporaries}};
        return Answer(adapter, own, caps);
    }

    HRESULT CreateDevice(uint32_t adapter, D3DDEVTYPE type, WindowHandle window, uint32_t,
                         D3DPRESENT_PARAMETERS *parameters, Ref<IDirect3DDevice9> *device) override {
        if (adapter != 0 || type != D3DDEVTYPE_HAL) return D3DERR_NOTAVAILABLE;
        return CreateGLDevice(window, parameters, device);
    }

private:
    // Leaves the caller's structure untouched if it fails. The value is bound before the adapter
    // is checked, so it must be valid in any case.
    template <class Value>
    static HRESULT Answer(uint32_t adapter, const Value &value, Value *answer) {
        if (adapter != 0) return D3DERR_INVALIDCALL;
        *answer = value;
        return D3D_OK;
    }

    // Not owned: the driver must outlive the adapter.
    const Driver &driver_;
    D3DDISPLAYMODE desktop_ = kMinMode;
    std::vector<D3DDISPLAYMODE> modes_{kMinMode}; // always there, because full screen stretches any size
};

} // namespace

Ref<IDirect3D9> Direct3DCreate9(uint32_t sdkVersion) {
    // A wrong version returns null without asking for the driver at all.
    const Driver *driver = sdkVersion == D3D_SDK_VERSION ? Driver::Get() : nullptr;
    return driver ? std::make_shared<Adapter>(*driver) : nullptr;
}

} // namespace platform::d3d9
