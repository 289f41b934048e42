/*
 * Stands in for a graphics device by keeping what it is told. State setters overwrite private
 * members, and a draw copies those members into `draws`, while operations such as clears, target
 * changes and copies add a line of text to `calls`. The factory methods hand out resources that
 * live in main memory. At the end of a frame DoEndRender stores the frame number, and the swap
 * chain's Present then answers the capture requests and passes that number to the ResourceManager,
 * so Present has to follow the end of the frame.
 */
#include "tests/support/device/RecordingDevice.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/ShaderSource.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "tests/support/device/RecordingResources.h"

#include <cstdarg>
#include <cstring>

namespace kivo::tests {
namespace {

class RecordingVertexFormat final : public foundation::Implements<RecordingVertexFormat, device::IVertexFormat> {
public:
    static constexpr uint32_t kTypeId = 9002;
    static constexpr const char *kTypeName = "RecordingVertexFormat";

    bool Initialize(const device::StreamAssignment &assignment) override {
        // A second call is refused, so the values taken from the first assignment stay.
        if (initialized_) return false;
        streamCount_ = assignment.GetUsedStreamCount();
        vertexSize_ = assignment.GetVertexSize();
        hash_ = assignment.GetLayoutHash();
        return initialized_ = true;
    }
    uint64_t GetLayoutHash() const override { return hash_; }

private:
    uint64_t hash_ = 0;
};

// A buffer whose initialization fails.
class BrokenBuffer final : public RecordingVertexBuffer {
    // CreateResourceImpl hands this class out to let a vertex buffer fail in its initialization
    // instead of in its creation.
    bool DoInitialize(rm::ResourceUsage, const rm::VertexBufferDesc &) override { return false; }
};

} // namespace

// Writes the name without a terminating zero and puts its length into `size`: "a.vs a.ps" gives 9
// bytes. LoadPipeline builds a name from such bytes and their length, so a pipeline that is saved
// and loaded again keeps its name.
std::shared_ptr<char> RecordingPipeline::ToBinary(uint32_t *size) {
    *size = uint32_t(name.size());
    // The deleter is needed because the memory comes from new[]; a plain shared_ptr<char> would
    // call delete.
    std::shared_ptr<char> bytes(new char[name.size()], std::default_delete<char[]>());
    std::memcpy(bytes.get(), name.data(), name.size());
    return bytes;
}

RecordingDevice::RecordingDevice(uint32_t width, uint32_t height) : defines_(std::make_shared<fx::DefineMap>()) {
    // Initialize refuses a window of 0, so another value has to be given even though no window
    // exists.
    device::SwapChainParam param{.window = 1, .width = width, .height = height, .depthBits = 24, .stencilBits = 8};
    Initialize(param);
}
// Has to happen here, while the members and overrides of this class still exist; in the base
// destructor, virtual calls would no longer reach them.
RecordingDevice::~RecordingDevice() { Uninitialize(); }

bool RecordingDevice::Initialize(device::SwapChainParam &param) {
    if (IsInitialized() || !param.window) return false;
    caps_.textureUnits = kSamplerCount;
    caps_.separateAlphaBlend = caps_.twoSidedStencil = caps_.instancing = true;
    caps_.AddVertexProfile("vs_3_0");
    caps_.AddPixelProfile("ps_3_0");
    adapters_ = {device::ApiKind::GL, "GL", 0, {device::AdapterInfo{.modes = {{param.width, param.height}}}}};
    SetInitialized(std::make_shared<RecordingSwapChain>(*this, true, param));
    ResetStates();
    return true;
}

void RecordingDevice::Record(const char *format, ...) {
    if (!recording) return;
    // Longer texts are cut to 255 characters and still end with a zero.
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    calls.push_back(text);
}

void RecordingDevice::RecordDraw(const char *operation, const device::DrawParam &param) {
    // Record checks this as well, but the states would be copied for nothing without a check here.
    if (!recording) return;
    Record("%s", operation);
    // Copies the current values, so states that are set later do not change this entry. Textures,
    // pipeline and target are shared pointers: the entry keeps them alive, but changes to their
    // contents show through.
    draws.push_back({operation, param.Clone(), pipeline_, renderStates_, samplerStates_, textures_, GetRenderTarget(),
                     viewport_, scissor_});
}

void RecordingDevice::ApplyRenderState(uint32_t id, uint32_t value) {
    // An id outside the table is ignored without a message, and so are unknown samplers and units
    // in the next two methods.
    if (id < renderStates_.size()) renderStates_[id] = value;
}
void RecordingDevice::ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) {
    if (sampler < kSamplerCount && id < fx::kSamplerStateCount) samplerStates_[sampler][id] = value;
}
void RecordingDevice::SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) {
    if (unit < kSamplerCount) textures_[unit] = texture;
}

std::shared_ptr<fx::IPipeline> RecordingDevice::LoadPipeline(const char *data, uint32_t size, fx::PipelineContext *) {
    return std::make_shared<RecordingPipeline>(std::string(data, size));
}
// Compiles nothing; the result is only named after its sources. A vertex shader from "water.vs"
// without a pixel shader gives "water.vs -".
std::shared_ptr<fx::IPipeline> RecordingDevice::CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                                const std::shared_ptr<fx::ShaderSource> &pixel,
                                                                fx::PipelineContext *) {
    if (!compiles) return nullptr;
    return std::make_shared<RecordingPipeline>((vertex ? vertex->fileName : "-") + " " +
                                               (pixel ? pixel->fileName : "-"));
}

// Ends a state that a test has put into `state`: GetDeviceState returns Ok from here on.
device::DeviceState RecordingDevice::DoResetDevice() {
    Record("ResetDevice");
    return state = device::DeviceState::Ok;
}

bool RecordingDevice::SetViewport(const device::Viewport &viewport) {
    viewport_ = viewport;
    return true;
}

void RecordingDevice::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    // The color is padded to eight hexadecimal digits, so 0x00102030 appears as 00102030.
    Record("Clear %u %08x %g %u", flags, color.value, double(depth), stencil);
}

void RecordingDevice::BeginEvent(const char16_t *name) {
    std::string text;
    // Keeps the low byte of each character, which is enough for ASCII names. The name must not be
    // null and has to end with a zero.
    for (; *name; ++name) text += char(*name);
    Record("BeginEvent %s", text.c_str());
}

std::shared_ptr<device::IVertexFormat> RecordingDevice::CreateVertexFormat(const device::StreamAssignment &assignment) {
    // Each call makes a new object, even for a layout that was seen before; equal layouts can be
    // told by their hash.
    auto format = std::make_shared<RecordingVertexFormat>();
    return format->Initialize(assignment) ? format : nullptr;
}

image::PixelFormat RecordingDevice::GetColorFormat(bool alpha) const {
    return alpha ? image::PF_A8R8G8B8 : image::PF_R8G8B8;
}

std::unique_ptr<rm::KVResourceImpl> RecordingDevice::CreateResourceImpl(rm::ResourceType type) {
    // Counts down to the call that fails. With 2, the first call leaves 1 and goes on, the second
    // reaches 0 and fails, and from then on 0 skips the countdown. Resources other than vertex
    // buffers fail by returning null.
    if (failingCreation && !--failingCreation)
        return type == rm::ResourceType::VertexBuffer ? std::make_unique<BrokenBuffer>() : nullptr;
    switch (type) {
    case rm::ResourceType::VertexBuffer:
        return std::make_unique<RecordingVertexBuffer>();
    case rm::ResourceType::IndexBuffer:
        return std::make_unique<RecordingIndexBuffer>();
    case rm::ResourceType::Texture:
        return std::make_unique<RecordingTexture>();
    case rm::ResourceType::RenderSurface:
        return std::make_unique<RecordingSurface>();
    default:
        return nullptr;
    }
}

std::unique_ptr<rm::RenderTargetImpl> RecordingDevice::CreateRenderTargetImpl() {
    return std::make_unique<RecordingTarget>();
}

// The view takes only its size and format from the level; the face makes no difference.
std::unique_ptr<rm::RenderSurfaceImpl> RecordingDevice::CreateTextureSurfaceImpl(rm::TextureImpl &texture,
                                                                                 uint32_t level, uint32_t) {
    return std::make_unique<RecordingSurface>(texture, level);
}

std::unique_ptr<rm::TextureImpl> RecordingDevice::CreateTopLevelViewImpl(rm::TextureImpl &texture) {
    auto view = std::make_unique<RecordingTexture>();
    // The cast needs a RecordingTexture, which is the only kind of texture this class creates. The
    // view keeps a plain pointer to it.
    view->InitTopLevelView(static_cast<const RecordingTexture &>(texture));
    return view;
}

bool RecordingDevice::NeedsMemoryCopy(rm::ResourceType type) const {
    return needsMemoryCopy && (type == rm::ResourceType::VertexBuffer || type == rm::ResourceType::IndexBuffer);
}

// Drops the shared pointers that would keep resources alive, which includes those in the recorded
// draws. Tests have to look at `draws` before this runs; `calls` stays.
void RecordingDevice::ForgetDeviceObjects() {
    pipeline_.reset();
    // Empties the units but keeps their number, on which SetTexture relies when it writes by
    // index.
    textures_.assign(kSamplerCount, nullptr);
    draws.clear();
}

// The call is recorded even if the test has chosen to refuse it.
bool RecordingDevice::DoSetCurrentSwapChain(const std::shared_ptr<device::ISwapChain> &) {
    Record("DoSetCurrentSwapChain");
    return acceptsSwapChains;
}

void RecordingDevice::DoSetRenderTarget(rm::RenderTargetImpl *target) {
    if (target)
        Record("DoSetRenderTarget %ux%u", target->GetWidth(), target->GetHeight());
    else
        Record("DoSetRenderTarget none");
}

// Copies no pixels and reports success; the text holds the source as the number of its enumerator.
bool RecordingDevice::DoCopyTargetToTexture(const device::TargetCopy &copy, rm::TextureImpl &texture) {
    Record("DoCopyTargetToTexture %d to %ux%u level %u face %u", int(copy.source), texture.GetWidth(),
           texture.GetHeight(), copy.level, copy.face);
    return true;
}
bool RecordingDevice::DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) {
    Record("DoCopyTargetToSurface %ux%u", surface.GetWidth(), surface.GetHeight());
    return true;
}

void RecordingDevice::DoEndRender(uint32_t endedFrame) {
    Record("DoEndRender");
    // Present reads this number to say which frame is done.
    frame = endedFrame;
}

RecordingSwapChain::RecordingSwapChain(RecordingDevice &owner, bool primary, const device::SwapChainParam &param)
    : Implements(primary), owner_(owner) {
    // Sets the sizes before the chain counts as initialized.
    Reset(param);
    initialized_ = true;
}

void RecordingSwapChain::Present() {
    for (const auto &request : TakeCaptureRequests()) {
        std::shared_ptr<image::Surface> picture;
        // A chain with a width or height of 0 has no picture, so the request is answered with null
        // instead of being left open.
        if (width_ && height_) picture = std::make_shared<image::Surface>(width_, height_, image::PF_A8R8G8B8, 2u);
        request->OnCaptured(std::move(picture));
    }
    owner_.Record("Present");
    if (owner_.finishesFrames) rm::ResourceManager::Instance().ProcessCommits(owner_.frame);
}

bool RecordingSwapChain::Resize(uint32_t width, uint32_t height) {
    // The size is kept twice, in param_ and in the chain's own members, and both have to change
    // together.
    param_.width = width_ = width;
    param_.height = height_ = height;
    return true;
}

bool RecordingSwapChain::Reset(const device::SwapChainParam &param) {
    param_ = param;
    return Resize(param.width, param.height);
}

} // namespace kivo::tests
