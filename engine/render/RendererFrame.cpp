// The renderer's functions that queue and draw a frame.
#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/IGame.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/Renderer.h"
#include "engine/render/VideoPrimitive.h"
#include "engine/render/capture/Capture2TexData.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/render/extended/PlanarMirrorList.h"
#include "engine/render/font/TextManager.h"
#include "engine/render/geometry/InstanceInfoList.h"
#include "engine/render/geometry/InstanceStreamPool.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/material/MaterialGroup.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/pipeline/StepQueue.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/profiling/PerfScope.h"

namespace kivo::render {

using common::g_interfaces;

namespace {

// A frame starts in BeginFrame, which resets the counters and the step queue. Steps added after
// that wait in steps_ until Render draws them, or until FlushQueuedDraws draws them early.
// FinishFrame then hands out the draw counts, and EndRender serves captures and ends rendering on
// the device. Functions that ask about the current step give null, false or a default when there
// is none.
RenderTarget &BackBuffer() { return *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer); }

void PublishCounts(utils::IPerfSystem &profiler) {
    // The counters are looked up on the first call and the references kept, so they must stay
    // alive as long as frames are finished.
    static utils::IPerfCounter &drawCalls = *profiler.GetCounter("FrameProfile_DPCount");
    static utils::IPerfCounter &primitives = *profiler.GetCounter("FrameProfile_TriCount");
    drawCalls.Add(g_frameCounters.drawCalls, 0);
    primitives.Add(g_frameCounters.primitives, 0);
    if (!profiler.IsEnabled()) return; // the rest goes through all resources
    TextureMgr::Instance().UpdateFrameVideoMemory();
    RenderTargetMgr::Instance().UpdateMemoryCounters();
    VertexBufferMgr::Instance().UpdateStats();
}

} // namespace

bool Renderer::IsDeviceReady() {
    if (!initialized_) return false;
    // The check comes before the lost flag is read, so that the answer fits the present state of
    // the device.
    D3DDevice::Instance().CheckDevice();
    return !D3DDevice::Instance().IsLost();
}

bool Renderer::BeginFrame() {
    // If the device is not ready, nothing is reset: the frame number, counters and steps stay as
    // they were.
    if (!IsDeviceReady()) return false;
    ++g_frameNumber;
    g_frameCounters = {};
    currentTarget_ = kBackBuffer;
    // From here until Render, FlushQueuedDraws may draw. Outside this span it returns at once.
    isQueueing_ = true;
    steps_->Clear();
    TextManager::Instance().BeginFrame();
    RenderTargetMgr::Instance().BeginFrame();
    VertexBufferMgr::Instance().BeginFrame();
    InstanceStreamPool::Instance().BeginFrame();
    InstanceInfoList::Instance().BeginFrame();
    return true;
}

bool Renderer::Render() {
    // This comes before the device test, so queueing ends even when a lost device prevents
    // drawing.
    isQueueing_ = false;
    steps_->BeginPart(FramePart::Ui);
    if (!IsDeviceReady()) return false;
    // The exchange clears the request as it reads it, so one request gives one report. It stands
    // after the device test, so a request survives a failed frame, and before DrawQueue, so the
    // report shows the steps before they run.
    if (std::exchange(wantsStepReport_, false)) WriteStepReport();
    DrawQueue();
    steps_->Finish();
    currentTarget_ = kBackBuffer;
    ExtTechniqueRegistry::Instance().EndFrameAll();
    return true;
}

void Renderer::FlushQueuedDraws(const ISceneContext &scene) {
    // The device is tested last, and so just when this scene has steps waiting. The cast is
    // unchecked: the scene must be a SceneContext.
    if (!isQueueing_ || !steps_->IsWaiting(static_cast<const SceneContext &>(scene)) || !IsDeviceReady()) return;
    DrawQueue();
    // Unlike Render, this leaves isQueueing_ set, so more steps can be added and flushed in the
    // same frame.
    steps_->Retire();
}

void Renderer::DrawQueue() {
    // Each run of the queue arms the redirect again. Redirect clears the flag once the pipeline
    // has resolved it.
    redirectPending_ = true;
    D3DDevice::Instance().BeginRender();
    // Video and primitives may still add to the queue here, so both come before the commits and
    // the run.
    if (showsVideo_) video_->Queue(*steps_);
    PrimitivesMgr::Instance().FlushQueuedDraws(*steps_);
    // Text, vertices and instance data are committed after the last draws are queued and before
    // the steps that draw with them.
    TextManager::Instance().Commit();
    VertexBufferMgr::Instance().CommitAll();
    InstanceStreamPool::Instance().CommitAll();
    TextureMgr::Instance().SetDrawing(true);
    RunRenderSteps();
    TextureMgr::Instance().SetDrawing(false);
    // This counts runs of the queue, not frames: a frame with one early flush and a normal Render
    // adds 2 here but 1 to g_frameNumber.
    ++g_runNumber;
    // Data kept for the views is closed after the run, when the steps have finished with it.
    ExtTechniqueRegistry::Instance().EndViewsAll();
    PlanarMirrorList::Instance().EndViews();
    ShadowMapMgr::Instance().EndViews();
    MaterialCopyCache::Instance().PurgeMarked();
    PostProcessPipeline::Instance().ClearTargetContexts();
}

bool Renderer::EnableVideoPrimitive(bool on) {
    // The primitive is created when video is first switched on and kept when it is switched off,
    // so switching on again reuses it.
    if (on && !video_ && initialized_) video_ = std::make_unique<VideoPrimitive>(*this);
    // The result is the new state, not success: switching off gives false, and so does switching
    // on before initialization if no primitive exists.
    return showsVideo_ = on && video_;
}

void Renderer::RunRenderSteps() { steps_->Run(); }

void Renderer::FinishFrame() {
    if (g_interfaces.perfSystem && initialized_) PublishCounts(*g_interfaces.perfSystem);
    // The game receives the counts even without a profiler.
    if (g_interfaces.game) g_interfaces.game->SetDpPrimNum(g_frameCounters.drawCalls, g_frameCounters.primitives);
    TextManager::Instance().EndFrame();
}

void Renderer::EndRender() {
    if (D3DDevice::Instance().IsLost()) return;
    utils::PerfScope<"EndRender"> scope;
    device::KivoDevice &device = *D3DDevice::Instance().GetDevice();
    TextureMgr::Instance().SetDrawing(true); // a capture draws, too
    // The capture must be served before the device ends rendering, because it still issues draws.
    ServeCaptureToTexture(device);
    TextureMgr::Instance().SetDrawing(false);
    device.EndRender();
    RenderTargetMgr::Instance().Tick();
}

int Renderer::GetDrawCount(int kind) const {
    // A negative kind becomes a huge size_t, so the single comparison rejects it as well: -1 gives
    // 0, like a kind past the end.
    return size_t(kind) < g_frameCounters.drawsByKind.size() ? g_frameCounters.drawsByKind[size_t(kind)] : 0;
}

// --- Time

void Renderer::UpdateFrameTime() {
    const double milliseconds = FrameTimeControl::GetFrameTime();
    g_frameParams.frameTime = float(milliseconds);
    // The sum takes the double value, not the float above, so the rounding of single frames does
    // not add up.
    g_frameParams.runningTime += milliseconds;
    TextureMgr::Instance().UpdateFrame();
    MaterialMgr::Instance().UpdateFrame();
    MaterialGroup::SyncCopies();
}

// The result is the running total, not the length of the last frame: frames of 16, 17 and 16
// milliseconds raise it by 49.
double Renderer::GetFrameTime() const { return g_frameParams.runningTime; }

// --- Steps

void Renderer::BeginFramePart(FramePart part) { steps_->BeginPart(part); }

void Renderer::AddRenderStep(StepType type, TargetId target, ISceneContext *scene, const IRenderCommand *commands) {
    // The target is resolved here, whereas AddCustomStep passes its target on unchanged. Null
    // scene and commands stay null through the casts.
    steps_->Add(type, Resolve(target), static_cast<SceneContext *>(scene),
                static_cast<const RenderCommand *>(commands));
}

void Renderer::AddCustomStep(std::shared_ptr<ICustomStep> step, TargetId target) {
    steps_->AddCustom(std::move(step), target);
}

void Renderer::SubmitRenderContext(IRenderContext &context) {
    const StepQueue::Entry *step = steps_->GetCurrent();
    // Contexts can be submitted just while a step is current, since the step tells which scene
    // receives them.
    if (!step) return common::LogError("Current RenderStep is NULL!");
    if (SceneContext *scene = step->GetScene()) scene->AddRenderContext(context);
}

ISceneContext *Renderer::GetCurrentSceneContext() const {
    return steps_->GetCurrent() ? steps_->GetCurrent()->GetScene() : nullptr;
}

IRenderTarget *Renderer::GetCurrentStepTarget() const {
    return steps_->GetCurrent() ? GetRenderTarget(steps_->GetCurrent()->target) : nullptr;
}

StepType Renderer::GetCurrentStepType() const {
    return steps_->GetCurrent() ? steps_->GetCurrent()->type : StepType::Default;
}

bool Renderer::GetCurrentTargetSize(int32_t &width, int32_t &height) const {
    float xRatio, yRatio;
    return GetCurrentTargetScale(width, height, xRatio, yRatio);
}

bool Renderer::GetCurrentTargetScale(int32_t &width, int32_t &height, float &xRatio, float &yRatio) const {
    const StepQueue::Entry *step = steps_->GetCurrent();
    const std::optional<Viewport> viewport = step ? FindTargetViewport(step->target) : std::nullopt;
    // On false all four outputs keep their old values, so the caller must test the result before
    // using them.
    if (!viewport) return false;
    width = viewport->width;
    height = viewport->height;
    const device::Viewport own = RenderTargetMgr::Instance().GetRenderTarget(step->target)->ToPhysicalPixels(*viewport);
    // The ratio is physical pixels per viewport unit: a viewport 1280 wide that covers 640
    // physical pixels gives 0.5.
    xRatio = float(own.right - own.left) / float(width);
    yRatio = float(own.bottom - own.top) / float(height);
    return true;
}

// --- The back buffer

void Renderer::SetBackgroundColor(math3d::Color32 color) {
    if (initialized_) BackBuffer().SetClearColor(color);
}

bool Renderer::ClearBackBuffer(math3d::Color32 color) {
    // The color comes from the caller, not from SetBackgroundColor. The back buffer supplies just
    // the clear flags.
    return initialized_ && D3DDevice::Instance().Clear(color, BackBuffer().GetClearFlags(), 1);
}

void Renderer::ResetDeviceStates() {
    if (initialized_) D3DDevice::Instance().GetDevice()->ResetStates();
}

} // namespace kivo::render
