#pragma once

#include "engine/gles2device/GLES2Device.h"

namespace kivo::device {

// The OpenGL device with a render thread. It behaves like GLES2Device, but after SetupThreads the render thread has the
// main context, and runs up to one frame behind the caller.
//
// Clears, draws, copies, and all writes to buffers and textures are recorded as commands. Textures, surfaces, and
// programs are created on the calling thread, in that thread's own context. The caller only waits for the render thread
// if the command buffer is full, at the end of a frame, and for a capture.
class GLES2DeviceWrapper final : public GLES2Device {
public:
    ~GLES2DeviceWrapper() override;

    bool Initialize(SwapChainParam &param) override;
    // If the render thread cannot be started, logs an error and runs commands immediately.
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

    uint32_t mainThreadContext_ = 0; // context of the main thread; 0 if there is no render thread
};

} // namespace kivo::device
