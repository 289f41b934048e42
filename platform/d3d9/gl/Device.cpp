/*
 * Implements a Direct3D 9 device on OpenGL for the one thread that draws. Setters record what they
 * get in a State, and each draw runs Prepare, which applies the targets, finds or links the
 * program, and then sends render states, samplers, constants and streams. Copies between surfaces
 * go past Prepare and call BeginCopy first, so that the next draw restores what they disturb.
 * Losing the device drops the OpenGL context, after which draws succeed without effect until Reset
 * has made a new one.
 */
#include "platform/d3d9/gl/Device.h"

#include "platform/GLContext.h"
#include "platform/d3d9/gl/Buffer.h"
#include "platform/d3d9/gl/Factory.h"
#include "platform/d3d9/gl/Image.h"
#include "platform/d3d9/gl/RenderStates.h"
#include "platform/d3d9/gl/Samplers.h"
#include "platform/d3d9/gl/Streams.h"
#include "platform/d3d9/gl/Targets.h"

#include <utility>

namespace platform::d3d9 {
namespace {

// Each primitive adds verticesEach vertices; a strip or fan needs verticesOnce more to start.
struct Primitive {
    GLenum mode;
    uint32_t verticesEach, verticesOnce;

    // A strip of 3 triangles takes 3 * 1 + 2 = 5 vertices. No primitives take no vertices, not the
    // 2 for the start. The product has 64 bits because a list can have more than 2^32 vertices.
    uint64_t CountVertices(uint32_t count) const { return count ? uint64_t(count) * verticesEach + verticesOnce : 0; }
};
// Indexed by D3DPRIMITIVETYPE.
constexpr Primitive kPrimitives[] = {{GL_POINTS, 1, 0},    {GL_LINES, 2, 0},          {GL_LINE_STRIP, 1, 1},
                                     {GL_TRIANGLES, 3, 0}, {GL_TRIANGLE_STRIP, 1, 2}, {GL_TRIANGLE_FAN, 1, 2}};

HRESULT Accept(bool isValid) { return isValid ? D3D_OK : D3DERR_INVALIDCALL; }

RECT GetWhole(const IDirect3DSurface9 &surface) {
    const D3DSURFACE_DESC desc = surface.GetDesc();
    return {0, 0, int(desc.Width), int(desc.Height)};
}

// Empty and mirrored rectangles fail too. `whole` must start at 0, 0, as those from GetWhole do,
// because its left and top are not read.
bool IsWithin(const RECT &rect, const RECT &whole) {
    return rect.left >= 0 && rect.left < rect.right && rect.right <= whole.right && rect.top >= 0 &&
           rect.top < rect.bottom && rect.bottom <= whole.bottom;
}

class Device;
// The device of this thread. LoseDevice finds the device through it, CreateGLDevice refuses a
// second one, and PrepareShaders uses it to recognize the thread that draws.
thread_local Device *t_device = nullptr;

class Device final : public Factory {
public:
    explicit Device(WindowHandle window) : window_(window) { t_device = this; }
    ~Device() override {
        DropContext();
        t_device = nullptr;
    }

    void OnDeviceLost(const Loss &loss) {
        DropContext();
        loss_ = loss;
    }

    // --- The window

    HRESULT TestCooperativeLevel() override {
        if (context_) return D3D_OK;
        // With 2 polls, two calls report the loss and count down, and the third tells the
        // application that it may try Reset.
        if (!loss_.polls) return D3DERR_DEVICENOTRESET;
        --loss_.polls;
        return loss_.isDriverError ? D3DERR_DRIVERINTERNALERROR : D3DERR_DEVICELOST;
    }

    HRESULT Reset(D3DPRESENT_PARAMETERS *parameters) override {
        // The old State must go first: its targets may hold the back buffer and the depth buffer,
        // and Recreate refuses to continue while anyone but the device holds them. So the states
        // are back at their defaults even if Reset fails.
        state_ = std::make_unique<State>();
        const HRESULT result = Recreate(*parameters);
        // Without a context, TestCooperativeLevel goes on asking for a Reset and draws do nothing,
        // so no half-made set of surfaces is used.
        if (Failed(result)) DropContext();
        return result;
    }

    HRESULT Present() override {
        if (!context_) return D3DERR_DEVICELOST;
        gl_->FitToWindow();
        BeginCopy();
        const RECT whole = GetWhole(*backBuffer_);
        // OpenGL cannot scale a multisampled source in a blit, and the window may have another
        // size than the back buffer. So the samples are first joined at the same size, and the
        // window gets its picture from the result.
        if (joined_) Copy(*context_, *backBuffer_, whole, *joined_, {whole.right, whole.bottom});
        CopyToWindow(*context_, joined_ ? *joined_ : *backBuffer_, gl_->GetWindowSize());
        gl_->SwapBuffers();
        // After a deletion, a new texture or buffer can get the number of an old one. A remembered
        // binding would then seem to be up to date although it is not, so both caches forget
        // theirs.
        if (context_->Sweep()) {
            state_->samplers.InvalidateBindings();
            state_->streams.InvalidateBindings();
        }
        return D3D_OK;
    }

    // The exchange sets the flag in either case: a second BeginScene fails but leaves the scene
    // open, and an EndScene without a scene fails and changes nothing.
    HRESULT BeginScene() override { return Accept(!std::exchange(isInScene_, true)); }
    HRESULT EndScene() override { return Accept(std::exchange(isInScene_, false)); }

    // --- Targets

    HRESULT SetRenderTarget(uint32_t index, const Ref<IDirect3DSurface9> &surface) override {
        if (index >= kTargetCount || !CanBind(surface, false)) return D3DERR_INVALIDCALL;
        state_->targets.SetColor(index, surface);
        // A new first target sets the viewport and the scissor to its whole area, so a caller that
        // wants others must set them afterwards. Other targets leave both alone.
        if (index == 0 && surface) Cover(*surface);
        return D3D_OK;
    }

    HRESULT SetDepthStencilSurface(const Ref<IDirect3DSurface9> &surface) override {
        if (!CanBind(surface, true)) return D3DERR_INVALIDCALL;
        state_->targets.SetDepth(surface);
        state_->states.SetDepthFormat(surface ? GetShape(*surface).format : nullptr);
        // The depth surface decides the area only if there is no first color target.
        if (surface && !state_->targets.GetColor(0)) Cover(*surface);
        return D3D_OK;
    }

    HRESULT GetRenderTarget(uint32_t index, Ref<IDirect3DSurface9> *surface) override {
        // The assignment is part of the test: an empty slot stores null and fails, while an index
        // out of range leaves *surface untouched.
        return Accept(index < kTargetCount && (*surface = state_->targets.GetColor(index)));
    }

    HRESULT GetDepthStencilSurface(Ref<IDirect3DSurface9> *surface) override {
        return Accept(bool(*surface = state_->targets.GetDepth()));
    }

    HRESULT Clear(uint32_t flags, uint32_t argb, float depth, uint32_t stencil) override {
        // While the device is lost, clearing and drawing report success and do nothing. The
        // application learns of the loss from Present or TestCooperativeLevel.
        if (!context_) return D3D_OK;
        // OpenGL clears the framebuffer that is bound, so the targets must be applied first.
        if (!state_->targets.Apply(*context_)) return D3DERR_INVALIDCALL;
        state_->states.Clear(flags, argb, depth, stencil);
        return D3D_OK;
    }

    HRESULT UpdateSurface(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) override {
        const RECT from = rect ? *rect : GetWhole(source);
        if (!IsWithin(from, GetWhole(source))) return D3DERR_INVALIDCALL;
        // The size is that of the source rectangle, so nothing is scaled: 64 by 32 pixels stay 64
        // by 32. StretchRect passes the size of the whole destination instead.
        return CopyInto(source, from, destination, {from.right - from.left, from.bottom - from.top});
    }

    HRESULT StretchRect(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) override {
        const RECT from = rect ? *rect : GetWhole(source), to = GetWhole(destination);
        if (!IsWithin(from, GetWhole(source))) return D3DERR_INVALIDCALL;
        return CopyInto(source, from, destination, {to.right, to.bottom});
    }

    HRESULT GetRenderTargetData(IDirect3DSurface9 &source, IDirect3DSurface9 &destination) override {
        const Image::Shape &from = GetShape(source), &to = GetShape(destination);
        // The source must be drawable and not multisampled. The destination must have no OpenGL
        // target, and the same format and size, so the pixels need neither conversion nor scaling.
        if (!from.isDrawnTo || from.samples || to.target || from.format != to.format ||
            GetWhole(source) != GetWhole(destination))
            return D3DERR_INVALIDCALL;
        // Unlike a draw, this must report the loss, or the caller would take the old contents of
        // the destination for the picture.
        if (!context_) return D3DERR_DEVICELOST;
        BeginCopy();
        return Accept(CopyToMemory(*context_, source, destination));
    }

    // --- States

    HRESULT SetViewport(const D3DVIEWPORT9 &viewport) override {
        state_->states.SetViewport(viewport);
        return D3D_OK;
    }

    HRESULT SetScissorRect(const RECT &rect) override {
        state_->states.SetScissor(rect);
        return D3D_OK;
    }

    HRESULT SetRenderState(D3DRENDERSTATETYPE state, uint32_t value) override {
        if (state >= kRenderStateTypeCount) return D3DERR_INVALIDCALL;
        state_->states.Set(state, value);
        return D3D_OK;
    }

    HRESULT SetSamplerState(uint32_t sampler, D3DSAMPLERSTATETYPE state, uint32_t value) override {
        if (sampler >= kSamplerCount || state >= kSamplerStateTypeCount) return D3DERR_INVALIDCALL;
        state_->samplers.Set(sampler, state, value);
        return D3D_OK;
    }

    HRESULT SetTexture(uint32_t sampler, const Ref<IDirect3DBaseTexture9> &texture) override {
        if (sampler >= kSamplerCount) return D3DERR_INVALIDCALL;
        state_->samplers.SetTexture(sampler, texture);
        return D3D_OK;
    }

    HRESULT SetVertexShader(const Ref<IDirect3DVertexShader9> &shader) override {
        state_->vertexShader = shader;
        // The next draw looks for the program of the new pair. This happens even if the same
        // shader is set again, and then all constants are sent again too.
        state_->program = nullptr;
        return D3D_OK;
    }

    HRESULT SetPixelShader(const Ref<IDirect3DPixelShader9> &shader) override {
        state_->pixelShader = shader;
        state_->program = nullptr;
        return D3D_OK;
    }

    void PrepareShaders(const IDirect3DVertexShader9 &vertex, const IDirect3DPixelShader9 &pixel) override {
        // Only other threads link ahead of time. The thread that draws gets its program in
        // UseShaders.
        if (t_device == this) return;
        // Held until the program is done, so that DropContext on the thread that draws cannot take
        // the contexts away in the meantime.
        std::lock_guard lock(contextLock_);
        if (!context_) return;
        // Made on the first use and kept for later calls. If that fails, the next call tries
        // again.
        if (!preparingGL_) preparingGL_ = gl_->CreateShared();
        if (!preparingGL_ || !preparingGL_->MakeCurrent()) return;
        pixel.GetShader().PrepareProgram(*context_, vertex.GetShader());
        // A context can be current on only one thread at a time, so it must be free for whichever
        // thread calls next.
        GLContext::Release();
    }

    // This and the next five only store values, so they need no context. Prepare sends the changed
    // ones.
    HRESULT SetVertexShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) override {
        return GetConstants(Stage::Vertex).Set<D3DXRS_BOOL>(first, values, count);
    }
    HRESULT SetVertexShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) override {
        return GetConstants(Stage::Vertex).Set<D3DXRS_INT4>(first, values, count);
    }
    HRESULT SetVertexShaderConstantF(uint32_t first, const float *values, uint32_t count) override {
        return GetConstants(Stage::Vertex).Set<D3DXRS_FLOAT4>(first, values, count);
    }
    HRESULT SetPixelShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) override {
        return GetConstants(Stage::Pixel).Set<D3DXRS_BOOL>(first, values, count);
    }
    HRESULT SetPixelShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) override {
        return GetConstants(Stage::Pixel).Set<D3DXRS_INT4>(first, values, count);
    }
    HRESULT SetPixelShaderConstantF(uint32_t first, const float *values, uint32_t count) override {
        return GetConstants(Stage::Pixel).Set<D3DXRS_FLOAT4>(first, values, count);
    }

    // --- Draws

    HRESULT SetVertexDeclaration(const Ref<IDirect3DVertexDeclaration9> &declaration) override {
        state_->streams.SetDeclaration(declaration);
        return D3D_OK;
    }

    HRESULT SetStreamSource(uint32_t stream, const Ref<IDirect3DVertexBuffer9> &buffer, uint32_t offset,
                            uint32_t stride) override {
        if (stream >= kStreamCount) return D3DERR_INVALIDCALL;
        state_->streams.SetSource(stream, buffer, offset, stride);
        return D3D_OK;
    }

    HRESULT SetStreamSourceFreq(uint32_t stream, uint32_t frequency) override {
        return Accept(stream < kStreamCount && state_->streams.SetFrequency(stream, frequency));
    }

    HRESULT SetIndices(const Ref<IDirect3DIndexBuffer9> &buffer) override {
        state_->streams.SetIndices(buffer);
        return D3D_OK;
    }

    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, uint32_t firstVertex, uint32_t primitiveCount) override {
        if (!context_) return D3D_OK;
        // The type is checked before Prepare, so a bad one sends nothing and never indexes the
        // table.
        if (type >= std::size(kPrimitives) || !Prepare()) return D3DERR_INVALIDCALL;
        const uint64_t count = kPrimitives[type].CountVertices(primitiveCount);
        // glDrawArrays takes signed 32-bit numbers. The sum has 64 bits and cannot wrap: first
        // vertex 2147483000 with 1000 vertices is refused.
        if (firstVertex + count > INT32_MAX) return D3DERR_INVALIDCALL;
        if (state_->program->IsLinked()) glDrawArrays(kPrimitives[type].mode, GLint(firstVertex), GLsizei(count));
        return D3D_OK;
    }

    // The two unnamed parameters describe the range of vertices in use, which the OpenGL call does
    // not ask for.
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int32_t baseVertex, uint32_t, uint32_t, uint32_t firstIndex,
                                 uint32_t primitiveCount) override {
        if (!context_) return D3D_OK;
        const IDirect3DIndexBuffer9 *indices = state_->streams.ApplyIndices(*context_);
        if (type >= std::size(kPrimitives) || !indices || !Prepare()) return D3DERR_INVALIDCALL;
        const uint64_t count = kPrimitives[type].CountVertices(primitiveCount);
        const uint64_t size = indices->format == D3DFMT_INDEX32 ? 4 : 2;
        // With 16-bit indices, 10 triangles from index 90 need (90 + 30) * 2 = 240 bytes. Passing
        // this test also means that the count fits into GLsizei, because a buffer has less than
        // 2^32 bytes and an index at least 2.
        if ((firstIndex + count) * size > indices->GetBuffer().size) return D3DERR_INVALIDCALL;
        if (!state_->program->IsLinked()) return D3D_OK;
        // The pointer argument is really an offset in bytes into the bound index buffer. An
        // instance count of 0 draws one instance.
        glDrawElementsInstancedBaseVertex(kPrimitives[type].mode, GLsizei(count),
                                          size == 4 ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT,
                                          reinterpret_cast<const void *>(firstIndex * size),
                                          GLsizei(std::max(state_->streams.GetInstanceCount(), 1u)), baseVertex);
        return D3D_OK;
    }

    std::string GetShaderErrors() const override { return state_->program ? state_->program->GetErrors() : ""; }

private:
    // Everything that Reset sets back to its defaults. A new State does not know what is set in OpenGL, so it sends
    // everything again.
    struct State {
        // Comes from the pixel shader, so it is cleared whenever a shader is replaced. It never
        // reaches a new context, because Reset makes a new State.
        Program *program = nullptr; // linked from the two shaders, and in use; null: the next draw finds it
        Ref<IDirect3DVertexShader9> vertexShader;
        Ref<IDirect3DPixelShader9> pixelShader;
        Targets targets;
        RenderStates states;
        Streams streams;
        Samplers samplers;
        std::array<Constants, 2> constants; // by stage
    };

    Constants &GetConstants(Stage stage) { return state_->constants[size_t(stage)]; }

    // Null passes, because it unbinds. Any other surface must be drawable, and have a depth format
    // exactly if it is bound as depth.
    static bool CanBind(const Ref<IDirect3DSurface9> &surface, bool asDepth) {
        return !surface || (GetShape(*surface).isDrawnTo && GetShape(*surface).format->IsDepth() == asDepth);
    }

    void Cover(const IDirect3DSurface9 &surface) {
        const RECT whole = GetWhole(surface);
        state_->states.SetViewport({.Width = whole.right, .Height = whole.bottom});
        state_->states.SetScissor(whole);
    }

    // Must precede every copy. OpenGL clips blits to the scissor rectangle, and a copy binds other
    // framebuffers, so the next Apply must not rely on the binding it remembers.
    void BeginCopy() {
        state_->states.SuspendScissor();
        state_->targets.InvalidateBinding();
    }

    HRESULT CopyInto(IDirect3DSurface9 &source, const RECT &from, IDirect3DSurface9 &destination, Size size) {
        const Image::Shape &read = GetShape(source), &drawn = GetShape(destination);
        // Both surfaces need an OpenGL target, and color cannot be copied to depth or back. Bad
        // arguments are refused before the context is checked, so they fail in the same way while
        // the device is lost.
        if (!read.target || !drawn.target || read.format->IsDepth() != drawn.format->IsDepth() ||
            !IsWithin({0, 0, size.width, size.height}, GetWhole(destination)))
            return D3DERR_INVALIDCALL;
        if (!context_) return D3D_OK;
        BeginCopy();
        return Accept(Copy(*context_, source, from, destination, size));
    }

    // Sends all that has changed since the last draw.
    bool Prepare() {
        State &state = *state_;
        // UseShaders must run before the constants and streams are handled below, because it marks
        // them to be sent again.
        if (!state.targets.Apply(*context_) || (!state.program && !UseShaders())) return false;
        Program &program = *state.program;
        // Succeeds without sending anything. The callers check IsLinked again before they draw.
        if (!program.IsLinked()) return true;
        state.states.Apply();
        state.samplers.Apply(*context_, program.GetTextures());
        program.SendViewportSize(state.states.GetViewportSize());
        for (const Stage stage : {Stage::Vertex, Stage::Pixel}) {
            if (!GetConstants(stage).HasChanges()) continue;
            program.SendConstants(stage, GetConstants(stage));
            GetConstants(stage).ClearChanges();
        }
        return state.streams.Apply(*context_, state.vertexShader->GetShader().code->attributes);
    }

    // If the driver refuses the shaders, the first draw with them fails. Later ones succeed, but draw nothing.
    bool UseShaders() {
        State &state = *state_;
        if (!state.vertexShader || !state.pixelShader) return false;
        Shader &vertex = state.vertexShader->GetShader(), &pixel = state.pixelShader->GetShader();
        Program *known = pixel.FindProgram(*context_, vertex);
        state.program = known ? known : &pixel.AddProgram(*context_, vertex);
        // `known` is null if the program was only just added, which makes this draw fail. The next
        // draw finds the program, and the same line returns true.
        if (!state.program->IsLinked()) return known;
        glUseProgram(state.program->GetName());
        // This program may have missed constants that were set while another one was in use.
        for (Constants &constants : state.constants) constants.MarkAllChanged();
        state.streams.Rematch();
        return true;
    }

    HRESULT Recreate(D3DPRESENT_PARAMETERS &parameters) {
        if (loss_.polls) return D3DERR_DEVICELOST;
        // With 2 failed resets, two calls fail here and the third goes on. They count only after
        // TestCooperativeLevel has used up the polls.
        if (loss_.failedResets) return --loss_.failedResets, D3DERR_DEVICELOST;
        // The device itself holds one reference to each. A higher count means that the application
        // has not released the surface, as Direct3D 9 demands before a Reset.
        if (backBuffer_.use_count() > 1 || depthBuffer_.use_count() > 1) return D3DERR_INVALIDCALL;
        // The window is touched only if the mode changes. This comes before its size is read
        // below, because the switch can change the size.
        if (std::exchange(isWindowed_, parameters.Windowed) != parameters.Windowed)
            SetFullScreen(window_, !parameters.Windowed);
        if (!context_ && !CreateContext()) return D3DERR_NOTAVAILABLE;
        gl_->SetSwapInterval(int(parameters.PresentationInterval));

        // Zero stands for the size of the window. The result is written into the caller's
        // structure.
        if (!parameters.BackBufferWidth) parameters.BackBufferWidth = uint32_t(GetClientSize(window_).width);
        if (!parameters.BackBufferHeight) parameters.BackBufferHeight = uint32_t(GetClientSize(window_).height);
        if (const HRESULT result = CreateSurfaces(parameters); Failed(result)) return result;
        // Also sets the viewport and the scissor of the new State to the whole back buffer.
        SetRenderTarget(0, backBuffer_);
        SetDepthStencilSurface(depthBuffer_);
        // Applying the targets now lets Reset report surfaces that OpenGL refuses, rather than the
        // first draw.
        return state_->targets.Apply(*context_) ? D3D_OK : D3DERR_OUTOFMEMORY;
    }

    HRESULT CreateSurfaces(const D3DPRESENT_PARAMETERS &parameters) {
        // Clears all three because not all are made again: Present takes a joined_ that is not
        // null as the sign that samples must be joined.
        backBuffer_ = depthBuffer_ = joined_ = nullptr;
        const uint32_t width = parameters.BackBufferWidth, height = parameters.BackBufferHeight;
        const uint32_t samples = parameters.MultiSampleType;
        HRESULT result = CreateRenderTarget({width, height, parameters.BackBufferFormat, samples}, &backBuffer_);
        if (!Failed(result) && GetShape(*backBuffer_).samples)
            result = CreateRenderTarget({width, height, parameters.BackBufferFormat}, &joined_);
        if (!Failed(result) && parameters.EnableAutoDepthStencil)
            result =
                CreateDepthStencilSurface({width, height, parameters.AutoDepthStencilFormat, samples}, &depthBuffer_);
        return result;
    }

    bool CreateContext() {
        std::lock_guard lock(contextLock_);
        GLFormat format{.depthBits = 0, .stencilBits = 0}; // the window is only copied to
        gl_ = GLContext::Create(window_, format);
        // The constructor of Context calls OpenGL, so the context must be current by then. On
        // failure context_ stays null, and Reset cleans up the rest.
        if (gl_ && gl_->MakeCurrent()) context_ = std::make_shared<Context>();
        return context_ != nullptr;
    }

    void DropContext() {
        std::lock_guard lock(contextLock_);
        // Resources may keep the old Context alive through their names. Its address therefore
        // cannot be used again while they do, which Name::IsOf relies on to tell the two apart.
        context_.reset();
        if (gl_) GLContext::Release(); // release first, because a thread of the driver may still be using it
        preparingGL_.reset();
        gl_.reset();
    }

    std::unique_ptr<State> state_;
    const WindowHandle window_;
    std::mutex contextLock_;           // protects the next two, which only the thread that draws changes
    std::shared_ptr<Context> context_; // null while the device is lost
    std::shared_ptr<GLContext> gl_;
    std::shared_ptr<GLContext> preparingGL_; // for PrepareShaders; protected by contextLock_
    Ref<IDirect3DSurface9> backBuffer_, depthBuffer_;
    Ref<IDirect3DSurface9> joined_; // the resolved back buffer, if that is multisampled
    // What is left of a simulated or real loss: TestCooperativeLevel counts down the polls, then
    // Recreate the failed resets.
    Loss loss_;
    bool isWindowed_ = true;
    bool isInScene_ = false;
};

} // namespace

HRESULT CreateGLDevice(WindowHandle window, D3DPRESENT_PARAMETERS *parameters, Ref<IDirect3DDevice9> *device) {
    if (t_device) return D3DERR_INVALIDCALL;
    auto made = std::make_shared<Device>(window);
    const HRESULT result = made->Reset(parameters);
    // *device changes only on success. Otherwise the device is destroyed on return, which clears
    // t_device, so this thread can try again.
    if (!Failed(result)) *device = std::move(made);
    return result;
}

// Affects only the device of the calling thread, and returns false if there is none.
bool LoseDevice(const Loss &loss) {
    if (t_device) t_device->OnDeviceLost(loss);
    return t_device != nullptr;
}

} // namespace platform::d3d9
