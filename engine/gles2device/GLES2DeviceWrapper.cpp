#include "engine/gles2device/GLES2DeviceWrapper.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/gles2device/GLES2BufferWrapper.h"
#include "engine/gles2device/GLES2PipelineWrapper.h"
#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLThread.h"

#include <algorithm>

namespace kivo::device {

using common::LogPrint;
using gl::GLContextMgr;

GLES2DeviceWrapper::~GLES2DeviceWrapper() { Uninitialize(); }

// --- the thread

bool GLES2DeviceWrapper::Initialize(SwapChainParam &param) {
    if (!GLES2Device::Initialize(param)) return false;
    GetSwapChain()->CreateCommitDoneContext();
    return true;
}

void GLES2DeviceWrapper::SetupThreads(const LoaderThread &loader) {
    LogPrint(0, "Starting render thread...");
    const bool isRunning = StartRenderThread();
    GLES2Device::SetupThreads(loader);
    if (!isRunning) return;
    LogPrint(0, "Main thread switch to loader context succ...");
    LogPrint(0, "Starting render thread succ...");
}

bool GLES2DeviceWrapper::StartRenderThread() {
    GLES2SwapChain &chain = *GetSwapChain();
    mainThreadContext_ = chain.CloneMainContext();
    bool isRunning =
        mainThreadContext_ && GLContextMgr::Instance().MakeCurrent(mainThreadContext_) && SetRenderThreadEnabled(true);
    if (isRunning) {
        EnqueueRenderCommand("SwitchToMainContext", [&] { isRunning = chain.BindMainContext(); });
        FlushRenderCommands();
    }
    if (!isRunning) EndRenderThread();
    return isRunning;
}

// Runs all recorded commands first. Afterwards the calling thread has the main context again.
void GLES2DeviceWrapper::EndRenderThread() {
    if (!mainThreadContext_) return;
    GLES2SwapChain &chain = *GetSwapChain();
    EnqueueRenderCommand("ReleaseMainContext", [&chain] {
        if (OnGLThread()) chain.ReleaseContext();
    });
    StopRenderThread();
    chain.BindMainContext();
    GLContextMgr::Instance().DestroyContext(std::exchange(mainThreadContext_, 0));
}

// Stop the other threads first: the base class turns off the tracking of GL bindings, which they must not be using.
void GLES2DeviceWrapper::ForgetDeviceObjects() {
    EndRenderThread();
    if (GetSwapChain()) GetSwapChain()->DestroyCommitDoneContext();
    GLES2Device::ForgetDeviceObjects();
}

// --- draws

// The command's data are attributes, textures, and uniforms.
void GLES2DeviceWrapper::Submit(const GLES2Draw &draw) {
    auto &pipeline = static_cast<GLES2PipelineWrapper &>(*draw.pipeline);
    const size_t uniformsSize = pipeline.GetUniformDataSize();
    auto fill = [&](std::byte *to) {
        to = std::ranges::copy(std::as_bytes(draw.attributes), to).out;
        to = std::ranges::copy(std::as_bytes(draw.textures), to).out;
        pipeline.TakeUniformData(to);
    };
    auto replay = [recorded = draw, uniformsSize](GLES2CommandExecutor &executor, const std::byte *data) {
        GLES2Draw played = recorded;
        played.repeat = false; // an upload from another thread may have changed the texture bindings in between
        played.attributes = {reinterpret_cast<const GLES2Draw::Attribute *>(data), recorded.attributes.size()};
        data += played.attributes.size_bytes();
        played.textures = {reinterpret_cast<GLES2Texture *const *>(data), recorded.textures.size()};
        data += played.textures.size_bytes();
        static_cast<GLES2PipelineWrapper *>(played.pipeline)->CommitUniformData({data, uniformsSize});
        executor.Draw(played);
    };
    EnqueueWork("Draw", draw.attributes.size_bytes() + draw.textures.size_bytes() + uniformsSize, fill, replay);
}

// --- what it makes

std::unique_ptr<GLES2Pipeline> GLES2DeviceWrapper::CreatePipelineObject() {
    return std::make_unique<GLES2PipelineWrapper>(*this);
}

std::unique_ptr<rm::KVResourceImpl> GLES2DeviceWrapper::CreateResourceImpl(rm::ResourceType type) {
    switch (type) {
    case rm::ResourceType::VertexBuffer:
        return std::make_unique<GLES2VertexBufferWrapper>();
    case rm::ResourceType::IndexBuffer:
        return std::make_unique<GLES2IndexBufferWrapper>();
    case rm::ResourceType::Texture:
        return std::make_unique<GLES2Texture>(true);
    default:
        return GLES2Device::CreateResourceImpl(type);
    }
}

bool GLES2DeviceWrapper::NeedsMemoryCopy(rm::ResourceType type) const {
    return type == rm::ResourceType::VertexBuffer || type == rm::ResourceType::IndexBuffer;
}

} // namespace kivo::device
