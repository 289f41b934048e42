#include "engine/gles2device/GLES2Device.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/fx/DefineMap.h"
#include "engine/gl/MobileDevices.h"
#include "engine/gl/StateTracking.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2Caps.h"
#include "engine/gles2device/GLES2Pipeline.h"
#include "engine/gles2device/GLES2RenderSurface.h"
#include "engine/gles2device/GLES2RenderTarget.h"
#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLES2VertexFormat.h"
#include "engine/gles2device/GLStorage.h"
#include "engine/gles2device/GLThread.h"
#include "engine/kvdyntex/DynamicTextureGLPBO.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/math3d/ColorChannels.h"

namespace kivo::device {

using gl::GLContextMgr;

template <class Work>
void GLES2Device::EnqueueWork(const char *name, Work work) {
    lastDraw_.pipeline = nullptr;
    EnqueueWork(
        name, 0, [](std::byte *) {}, [work](GLES2CommandExecutor &executor, const std::byte *) { work(executor); });
}

GLES2Device::GLES2Device() : defines_(std::make_shared<fx::DefineMap>()) {
    for (const char *name : {"KIVO_GLSL", "SYSTEM_UV_ORIGIN_LEFT_BOTTOM", "SYSTEM_DEPTH_RANGE_NEGATIVE"})
        defines_->Set(name, 1, false);
}

GLES2Device::~GLES2Device() { Uninitialize(); }

// --- start and end

bool GLES2Device::Initialize(SwapChainParam &param) {
    auto refuse = [](const char *reason) {
        common::DebugPrintf("[GLES2Device::Initialize] %s\n", reason);
        return false;
    };
    if (IsInitialized()) return refuse("Device has already been initialized.");
    if (!param.window) return refuse("Encounters invalid window handle.");
    auto chain = std::make_shared<GLES2SwapChain>(true);
    if (!chain->Initialize(param)) return refuse("Failed to init primary swapchain.");
    common::DebugPrintf("[GLES2Device::Initialize] Succeed to init primary SwapChain");
    swapChain_ = std::move(chain);
    gl::EnableStateTracking(true);

    adapters_ = QueryAdapters();
    driver_ = {.gathersBlendedDraws = gl::GathersBlendedDraws(adapters_.GetAdapter(0).description.c_str())};
    QueryCaps(caps_);
    SetInitialized(swapChain_);
    ResetStates();
    if (gl::glAlphaFunc) gl::glDisable(gl::GL_ALPHA_TEST);
    gl::glDisable(gl::GL_DITHER); // some render targets store packed numbers, not colors
    // Desktop OpenGL ignores the shader's point size unless this is enabled. Only desktop OpenGL has glPointSize.
    if (gl::glPointSize) gl::glEnable(gl::GL_PROGRAM_POINT_SIZE);
    return true;
}

void GLES2Device::SetupThreads(const LoaderThread &loader) {
    if (loader) loader([chain = swapChain_, context = swapChain_->CloneMainContext()] { chain->BindContext(context); });
}

void GLES2Device::ForgetDeviceObjects() {
    pipeline_.reset();
    lastDraw_.pipeline = nullptr;
    resolver_.Reset(0);
    states_.SetTarget({});
    swapChain_.reset();
    gl::EnableStateTracking(false);
}

DeviceState GLES2Device::GetDeviceState() {
    GLContextMgr &contexts = GLContextMgr::Instance();
    const gl::GLContextInfo *main = contexts.GetContextInfo(contexts.GetMainContextId());
    if (!main) return DeviceState::Lost;
    return main->boundThread ? DeviceState::Ok : DeviceState::NeedsReset;
}

DeviceState GLES2Device::DoResetDevice() {
    const DeviceState state = GetDeviceState();
    if (state == DeviceState::Ok) ResetStates();
    return state;
}

void GLES2Device::ResetStates() {
    if (!GLContextMgr::GetCurrentContextId()) return;
    driver_.windowFramebuffer = swapChain_->GetDefaultFramebuffer();
    driver_.units = std::min(caps_.textureUnits, GLES2CommandExecutor::kMaxUnits);
    resolver_.Reset(driver_.units);
    pipeline_.reset();
    EnqueueWork("ResetDeviceStates", [driver = driver_](GLES2CommandExecutor &executor) { executor.Reset(driver); });
    DoSetRenderTarget(GetRenderTarget() ? GetRenderTarget()->GetImpl() : nullptr);
    KivoDevice::ResetStates();
}

// --- states

void GLES2Device::ApplyRenderState(uint32_t id, uint32_t value) {
    if (id >= fx::kRenderStateCount)
        return common::LogError("[GLES2Device::ApplyRenderState]Unknwon RenderState %d", int(id));
    states_.SetRenderState(id, value);
}

void GLES2Device::ApplySamplerState(uint32_t unit, uint32_t id, uint32_t value) {
    if (unit < resolver_.GetUnitCount() && id < fx::kSamplerStateCount) states_.SetSamplerState(unit, id, value);
}

void GLES2Device::SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) {
    if (resolver_.SetTexture(unit, texture)) lastDraw_.pipeline = nullptr;
}

bool GLES2Device::SetViewport(const Viewport &viewport) {
    states_.SetViewport(viewport);
    return true;
}

void GLES2Device::SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) {
    if (pipeline_ == pipeline) return;
    pipeline_ = std::static_pointer_cast<GLES2Pipeline>(pipeline);
    lastDraw_.pipeline = nullptr;
}

void GLES2Device::DoSetRenderTarget(rm::RenderTargetImpl *target) {
    if (auto *own = static_cast<GLES2RenderTarget *>(target))
        states_.SetTarget({&own->GetFramebuffer(), own->GetWidth(), own->GetHeight()});
    else
        states_.SetTarget({nullptr, swapChain_->GetWidth(), swapChain_->GetHeight()});
}

// --- drawing

void GLES2Device::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    // Clearing needs these write masks. They stay on afterwards.
    if (flags & ClearDepth) states_.SetRenderState(fx::RS_ZWritable, 1);
    if (flags & ClearStencil) {
        states_.SetRenderState(fx::RS_StencilWriteMask, 255);
        states_.SetRenderState(fx::RS_BackStencilWriteMask, 255);
    }
    EnqueueWork("Clear", [=](GLES2CommandExecutor &executor) { executor.Clear(flags, color, depth, stencil); });
}

void GLES2Device::Draw(const std::shared_ptr<DrawParam> &param, bool clone) {
    if (!pipeline_) return common::LogError("GLES can't draw with out setting shader");
    if (clone && lastDraw_.pipeline && !states_.HasChanged() && GLES2DrawResolver::Repeat(*param, lastDraw_))
        return Submit(lastDraw_);
    lastDraw_.pipeline = nullptr;
    GLES2Draw draw;
    if (!resolver_.Resolve(*param, clone, *pipeline_, draw)) return;
    Submit(draw);
    // If a texture is missing, resolve the next draw again, so that each model gets its own warning.
    if (std::ranges::find(draw.textures, nullptr) != draw.textures.end()) return;
    lastDraw_ = draw;
    lastDraw_.attributes = {};
}

// Draws immediately, because this device has no render thread.
void GLES2Device::Submit(const GLES2Draw &draw) {
    if (!states_.HasChanged()) return executor_.Draw(draw);
    EnqueueWork(
        "Draw", 0, [](std::byte *) {},
        [&draw](GLES2CommandExecutor &executor, const std::byte *) { executor.Draw(draw); });
}

// Checked before the command is enqueued, because a render thread would get the driver's answer too late.
bool GLES2Device::CanCopy(TargetCopy::Source source, image::PixelFormat format) const {
    // Null for the window, which has one color and a depth buffer.
    const rm::KVRenderTarget *target = GetRenderTarget().get();
    const bool isDepth = source == TargetCopy::Depth;
    const bool isThere =
        isDepth ? !target || target->GetDepth() : size_t(source) < (target ? target->GetColors().size() : 1);
    if (isDepth == format.IsDepth() && !format.IsCompressed()) return isThere;
    common::LogError("Target type %d can't be copied to format %s!", int(source), format.ToString().c_str());
    return false;
}

bool GLES2Device::DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) {
    if (!CanCopy(copy.source, texture.GetPixelFormat())) return false;
    EnqueueWork("DoCopyTargetToTexture",
                [copy, &to = static_cast<const GLES2Texture &>(texture)](GLES2CommandExecutor &executor) {
                    executor.CopyTargetToTexture(copy, to);
                });
    return true;
}

bool GLES2Device::DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) {
    if (!CanCopy(TargetCopy::Color, surface.GetPixelFormat())) return false;
    EnqueueWork("DoCopyTargetToSurface", [&to = static_cast<const GLES2RenderSurface &>(surface)](
                                             GLES2CommandExecutor &executor) { executor.CopyTargetToSurface(to); });
    return true;
}

std::shared_ptr<image::Surface> GLES2Device::ReadRenderTarget(rm::KVRenderTarget &target) {
    if (target.GetColors().empty()) return nullptr;
    auto picture = std::make_shared<image::Surface>(target.GetWidth(), target.GetHeight(), image::PF_A8B8G8R8, 2);
    if (!picture->GetData()) return nullptr;
    GLFramebuffer &framebuffer = static_cast<GLES2RenderTarget *>(target.GetImpl())->GetFramebuffer();
    bool isRead = false;
    EnqueueWork("ReadRenderTarget",
                [&](GLES2CommandExecutor &executor) { isRead = executor.Read(framebuffer, *picture->GetData()); });
    FlushRenderCommands();
    return isRead && picture->FlipVertical() ? picture : nullptr;
}

void GLES2Device::FlushForDepthBuffer() {
    if (GetOptions().finishBeforeDepthReuse) EnqueueRenderCommand("ResetStates", [] { gl::glFlush(); });
}

// --- the window

void GLES2Device::DoBeginRender() {
    lastDraw_.pipeline = nullptr;
    if (!swapChain_->IsFramebufferValid()) {
        common::DebugPrintf("The FBO is invalid, now try to re-create it...");
        ReCreateFrameBuffer();
    }
    // The window may have been resized since the last frame.
    EnqueueRenderCommand("FitToWindow", [] { GLContextMgr::Instance().FitToWindow(); });
    const GLES2StatesSnapshot::Target window{nullptr, swapChain_->GetWidth(), swapChain_->GetHeight()};
    if (!GetRenderTarget() && states_.GetTarget() != window) DoSetRenderTarget(nullptr);
}

void GLES2Device::DoEndRender(uint32_t frame) { swapChain_->SetCommitFrame(frame); }

void GLES2Device::ReCreateFrameBuffer() { swapChain_->CreateFramebuffer(); }

void GLES2Device::InvalidateFBO() { swapChain_->SetFramebufferValid(false); }

bool GLES2Device::SetBackBufferSize(uint32_t width, uint32_t height) {
    bool isDone = false;
    EnqueueRenderCommand("SetBackBufferSize", [&isDone, width, height] {
        isDone = GLContextMgr::Instance().SetBufferSize(int(width), int(height));
        if (isDone) gl::glFinish();
    });
    FlushRenderCommands();
    if (!isDone) return false;
    GetCurrentSwapChain()->Resize(width, height);
    if (!GetRenderTarget()) DoSetRenderTarget(nullptr);
    return true;
}

bool GLES2Device::DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) {
    if (!chain || chain->GetTypeId() != GLES2SwapChain::kTypeId) return false;
    bool isBound = false;
    EnqueueRenderCommand("DoSetCurrentSwapChain",
                         [&] { isBound = static_cast<GLES2SwapChain &>(*chain).BindMainContext(); });
    FlushRenderCommands();
    return isBound;
}

// --- what it makes

std::unique_ptr<GLES2Pipeline> GLES2Device::CreatePipelineObject() { return std::make_unique<GLES2Pipeline>(*this); }

// The pipeline is deleted by a render command, because recorded draws may still point to it.
std::shared_ptr<GLES2Pipeline> GLES2Device::NewPipeline() {
    return {CreatePipelineObject().release(),
            [](GLES2Pipeline *pipeline) { EnqueueRenderCommand("DeleteObject", [pipeline] { delete pipeline; }); }};
}

std::shared_ptr<fx::IPipeline> GLES2Device::LoadPipeline(const char *data, uint32_t size,
                                                         fx::PipelineContext *context) {
    auto pipeline = NewPipeline();
    if (!pipeline->LoadBinary(data, size, context ? context->attributes : GLES2Pipeline::Attributes())) return nullptr;
    PublishGLWork();
    return pipeline;
}

std::shared_ptr<fx::IPipeline> GLES2Device::CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                            const std::shared_ptr<fx::ShaderSource> &pixel,
                                                            fx::PipelineContext *context) {
    auto pipeline = NewPipeline();
    if (pipeline->Compile(fx::ShaderStage::Vertex, vertex.get()) &&
        pipeline->Compile(fx::ShaderStage::Pixel, pixel.get()) &&
        pipeline->Link(context ? context->attributes : GLES2Pipeline::Attributes())) {
        PublishGLWork();
        return pipeline;
    }
    auto name = [](const auto &source) { return source ? source->fileName.c_str() : "(null)"; };
    common::LogError("Failed to compile program. VS %s, PS %s", name(vertex), name(pixel));
    return nullptr;
}

std::shared_ptr<IVertexFormat> GLES2Device::CreateVertexFormat(const StreamAssignment &assignment) {
    auto format = std::make_shared<GLES2VertexFormat>();
    return format->Initialize(assignment) ? format : nullptr;
}

std::unique_ptr<rm::KVResourceImpl> GLES2Device::CreateResourceImpl(rm::ResourceType type) {
    switch (type) {
    case rm::ResourceType::VertexBuffer:
        return std::make_unique<GLES2VertexBuffer>();
    case rm::ResourceType::IndexBuffer:
        return std::make_unique<GLES2IndexBuffer>();
    case rm::ResourceType::Texture:
        return std::make_unique<GLES2Texture>();
    case rm::ResourceType::RenderSurface:
        return std::make_unique<GLES2RenderSurface>();
    default:
        return nullptr;
    }
}

std::unique_ptr<rm::RenderTargetImpl> GLES2Device::CreateRenderTargetImpl() {
    return std::make_unique<GLES2RenderTarget>();
}

// Destroyed by a render command, because recorded uploads may still use it.
std::shared_ptr<dyntex::IDynamicTexture> GLES2Device::CreateDynamicTexture() {
    auto made = dyntex::CreateDynamicTextureGLPBO();
    return {made.get(), [made](auto *) mutable { EnqueueRenderCommand("DeleteObject", [last = std::move(made)] {}); }};
}

std::unique_ptr<rm::RenderSurfaceImpl> GLES2Device::CreateTextureSurfaceImpl(rm::TextureImpl &texture, uint32_t level,
                                                                             uint32_t face) {
    auto surface = std::make_unique<GLES2RenderSurface>();
    surface->InitFromTexture(static_cast<GLES2Texture &>(texture), level, face);
    return surface;
}

std::unique_ptr<rm::TextureImpl> GLES2Device::CreateTopLevelViewImpl(rm::TextureImpl &texture) {
    auto view = std::make_unique<GLES2Texture>(texture.IsWriteRecorded());
    view->InitTopLevelView(static_cast<const GLES2Texture &>(texture));
    return view;
}

// --- facts

bool GLES2Device::IsTextureFormatSupported(image::PixelFormat format) const {
    if (format.IsCompressed()) return FindCompressedFormat(format);
    PixelLayout layout;
    return GetPixelLayout(format, layout) && layout.internal;
}

image::PixelFormat GLES2Device::GetColorFormat(bool alpha) const {
    return alpha ? image::PF_A8B8G8R8 : image::PF_B8G8R8;
}

uint32_t GLES2Device::ConvertColor(uint32_t argb) const { return math3d::SwapRedAndBlue(argb); }

const char *GLES2Device::GetShaderSuffix() const { return gl::IsFirstES() ? "_gl2" : "_gl"; }
const char *GLES2Device::GetShaderFileInfix() const { return gl::IsFirstES() ? "_gl2." : "_gl."; }

} // namespace kivo::device
