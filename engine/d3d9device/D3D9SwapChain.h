#pragma once

#include "engine/d3d9device/D3D9RenderTarget.h"
#include "engine/device/ISwapChain.h"

namespace kivo::device {

class KivoDevice;

// The window's surfaces and the Direct3D device. There is only the primary swap chain.
class D3D9SwapChain final : public foundation::Implements<D3D9SwapChain, ISwapChain> {
public:
    static constexpr uint32_t kTypeId = 2014;
    static constexpr const char *kTypeName = "D3D9SwapChain";

    D3D9SwapChain(KivoDevice &owner, d3d::Ref<d3d::IDirect3D9> direct3D)
        : Implements(true), owner_(owner), d3d_(std::move(direct3D)) {}

    // Call once. Writes the actual size and sample count to `param`.
    bool Init(SwapChainParam &param);

    void Present() override;
    // Both reset the owner, and thereby the whole device.
    bool Resize(uint32_t width, uint32_t height) override;
    bool EnableFullScreen(bool on) override;
    // If this fails, there are no surfaces, and it can be called again.
    bool Reset(const SwapChainParam &param) override;

    // Only valid after Init.
    d3d::IDirect3DDevice9 &GetDevice() const { return *device_; }
    const D3D9Surfaces &GetSurfaces() const { return surfaces_; }
    const d3d::D3DPRESENT_PARAMETERS &GetPresentParams() const { return presentParams_; }
    // Sets the number of the frame that the next Present ends.
    void SetFrame(uint32_t frame) { frame_ = frame; }

private:
    bool SetupPresentParams(SwapChainParam &param);
    void ChooseSamples(SwapChainParam &param);
    bool ChooseDepthFormat(const SwapChainParam &param);
    bool CreateDevice(const SwapChainParam &param);
    void InitParam();
    void ReleaseSurfaces();
    std::shared_ptr<image::Surface> CaptureBackBuffer() const;

    KivoDevice &owner_;
    const d3d::Ref<d3d::IDirect3D9> d3d_;
    d3d::Ref<d3d::IDirect3DDevice9> device_;
    D3D9Surfaces surfaces_{{nullptr}};
    d3d::D3DPRESENT_PARAMETERS presentParams_;
    uint32_t frame_ = 0;
};

} // namespace kivo::device
