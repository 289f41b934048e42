#pragma once

#include "engine/device/ISwapChain.h"
#include "engine/device/RenderThread.h"

namespace kivo::device {

class CommitDoneThread;

// The game window and the main context. There is one.
class GLES2SwapChain final : public foundation::Implements<GLES2SwapChain, ISwapChain> {
public:
    static constexpr uint32_t kTypeId = 5013;
    static constexpr const char *kTypeName = "GLES2SwapChain";

    explicit GLES2SwapChain(bool primary);
    // Destroys all contexts.
    ~GLES2SwapChain() override;

    // Makes the main context, current on the calling thread, and writes back the window's size and the samples that the
    // driver gives.
    bool Initialize(SwapChainParam &param);

    // With a render thread it returns once that has presented the frame before; with capture requests, this one.
    void Present() override;
    bool Resize(uint32_t width, uint32_t height) override;
    bool EnableFullScreen(bool on) override { return on; }
    // The window keeps its context, and with it all that was made.
    bool Reset(const SwapChainParam &param) override;

    // The next Present ends this frame (ResourceManager::NextFrame).
    void SetCommitFrame(uint32_t frame) { commitFrame_ = frame; }
    // A thread that waits for the GPU to end each frame, so that the one that presents need not.
    void CreateCommitDoneContext();
    // Both while no render thread runs.
    void DestroyCommitDoneContext();

    // Attaches the window to the main context again. On another thread than the one that draws it is recorded, and the
    // answer is true.
    bool CreateFramebuffer();
    bool IsFramebufferValid() const { return framebufferValid_; }
    void SetFramebufferValid(bool valid) { framebufferValid_ = valid; }
    uint32_t GetDefaultFramebuffer() const;

    // Contexts for the calling thread.
    uint32_t CloneMainContext();
    bool BindContext(uint32_t context); // 0: a new clone. A thread that has one keeps it.
    bool BindMainContext();
    void ReleaseContext();

private:
    void ReportFrame(uint32_t frame, bool hasShadows);

    uint32_t mainContext_ = 0;
    uint32_t commitFrame_ = 0;
    bool framebufferValid_ = false;
    std::unique_ptr<CommitDoneThread> commitDone_;
    FRenderCommandFence presented_;
};

} // namespace kivo::device
