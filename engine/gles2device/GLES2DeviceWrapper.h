#pragma once

#include "engine/gles2device/GLES2Device.h"

namespace kivo::device {

// The OpenGL device with a render thread. To its callers it is the same device and draws the same pictures; but from
// SetupThreads on its player has the main context on that thread, up to a frame behind them.
//
// Clears, draws, copies and all writes to buffers and textures are commands. Textures, surfaces and programs are made
// by whoever asks, through a context of his own. Only a full ring, the end of a frame and a capture wait for the
// thread.
class GLES2DeviceWrapper final : public GLES2Device {
public:
    ~GLES2DeviceWrapper() override;

    bool Initialize(SwapChainParam &param) override;
    // When the render thread can't be started, that is in the log and the commands run at once.
    void SetupThreads(const LoaderThread &loader) override;

    uint32_t GetDefaultShadowCount() const override { return 3; }
    std::unique_ptr<rm::KVResourceImpl> CreateResourceImpl(rm::ResourceType type) override;
    bool NeedsMemoryCopy(rm::ResourceType type) const override;

private:
    std::unique_ptr<GLES2Pipeline> CreatePipelineObject() override;
    void Submit(const GLES2Draw &draw) override;
    void ForgetDeviceObjects() override;

    bool StartRenderThread();
    void EndRenderThread();

    uint32_t mainThreadContext_ = 0; // while the render thread runs
};

} // namespace kivo::device
