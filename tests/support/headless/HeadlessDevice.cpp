/*
 * Runs real drawing code without a visible window and gives the result back as a picture. The
 * constructor makes an offscreen window and a device for it. A test then compiles an effect from
 * shader texts in memory and calls Show, whose callback selects the effect with Use and draws.
 * Failures to set up, to compile or to apply are thrown as exceptions, so a test does not go on
 * with a device or an effect that is missing.
 */
#include "tests/support/headless/HeadlessDevice.h"

#include "engine/d3d9device/D3D9Device.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/PipelineContext.h"
#include "engine/gles2device/GLES2DeviceWrapper.h"
#include "engine/rm/ResourceManager.h"
#include "platform/Window.h"

#include <cstdlib>
#include <stdexcept>

namespace kivo::tests {
namespace {

constexpr char kWindowClass[] = "Headless";

// Answers the compiler's requests for shader files from memory. Compile names them "a.vs" and
// "a.ps", and only the ending counts: whatever does not end in ".vs" gets the pixel shader.
class ShaderTexts final : public fx::IncludeOpener {
public:
    explicit ShaderTexts(const HeadlessDevice::Shaders &shaders) : shaders_(shaders) {}
    bool Locate(const std::string &, const std::string &name, std::string &path) override {
        path = name;
        return true;
    }
    bool Open(const std::string &path, std::string &text) override {
        text = path.ends_with(".vs") ? shaders_.vertex : shaders_.pixel;
        return true;
    }

private:
    // A copy, because the opener is shared and may outlive the caller's texts.
    const HeadlessDevice::Shaders shaders_;
};

// Connects the meaning of vertex data to the names of shader inputs. Shaders given to Compile have
// to use these names, as in "in vec2 position".
std::shared_ptr<fx::PipelineContext> NameInputs() {
    using device::Semantic;
    auto context = std::make_shared<fx::PipelineContext>();
    context->attributes = {{uint32_t(Semantic::Position), "position"},
                           {uint32_t(Semantic::Normal), "normal"},
                           {uint32_t(Semantic::Color0), "diffuse"},
                           {uint32_t(Semantic::BlendIndices), "blendIndices"}};
    // Relies on the texture coordinates having consecutive numbers: set 3 is TexCoord0 + 3 and
    // becomes "texcoord3".
    for (uint32_t set = 0; set < 8; ++set)
        context->attributes.push_back({uint32_t(Semantic::TexCoord0) + set, "texcoord" + std::to_string(set)});
    return context;
}

std::unique_ptr<device::KivoDevice> MakeDevice(HeadlessDevice::Drawing drawing) {
    if (drawing == HeadlessDevice::Drawing::Direct3D9) return std::make_unique<device::D3D9Device>();
    if (drawing == HeadlessDevice::Drawing::OnRenderThread) return std::make_unique<device::GLES2DeviceWrapper>();
    return std::make_unique<device::GLES2Device>();
}

} // namespace

HeadlessWindow::HeadlessWindow(uint32_t width, uint32_t height) {
    // The last argument keeps a value that is already set. This has to come before the window,
    // since SDL reads the variable when it starts its video part.
    setenv("SDL_VIDEODRIVER", "offscreen", false); // for benchmarks that are started by hand
    platform::RegisterWindowClass({.name = kWindowClass, .procedure = platform::DefaultWindowProc});
    handle_ = platform::CreateWindow(kWindowClass, "", platform::style::Visible, {0, 0, int(width), int(height)});
}

HeadlessWindow::~HeadlessWindow() {
    // The window goes first, as it still uses the class.
    platform::DestroyWindow(handle_);
    platform::UnregisterWindowClass(kWindowClass);
}

HeadlessDevice::Drawing HeadlessDevice::GetUsualDrawing() {
    // Only the presence of the variable counts, so a value of 0 also selects Direct3D 9.
    return std::getenv("KIVO_TEST_ON_DIRECT3D") ? Drawing::Direct3D9 : Drawing::AtOnce;
}

HeadlessDevice::HeadlessDevice(uint32_t width, uint32_t height, Drawing drawing)
    : window_(width, height), device_(MakeDevice(drawing)) {
    device::SwapChainParam param{.window = window_.GetHandle(), .depthBits = 24, .stencilBits = 8};
    if (!device_->Initialize(param)) throw std::runtime_error("there is no OpenGL device");
    device_->SetupThreads({});
}

// Clears to opaque black, depth 1 and stencil 0, so that a picture does not depend on the frame
// before.
Picture HeadlessDevice::Show(const std::function<void()> &draw) {
    device_->BeginRender();
    device_->Clear(device::ClearColor | device::ClearDepth | device::ClearStencil, math3d::Color32(0xff000000), 1, 0);
    draw();
    // Requested while the frame is still open, but read only after EndRender.
    const std::shared_ptr<Picture> picture = Picture::Request(*device_);
    device_->EndRender();
    return std::move(*picture);
}

std::shared_ptr<fx::Effect> HeadlessDevice::Compile(const Shaders &shaders) {
    fx::EffectCompiler compiler(*device_->GetDefineMap());
    compiler.SetOpener(std::make_shared<ShaderTexts>(shaders));
    // Wraps the parts into one technique with one pass. Culling is off, so the winding of a test's
    // triangles does not matter.
    const std::string source = shaders.declarations + " technique { pass { RS_CullMode = CullNone; " + shaders.states +
                               " VertexShader = \"a.vs\" vs main; PixelShader = \"a.ps\" ps main; } }";
    auto effect = compiler.Compile(source.c_str(), source.size(), device_.get(), NameInputs());
    // The message shows the effect's source but not the shader texts; errors in those have their
    // own message in Use.
    if (!effect) throw std::runtime_error("the effect does not compile: " + source);
    return effect;
}

void HeadlessDevice::Use(fx::Effect &effect) {
    // Compile writes a single technique with a single pass, and the two ones select them.
    if (!effect.ApplyPass(1, 1, device_.get())) throw std::runtime_error("the effect's shaders do not compile");
}

void HeadlessDevice::DrawTexture(const std::shared_ptr<rm::KVResource> &texture) {
    // Compiled at the first call and kept for later ones. The filters take the nearest texel, so
    // colors are not mixed.
    if (!showTexture_)
        showTexture_ = Compile({
            .vertex = "in vec2 position; out vec2 uv;"
                      "void main() { gl_Position = vec4(position, 0, 1); uv = position * .5 + .5; }",
            .pixel = "uniform sampler2D picture; in vec2 uv; out vec4 result;"
                     "void main() { result = texture(picture, uv); }",
            .declarations = "texture picture;",
            .states = "RS_ZTest = false; SamplerTexture[0] = picture; SS_MinFilter[0] = FilterNearest;"
                      "SS_MagFilter[0] = FilterNearest;",
        });
    // The shader turns positions from -1 to 1 into coordinates from 0 to 1. The corner at 3 gets
    // 2, but the viewport ends at position 1, where the coordinate is 1, so the texture fills it
    // exactly once.
    constexpr float corners[][3] = {{-1, -1}, {3, -1}, {-1, 3}}; // one triangle that covers the whole viewport
    const device::SharedAssignment layout = device::GetPosStreamAssignment();
    auto triangle = std::make_shared<device::DrawVerticeParam>();
    triangle->format = device_->CreateVertexFormat(*layout);
    triangle->slots = std::make_shared<device::BufferSlots>(*layout);
    // Three corners of two floats, 24 bytes in all.
    triangle->slots->SetBuffer(
        0, rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{sizeof corners, corners}));
    triangle->primitiveCount = 1;

    const uint32_t picture = showTexture_->FindParam("picture");
    // Has to be set before Use, which applies the pass with its parameters.
    showTexture_->SetParamData(picture, texture);
    Use(*showTexture_);
    device_->Draw(triangle);
    // The effect is kept, and would otherwise hold on to the texture after the draw.
    showTexture_->SetParamData(picture, std::shared_ptr<rm::KVResource>());
    // Keeps the states of this pass, such as the disabled depth test, from affecting the draws
    // that follow.
    device_->ResetStates();
}

} // namespace kivo::tests
