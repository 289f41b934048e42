/*
 * Keeps the wanted render states, viewport and scissor apart from what the context has, and sends
 * the difference before a draw or clear. Set marks the groups that contain a state as dirty;
 * ApplyGroups gathers the values of each dirty group, compares them with those sent last, and
 * calls the group's function if they differ. Rectangles take their own path through ApplyArea,
 * since they depend on the target's height. Clear and OverrideScissorTest change the context for a
 * moment and leave enough marked for the next Apply to restore it.
 */
#include "engine/gles2device/RenderStates.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLInterface.h"
#include "engine/math3d/ColorChannels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>

namespace kivo::device {

using namespace gl;
using math3d::IntRect;

namespace {

// --- conversion of engine values to GL values

constexpr GLenum kCompareFuncs[] = {GL_LEQUAL, GL_GEQUAL,   GL_LESS,   GL_GREATER,
                                    GL_EQUAL,  GL_NOTEQUAL, GL_ALWAYS, GL_NEVER};
// Indexed by the engine's value, like the other tables here, so the order of the entries must
// follow the engine's enumeration.
constexpr GLenum kStencilOps[] = {GL_KEEP,      GL_ZERO, GL_REPLACE,   GL_INCR,
                                  GL_INCR_WRAP, GL_DECR, GL_DECR_WRAP, GL_INVERT};
constexpr GLenum kBlendFactors[] = {GL_ZERO,
                                    GL_ONE,
                                    GL_SRC_COLOR,
                                    GL_ONE_MINUS_SRC_COLOR,
                                    GL_DST_COLOR,
                                    GL_ONE_MINUS_DST_COLOR,
                                    GL_SRC_ALPHA,
                                    GL_ONE_MINUS_SRC_ALPHA,
                                    GL_DST_ALPHA,
                                    GL_ONE_MINUS_DST_ALPHA,
                                    GL_CONSTANT_COLOR,
                                    GL_ONE_MINUS_CONSTANT_COLOR,
                                    GL_CONSTANT_ALPHA,
                                    GL_ONE_MINUS_CONSTANT_ALPHA,
                                    GL_SRC_ALPHA_SATURATE};
constexpr GLenum kBlendOps[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};

// The table's size comes from its type, so a longer table widens the accepted range by itself. A
// value past the end is logged and replaced: Compare has 8 entries, so 8 becomes GL_NEVER.
template <size_t count>
GLenum Translate(const GLenum (&table)[count], uint32_t value, const char *kind, GLenum fallback) {
    if (value < count) return table[value];
    common::LogError("Unknown %s %d", kind, int(value));
    return fallback;
}
GLenum Compare(uint32_t value) { return Translate(kCompareFuncs, value, "Compare Mode", GL_NEVER); }
GLenum StencilOperation(uint32_t value) { return Translate(kStencilOps, value, "StencilOp", GL_KEEP); }
GLenum Factor(uint32_t value) { return Translate(kBlendFactors, value, "BlendFactor", GL_ZERO); }
GLenum BlendOperation(uint32_t value) {
    // Only warns; the operation is still passed on below.
    if ((value == fx::BlendMin || value == fx::BlendMax) && !GetGLCaps().EXT_blend_minmax)
        common::LogWarning("EXT_blend_minmax not support");
    return Translate(kBlendOps, value, "BlendOp", GL_FUNC_ADD);
}

void Enable(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

// --- functions that apply a group; `v` has the values of its states, in the order of kGroups

using Values = const uint32_t *;

void ApplyStencilFunc(Values v) {
    const auto [func, ref, mask, twoSided, backFunc, backRef, backMask] =
        std::array{v[0], v[1], v[2], v[3], v[4], v[5], v[6]};
    // glStencilFunc sets both faces, so the back values play no part unless the test is two-sided.
    if (!twoSided) return glStencilFunc(Compare(func), GLint(ref), mask);
    glStencilFuncSeparate(GL_FRONT, Compare(func), GLint(ref), mask);
    glStencilFuncSeparate(GL_BACK, Compare(backFunc), GLint(backRef), backMask);
}

void ApplyStencilOp(Values v) {
    const auto [fail, depthFail, pass, twoSided, backFail, backDepthFail, backPass] =
        std::array{v[0], v[1], v[2], v[3], v[4], v[5], v[6]};
    if (!twoSided) return glStencilOp(StencilOperation(fail), StencilOperation(depthFail), StencilOperation(pass));
    glStencilOpSeparate(GL_FRONT, StencilOperation(fail), StencilOperation(depthFail), StencilOperation(pass));
    glStencilOpSeparate(GL_BACK, StencilOperation(backFail), StencilOperation(backDepthFail),
                        StencilOperation(backPass));
}

void ApplyStencilMask(Values v) {
    const auto [mask, twoSided, backMask] = std::array{v[0], v[1], v[2]};
    // Equal masks need no separate calls, even if the test is two-sided.
    if (!twoSided || mask == backMask) return glStencilMask(mask);
    glStencilMaskSeparate(GL_FRONT, mask);
    glStencilMaskSeparate(GL_BACK, backMask);
}

void ApplyBlendColor(Values v) {
    const auto [r, g, b, a] = math3d::ToChannels(v[0]);
    glBlendColor(r, g, b, a);
}

void ApplyBlendEquation(Values v) {
    // Without separate alpha, alphaOp is ignored and op serves color and alpha.
    const auto [separate, op, alphaOp] = std::array{v[0], v[1], v[2]};
    if (separate)
        glBlendEquationSeparate(BlendOperation(op), BlendOperation(alphaOp));
    else
        glBlendEquation(BlendOperation(op));
}

void ApplyBlendFunc(Values v) {
    const auto [separate, source, destination, sourceAlpha, destinationAlpha] =
        std::array{v[0], v[1], v[2], v[3], v[4]};
    if (separate)
        glBlendFuncSeparate(Factor(source), Factor(destination), Factor(sourceAlpha), Factor(destinationAlpha));
    else
        glBlendFunc(Factor(source), Factor(destination));
}

void ApplyFillMode(Values v) {
    // OpenGL ES has no glPolygonMode, so the pointer may be null. Filled triangles are then what
    // OpenGL draws anyway, and just FillLine is worth an error.
    if (glPolygonMode)
        glPolygonMode(GL_FRONT_AND_BACK, v[0] == fx::FillTriangle ? GL_FILL : GL_LINE);
    else if (v[0] == fx::FillLine)
        common::LogError("Do not support set fill mode FillLine");
}

void ApplyCulling(Values v) {
    const auto [cull, front] = std::array{v[0], v[1]};
    Enable(GL_CULL_FACE, cull != fx::CullNone);
    if (cull != fx::CullNone) glCullFace(cull == fx::CullBack ? GL_BACK : GL_FRONT);
    // Set even without culling, because the winding also decides which triangles use the back
    // stencil values.
    glFrontFace(front == fx::FrontFaceCW ? GL_CW : GL_CCW);
}

// If both values are 0, there is no offset, whatever the slope.
void ApplyPolygonOffset(Values v) {
    // States are stored as 32-bit integers, so these two hold the bits of a float, not a converted
    // number.
    const auto scale = std::bit_cast<float>(v[0]), unit = std::bit_cast<float>(v[1]);
    Enable(GL_POLYGON_OFFSET_FILL, scale != 0 || unit != 0);
    // The engine's unit is the whole depth range. OpenGL's unit is the smallest step of the depth buffer.
    const auto bits = int(KivoDevice::Current()->GetCaps().depthBits);
    // Multiplies the unit by 2 to the power of the depth bits. With 24 bits, a unit of 1/1048576
    // (2^-20) becomes 2^4 = 16 steps.
    if (scale != 0 || unit != 0) glPolygonOffset(scale, std::ldexp(unit, bits));
}

// States that are set by the same GL call.
struct Group {
    // Seven is the size of the longest groups, the stencil function and the stencil operations. A
    // longer group needs a larger array here and in GroupValues.
    std::array<uint8_t, 7> ids;
    uint32_t count;
    void (*apply)(Values values);

    // Unused places in ids become 0, which looks like a state's id, so loops must stop at count.
    template <class... Ids>
    constexpr Group(void (*function)(Values), Ids... states)
        : ids{uint8_t(states)...}, count(sizeof...(states)), apply(function) {}
};

// Applied in this order.
constexpr Group kGroups[] = {
    {[](Values v) { Enable(GL_SCISSOR_TEST, v[0]); }, fx::RS_ScissorTest},
    {ApplyStencilMask, fx::RS_StencilWriteMask, fx::RS_BackStencilTest, fx::RS_BackStencilWriteMask},
    {[](Values v) { glDepthMask(v[0] != 0); }, fx::RS_ZWritable},
    {[](Values v) { glColorMask(v[0] & 1, v[0] >> 1 & 1, v[0] >> 2 & 1, v[0] >> 3 & 1); }, fx::RS_ColorWriteMask},
    {[](Values v) { Enable(GL_DEPTH_TEST, v[0]); }, fx::RS_ZTest},
    {[](Values v) { glDepthFunc(Compare(v[0])); }, fx::RS_ZFunc},
    {ApplyPolygonOffset, fx::RS_ZOffsetScale, fx::RS_ZOffsetUnit},
    {[](Values v) { Enable(GL_STENCIL_TEST, v[0] || v[1]); }, fx::RS_StencilTest, fx::RS_BackStencilTest},
    {ApplyStencilFunc, fx::RS_StencilFunc, fx::RS_StencilRef, fx::RS_StencilMask, fx::RS_BackStencilTest,
     fx::RS_BackStencilFunc, fx::RS_BackStencilRef, fx::RS_BackStencilMask},
    {ApplyStencilOp, fx::RS_StencilFailOp, fx::RS_StencilZFailOp, fx::RS_StencilPassOp, fx::RS_BackStencilTest,
     fx::RS_BackStencilFailOp, fx::RS_BackStencilZFailOp, fx::RS_BackStencilPassOp},
    {[](Values v) { Enable(GL_BLEND, v[0]); }, fx::RS_Blend},
    {ApplyBlendColor, fx::RS_BlendColor},
    {ApplyBlendEquation, fx::RS_BlendSeparateAlpha, fx::RS_BlendOp, fx::RS_BlendAlphaOp},
    {ApplyBlendFunc, fx::RS_BlendSeparateAlpha, fx::RS_BlendSrcFactor, fx::RS_BlendDstFactor,
     fx::RS_BlendSrcAlphaFactor, fx::RS_BlendDstAlphaFactor},
    {ApplyFillMode, fx::RS_FillMode},
    {ApplyCulling, fx::RS_CullMode, fx::RS_FrontFace},
};

// For each state, a mask of the groups that contain it.
constexpr auto kGroupsOf = [] {
    // A state can be in several groups. RS_BackStencilTest is in groups 1, 7, 8 and 9, so its mask
    // is 0x382 and changing it checks all four.
    std::array<uint32_t, fx::kRenderStateCount> groups{};
    for (size_t group = 0; group < std::size(kGroups); ++group)
        for (uint32_t i = 0; i < kGroups[group].count; ++i) groups[kGroups[group].ids[i]] |= 1u << group;
    return groups;
}();
// Taken from the table rather than written as bit numbers, so these masks stay right if kGroups is
// reordered.
constexpr uint32_t kScissorTest = kGroupsOf[fx::RS_ScissorTest];
// The groups that limit what glClear writes. Clear applies them without touching the other states.
constexpr uint32_t kWriteMasks =
    kGroupsOf[fx::RS_StencilWriteMask] | kGroupsOf[fx::RS_ZWritable] | kGroupsOf[fx::RS_ColorWriteMask];

// Compares for equality, so a rectangle with right below left does not count as empty; SetArea
// gives it the width 0 instead.
bool IsEmpty(const auto &rect) { return rect.right == rect.left || rect.bottom == rect.top; }

// The engine's rectangles start at the top left of the target, OpenGL's at the bottom left.
template <class Rect>
void SetArea(void (*command)(GLint, GLint, GLsizei, GLsizei), const Rect &rect, int32_t targetHeight) {
    // Flips the vertical axis: in a target 720 high, a rectangle from top 20 to bottom 120 starts
    // at 720 - 120 = 600 and is 100 high. Negative sizes become 0, because OpenGL rejects them
    // with an error.
    command(rect.left, targetHeight - rect.bottom, std::max(rect.right - rect.left, 0),
            std::max(rect.bottom - rect.top, 0));
}

} // namespace

void RenderStates::Set(uint32_t id, uint32_t value) {
    if (values_[id] == value) return;
    values_[id] = value;
    // Marks the groups without comparing them to the context. If a state is changed and then
    // changed back, its groups stay dirty, and ApplyGroups finds that nothing differs.
    dirty_ |= kGroupsOf[id];
}

void RenderStates::SetTarget(uint32_t width, uint32_t height) {
    target_ = scissor_ = {0, 0, int32_t(width), int32_t(height)};
    // Assigns the four edges alone, so the depth range of the viewport survives a change of
    // target.
    std::tie(viewport_.left, viewport_.top, viewport_.right, viewport_.bottom) = std::tuple(0, 0, width, height);
    // The same rectangle lands elsewhere in a target of another height, so the applied rectangles
    // must be forgotten even if the new ones look equal.
    InvalidateArea();
}

void RenderStates::InvalidateArea() {
    appliedViewport_ = {};
    appliedScissor_ = {};
}

void RenderStates::Invalidate() {
    // Both masks are needed: dirty_ makes ApplyGroups visit a group, and unknown_ makes it send
    // the values even if they equal the remembered ones.
    dirty_ = unknown_ = ~0u;
    // Empty rectangles stand for the whole target, which ApplyArea fills in later.
    scissor_ = {};
    viewport_.left = viewport_.top = viewport_.right = viewport_.bottom = 0;
    InvalidateArea();
}

void RenderStates::Apply() {
    ApplyArea();
    ApplyGroups(~0u);
}

void RenderStates::ApplyGroups(uint32_t groups) {
    // dirty_ can have all 32 bits set, so the mask keeps the bits of real groups: with 16 groups,
    // it is 0xFFFF. The step left &= left - 1 removes the lowest bit, so groups are applied in the
    // order of the table. The shift allows at most 31 groups.
    for (uint32_t left = dirty_ & groups & ((1u << std::size(kGroups)) - 1); left; left &= left - 1) {
        const auto index = uint32_t(std::countr_zero(left));
        const Group &group = kGroups[index];
        // Starts as zeros, so places beyond count are equal in both arrays and the comparison can
        // cover the whole array.
        GroupValues values{};
        for (uint32_t i = 0; i < group.count; ++i) values[i] = values_[group.ids[i]];
        if (!(unknown_ >> index & 1) && values == applied_[index]) continue;
        group.apply(values.data());
        applied_[index] = values;
    }
    // Clears just the requested groups. Those that Clear leaves out stay dirty until the next
    // draw.
    dirty_ &= ~groups;
    unknown_ &= ~groups;
}

void RenderStates::ApplyArea() {
    // Resolved here rather than in SetScissor, so the rectangle fits the target that is current
    // when it is used.
    if (IsEmpty(scissor_)) scissor_ = target_;
    if (scissor_ != appliedScissor_) SetArea(glScissor, scissor_, target_.bottom);
    appliedScissor_ = scissor_;

    // Replaces the edges but keeps the depth range that was set.
    if (IsEmpty(viewport_)) viewport_ = {0, 0, target_.right, target_.bottom, viewport_.minDepth, viewport_.maxDepth};
    if (viewport_ == appliedViewport_) return;
    SetArea(glViewport, viewport_, target_.bottom);
    // OpenGL ES has just the float version, and older desktop versions just the one with doubles.
    glDepthRangef ? glDepthRangef(viewport_.minDepth, viewport_.maxDepth)
                  : glDepthRange(viewport_.minDepth, viewport_.maxDepth);
    appliedViewport_ = viewport_;
}

void RenderStates::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    // Must come first: it turns an empty viewport into the whole target, and the area below is
    // read from that.
    ApplyArea();
    ApplyGroups(kWriteMasks);

    // OpenGL would clear the whole target or the scissor rectangle, but not the viewport.
    const IntRect area{viewport_.left, viewport_.top, viewport_.right, viewport_.bottom};
    // The scissor test is needed only if the viewport is smaller than the target. For a viewport
    // of 100 x 100 in a target of 200 x 200, it is switched on and limits the clear to that part.
    OverrideScissorTest(area != target_);
    if (area != target_) {
        SetArea(glScissor, area, target_.bottom);
        // Records what the context now has, while scissor_ keeps the wanted rectangle. The next
        // ApplyArea sees the difference and restores it.
        appliedScissor_ = area;
    }

    GLbitfield mask = 0;
    if (flags & ClearColor) {
        const auto [r, g, b, a] = math3d::ToChannels(color);
        glClearColor(r, g, b, a);
        mask |= GL_COLOR_BUFFER_BIT;
    }
    if (flags & ClearDepth) {
        glClearDepthf ? glClearDepthf(depth) : glClearDepth(depth);
        mask |= GL_DEPTH_BUFFER_BIT;
    }
    if (flags & ClearStencil) {
        glClearStencil(GLint(stencil));
        mask |= GL_STENCIL_BUFFER_BIT;
    }
    glClear(mask);
}

// Lasts until the next draw.
void RenderStates::OverrideScissorTest(bool on) {
    const uint32_t wanted = values_[fx::RS_ScissorTest];
    // Goes through Set and ApplyGroups so that applied_ stays true to the context. If 1 is wanted
    // and the test is turned off, 0 is sent; the second Set then stores 1 and marks the group
    // dirty, so the next Apply turns the test on again.
    Set(fx::RS_ScissorTest, on);
    ApplyGroups(kScissorTest);
    Set(fx::RS_ScissorTest, wanted);
}

} // namespace kivo::device
