#pragma once

#include "engine/device/ISwapChain.h"
#include "engine/device/RenderThread.h"

namespace kivo::device {

class CommitDoneThread;

// The game window and the main context. There is only one instance.
class GLES2SwapChain final : public foundation::Implements<GLES2SwapChain, ISwapChain> {
public:
    static constexpr uint32_t kTypeId = 5013;
    static constexpr const char *kTypeName = "GLES2SwapChain";

    explicit GLES2SwapChain(bool primary);
    // Destroys all contexts.
    ~GLES2SwapChain() override;

    // Creates the main context and makes it current on the calling thread. Writes the actual window size and sample
    // count to `param`.
    bool Initialize(SwapChainParam &param);

    // With a render thread, waits until it has presented the previous frame, or this one if there are capture requests.
    void Present() override;
    bool Resize(uint32_t width, uint32_t height) override;
    bool EnableFullScreen(bool on) override { return on; }
    // The window keeps its context and all its GL objects.
    bool Reset(const SwapChainParam &param) override;

    // Sets the number of the frame that the next Present ends, as in ResourceManager::NextFrame.
    void SetCommitFrame(uint32_t frame) { commitFrame_ = frame; }
    // Starts a thread that waits until the GPU has finished each frame, so that the presenting thread does not have to.
    void CreateCommitDoneContext();
    // Call this and CreateCommitDoneContext only while there is no render thread.
    void DestroyCommitDoneContext();

    // Attaches the window to the main context again. If commands are recorded, this is one of them, and the function
    // returns true.
    bool CreateFramebuffer();
    bool IsFramebufferValid() const { return framebufferValid_; }
    void SetFramebufferValid(bool valid) { framebufferValid_ = valid; }
    uint32_t GetDefaultFramebuffer() const;

    // These manage the calling thread's context.
    uint32_t CloneMainContext();
    bool BindContext(uint32_t context); // 0: clones the main context. Does nothing if the thread has a context.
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
