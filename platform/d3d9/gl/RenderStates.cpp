/*
 * Keeps Direct3D's render states as plain numbers and translates them into OpenGL calls just
 * before a draw. The setters store a value and mark its group in `due_`, and `Apply` sends the
 * marked groups whole. `Clear` and `SuspendScissor` change OpenGL's state at once, past the stored
 * values, so they mark the groups that they disturb and the next draw restores them. Code that
 * touches such state elsewhere has to do the same, because nothing is read back from OpenGL.
 */
#include "platform/d3d9/gl/RenderStates.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

// Everything is drawn upside down, which reverses the winding: OpenGL's front faces are clockwise on the screen.

namespace platform::d3d9 {
namespace {

// Each value is a bit of `due_`. A group holds the states that one Apply method sends together.
enum Group : uint32_t {
    kDepth = 1 << 0,
    kDepthBias = 1 << 1,
    kStencil = 1 << 2,
    kBlending = 1 << 3,
    kScissor = 1 << 4,
    kColorMask = 1 << 5,
    kFaces = 1 << 6,
    kViewport = 1 << 7,
};

// The states of a group are consecutive. Each entry has the last state of a group.
constexpr std::pair<D3DRENDERSTATETYPE, Group> kGroupEnds[] = {
    {D3DRS_ZWRITEENABLE, kDepth},    {D3DRS_DEPTHBIAS, kDepthBias},       {D3DRS_CCW_STENCILZFAIL, kStencil},
    {D3DRS_BLENDOPALPHA, kBlending}, {D3DRS_SCISSORTESTENABLE, kScissor}, {D3DRS_COLORWRITEENABLE, kColorMask},
    {D3DRS_FILLMODE, kFaces}};

// Spreads the group ends over a table with an entry for each state. States after the last end keep
// 0, so `Set` stores them but makes nothing due.
constexpr auto kGroupOf = [] {
    std::array<uint32_t, kRenderStateTypeCount> groups{};
    // `state` runs on from one entry to the next, so the entries must be in ascending order. An
    // entry that is out of order would get no states.
    for (uint32_t state = 0; const auto &[last, group] : kGroupEnds)
        while (state <= last) groups[state++] = group;
    return groups;
}();

// Default values. All other states are 0.
constexpr std::pair<D3DRENDERSTATETYPE, uint32_t> kFirstValues[] = {
    {D3DRS_ZENABLE, true},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_ZWRITEENABLE, true},
    {D3DRS_STENCILMASK, ~0u},
    {D3DRS_STENCILWRITEMASK, ~0u},
    {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
    {D3DRS_CCW_STENCILFUNC, D3DCMP_ALWAYS},
    {D3DRS_BLENDFACTOR, ~0u},
    {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_SRCBLENDALPHA, D3DBLEND_ONE},
    {D3DRS_COLORWRITEENABLE, 15},
    {D3DRS_CULLMODE, D3DCULL_CCW},
};

// In the order of D3DCMPFUNC, so entries must keep their places.
constexpr GLenum kComparisons[] = {GL_NEVER,   GL_LESS,     GL_EQUAL,  GL_LEQUAL,
                                   GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
// GL_INCR and GL_DECR stop at the limits, like D3DSTENCILOP_INCRSAT and DECRSAT. Direct3D's plain
// INCR and DECR wrap around, which is why they map to the last two.
constexpr GLenum kStencilOperations[] = {GL_KEEP, GL_ZERO,   GL_REPLACE,   GL_INCR,
                                         GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
constexpr GLenum kFactors[] = {GL_ZERO,
                               GL_ONE,
                               GL_SRC_COLOR,
                               GL_ONE_MINUS_SRC_COLOR,
                               GL_SRC_ALPHA,
                               GL_ONE_MINUS_SRC_ALPHA,
                               GL_DST_ALPHA,
                               GL_ONE_MINUS_DST_ALPHA,
                               GL_DST_COLOR,
                               GL_ONE_MINUS_DST_COLOR,
                               GL_SRC_ALPHA_SATURATE,
                               GL_CONSTANT_COLOR,
                               GL_ONE_MINUS_CONSTANT_COLOR};
constexpr GLenum kBlendOperations[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};

// Returns `on`.
bool Enable(GLenum what, bool on) {
    // Callers skip the parameters of a feature that is off. They are not lost: turning the feature
    // on marks the same group, which then sends them all.
    on ? glEnable(what) : glDisable(what);
    return on;
}

// Nothing is drawn that far out, and sums of such numbers still fit into an int.
int Limit(int coordinate) { return std::clamp(coordinate, -(1 << 29), 1 << 29); }

// An intersection can be empty, with its right edge left of its left one. Edges of 100 and 60 give
// the width 0, not -40, which OpenGL would reject while keeping the old rectangle. The top serves
// as y without a flip, because the picture is upside down.
void SendScissor(const RECT &rect) {
    glScissor(rect.left, rect.top, std::max(rect.right - rect.left, 0), std::max(rect.bottom - rect.top, 0));
}

} // namespace

// Nothing needs to be marked here, since `due_` starts with all bits set.
RenderStates::RenderStates() {
    for (const auto &[state, value] : kFirstValues) values_[state] = value;
}

// A value that is set again costs no OpenGL call. The state is used as an index unchecked, so it
// must be below kRenderStateTypeCount.
void RenderStates::Set(D3DRENDERSTATETYPE state, uint32_t value) {
    if (std::exchange(values_[state], value) != value) due_ |= kGroupOf[state];
}

void RenderStates::SetViewport(const D3DVIEWPORT9 &viewport) {
    viewport_ = {
        Limit(viewport.X), Limit(viewport.Y), std::max(Limit(viewport.Width), 0), std::max(Limit(viewport.Height), 0),
        viewport.MinZ,     viewport.MaxZ};
    due_ |= kViewport;
}

void RenderStates::SetScissor(const RECT &rect) {
    // Limiting each edge to 2^29 keeps the later subtraction in range: the width is at most 2^30.
    scissor_ = {Limit(rect.left), Limit(rect.top), Limit(rect.right), Limit(rect.bottom)};
    due_ |= kScissor;
}

// The unit of the depth bias and the presence of a stencil depend on the format. Formats are
// compared by address, and the pointer is kept, so the format must outlive its use here.
void RenderStates::SetDepthFormat(const Format *format) {
    if (std::exchange(depthFormat_, format) != format) due_ |= kDepthBias | kStencil;
}

void RenderStates::ApplyDue() {
    if (due_ & kDepth) ApplyDepth();
    if (due_ & kDepthBias) ApplyDepthBias();
    if (due_ & kStencil) ApplyStencil();
    if (due_ & kBlending) ApplyBlending();
    if (due_ & kScissor) ApplyScissor();
    if (due_ & kColorMask) ApplyColorMask();
    if (due_ & kFaces) ApplyFaces();
    if (due_ & kViewport) ApplyViewport();
    // Also clears the initial bits that belong to no group. Otherwise `Apply` would come here for
    // every draw.
    due_ = 0;
}

void RenderStates::ApplyDepth() const {
    // Without the depth test OpenGL writes no depth either, so the mask does not matter then.
    if (!Enable(GL_DEPTH_TEST, values_[D3DRS_ZENABLE])) return;
    glDepthFunc(Pick(kComparisons, values_[D3DRS_ZFUNC]));
    glDepthMask(values_[D3DRS_ZWRITEENABLE] != 0);
}

// Direct3D's unit is the whole depth range, OpenGL's the smallest step of the surface.
void RenderStates::ApplyDepthBias() const {
    // Direct3D passes these floats as raw bits: 1.0f arrives as 0x3F800000. A numeric conversion
    // would give about a billion.
    const auto scale = std::bit_cast<float>(values_[D3DRS_SLOPESCALEDEPTHBIAS]);
    const auto bias = std::bit_cast<float>(values_[D3DRS_DEPTHBIAS]);
    // The test for a format also guards its use in the next call. With 24 bits, a bias of 0.0001
    // becomes 0.0001 * 2^24, about 1678 steps.
    if (Enable(GL_POLYGON_OFFSET_FILL, depthFormat_ && (scale != 0 || bias != 0)))
        glPolygonOffset(scale, std::ldexp(bias, depthFormat_->code == D3DFMT_D32 ? 32 : 24));
}

void RenderStates::ApplyStencil() const {
    const bool hasStencil = depthFormat_ && depthFormat_->kind == Format::DepthStencil;
    if (!Enable(GL_STENCIL_TEST, hasStencil && values_[D3DRS_STENCILENABLE])) return;
    glStencilMask(values_[D3DRS_STENCILWRITEMASK]);
    // `own` points to the function, which is followed by the operations for pass, fail and depth fail.
    auto send = [&](GLenum face, const uint32_t *own) {
        // OpenGL clamps the reference value instead of cutting it off. With an 8-bit stencil,
        // 0x100 would become 255, but the mask makes it 0.
        glStencilFuncSeparate(face, Pick(kComparisons, own[0]), GLint(values_[D3DRS_STENCILREF] & 255),
                              values_[D3DRS_STENCILMASK]);
        // OpenGL wants the order fail, depth fail, pass, hence the indices 2, 3, 1.
        glStencilOpSeparate(face, Pick(kStencilOperations, own[2]), Pick(kStencilOperations, own[3]),
                            Pick(kStencilOperations, own[1]));
    };
    // The order matters: the first call sets both faces, and the second replaces the back, which
    // is counterclockwise on the screen.
    send(GL_FRONT_AND_BACK, &values_[D3DRS_STENCILFUNC]);
    if (values_[D3DRS_TWOSIDEDSTENCILMODE]) send(GL_BACK, &values_[D3DRS_CCW_STENCILFUNC]);
}

void RenderStates::ApplyBlending() const {
    if (!Enable(GL_BLEND, values_[D3DRS_ALPHABLENDENABLE])) return;
    // Both point to the source factor, the destination factor and the operation.
    const uint32_t *color = &values_[D3DRS_SRCBLEND];
    // Without separate blending, alpha uses the factors and the operation of the color.
    const uint32_t *alpha = values_[D3DRS_SEPARATEALPHABLENDENABLE] ? &values_[D3DRS_SRCBLENDALPHA] : color;
    glBlendFuncSeparate(Pick(kFactors, color[0]), Pick(kFactors, color[1]), Pick(kFactors, alpha[0]),
                        Pick(kFactors, alpha[1]));
    glBlendEquationSeparate(Pick(kBlendOperations, color[2]), Pick(kBlendOperations, alpha[2]));
    // This is the color that GL_CONSTANT_COLOR and its complement read.
    const std::array<float, 4> factor = ToFloats(values_[D3DRS_BLENDFACTOR]);
    glBlendColor(factor[0], factor[1], factor[2], factor[3]);
}

void RenderStates::ApplyColorMask() const {
    const uint32_t mask = values_[D3DRS_COLORWRITEENABLE];
    // The bits are red, green, blue and alpha, from the lowest. A mask of 7 writes the color and
    // keeps the alpha.
    glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
}

void RenderStates::ApplyFaces() const {
    const uint32_t cull = values_[D3DRS_CULLMODE];
    // Direct3D names the winding to remove. Clockwise faces are OpenGL's front, so D3DCULL_CW
    // removes GL_FRONT.
    if (Enable(GL_CULL_FACE, cull != D3DCULL_NONE)) glCullFace(cull == D3DCULL_CW ? GL_FRONT : GL_BACK);
    // Fill modes other than wireframe, including points and the initial 0, are drawn solid.
    glPolygonMode(GL_FRONT_AND_BACK, values_[D3DRS_FILLMODE] == D3DFILL_WIREFRAME ? GL_LINE : GL_FILL);
}

void RenderStates::ApplyScissor() const {
    if (Enable(GL_SCISSOR_TEST, values_[D3DRS_SCISSORTESTENABLE])) SendScissor(scissor_);
}

void RenderStates::ApplyViewport() const {
    glViewport(viewport_.X, viewport_.Y, viewport_.Width, viewport_.Height);
    glDepthRange(viewport_.MinZ, viewport_.MaxZ);
}

void RenderStates::Clear(uint32_t flags, uint32_t argb, float depth, uint32_t stencil) {
    // OpenGL's clear ignores the viewport but obeys the scissor, so the scissor carries the area.
    // A viewport 640 wide with a scissor from 600 to 700 clears 600 to 640.
    RECT area{viewport_.X, viewport_.Y, viewport_.X + viewport_.Width, viewport_.Y + viewport_.Height};
    if (values_[D3DRS_SCISSORTESTENABLE])
        area = {std::max(area.left, scissor_.left), std::max(area.top, scissor_.top),
                std::min(area.right, scissor_.right), std::min(area.bottom, scissor_.bottom)};
    glEnable(GL_SCISSOR_TEST);
    SendScissor(area);
    // The write masks would limit glClear too, while Direct3D's clear ignores them.
    glColorMask(true, true, true, true);
    glDepthMask(true);
    glStencilMask(~0u);
    // The next draw gets back its own scissor and masks. If its depth test is off, the depth mask
    // stays open, which has no effect until the test is turned on and the group is sent again.
    due_ |= kScissor | kColorMask | kDepth | kStencil;

    const std::array<float, 4> color = ToFloats(argb);
    glClearColor(color[0], color[1], color[2], color[3]);
    glClearDepth(depth);
    glClearStencil(GLint(stencil));
    glClear((flags & D3DCLEAR_TARGET ? GL_COLOR_BUFFER_BIT : 0) | (flags & D3DCLEAR_ZBUFFER ? GL_DEPTH_BUFFER_BIT : 0) |
            (flags & D3DCLEAR_STENCIL ? GL_STENCIL_BUFFER_BIT : 0));
}

void RenderStates::SuspendScissor() {
    // A blit obeys the scissor of the framebuffer that it draws to and would be cut off.
    glDisable(GL_SCISSOR_TEST);
    due_ |= kScissor;
}

} // namespace platform::d3d9
