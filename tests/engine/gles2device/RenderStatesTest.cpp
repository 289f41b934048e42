#include "tests/engine/gles2device/DeviceFixture.h"
#include "tests/support/RecordedCommands.h"

#include <bit>

namespace kivo::device {
namespace {

using namespace gl;
using testing::ElementsAre;
using testing::IsEmpty;
using tests::Call;

using States = std::vector<std::pair<uint32_t, uint32_t>>;
using Calls = std::vector<std::string>;

class RenderStatesTest : public DeviceFixture {
protected:
    RenderStatesTest() {
        states_.SetTarget(200, 100);
        Apply({});
    }
    Calls Apply(const States &states) {
        for (auto [id, value] : states) states_.Set(id, value);
        states_.Apply();
        return commands_.Take();
    }

    tests::RecordedCommands<&glEnable, &glDisable, &glDepthMask, &glDepthFunc, &glColorMask, &glPolygonOffset,
                            &glStencilFunc, &glStencilFuncSeparate, &glStencilOp, &glStencilOpSeparate, &glStencilMask,
                            &glStencilMaskSeparate, &glBlendColor, &glBlendEquation, &glBlendEquationSeparate,
                            &glBlendFunc, &glBlendFuncSeparate, &glPolygonMode, &glCullFace, &glFrontFace, &glViewport,
                            &glScissor, &glClear, &glClearColor, &glClearDepthf, &glClearStencil>
        commands_;
    RenderStates states_;
};

TEST_F(RenderStatesTest, SendsStatesTogetherWithRelatedStates) {
    const struct {
        States states;
        Calls calls;
    } cases[] = {
        {{{fx::RS_ZTest, 1}}, {Call("glEnable", GL_DEPTH_TEST)}},
        {{{fx::RS_ZFunc, fx::CmpGreater}}, {Call("glDepthFunc", GL_GREATER)}},
        {{{fx::RS_ZWritable, 1}}, {Call("glDepthMask", 1)}},
        {{{fx::RS_ColorWriteMask, 5}}, {Call("glColorMask", 1, 0, 1, 0)}},
        // RS_ZOffsetUnit is a fraction of the depth range, which has 2^24 steps.
        {{{fx::RS_ZOffsetScale, std::bit_cast<uint32_t>(2.f)}, {fx::RS_ZOffsetUnit, std::bit_cast<uint32_t>(1.f)}},
         {Call("glEnable", GL_POLYGON_OFFSET_FILL), Call("glPolygonOffset", 2.f, 16777216.f)}},
        {{{fx::RS_ZOffsetScale, 0}, {fx::RS_ZOffsetUnit, 0}}, {Call("glDisable", GL_POLYGON_OFFSET_FILL)}},
        {{{fx::RS_Blend, 1}, {fx::RS_BlendColor, 0xff00ff00}},
         {Call("glEnable", GL_BLEND), Call("glBlendColor", 0.f, 1.f, 0.f, 1.f)}},
        {{{fx::RS_BlendSrcFactor, fx::FactorSrcAlpha}, {fx::RS_BlendDstFactor, fx::FactorInvSrcAlpha}},
         {Call("glBlendFunc", GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA)}},
        {{{fx::RS_BlendSeparateAlpha, 1}, {fx::RS_BlendAlphaOp, fx::BlendMax}, {fx::RS_BlendSrcAlphaFactor, 1}},
         {Call("glBlendEquationSeparate", GL_FUNC_ADD, GL_MAX),
          Call("glBlendFuncSeparate", GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO)}},
        {{{fx::RS_StencilTest, 1}, {fx::RS_StencilFunc, fx::CmpEqual}, {fx::RS_StencilRef, 3}, {fx::RS_StencilMask, 7}},
         {Call("glEnable", GL_STENCIL_TEST), Call("glStencilFunc", GL_EQUAL, 3, 7u)}},
        {{{fx::RS_StencilPassOp, fx::StencilIncr}, {fx::RS_StencilWriteMask, 15}},
         {Call("glStencilMask", 15u), Call("glStencilOp", GL_KEEP, GL_KEEP, GL_INCR)}},
        // If both sides are tested, all stencil states are sent again, for each side.
        {{{fx::RS_BackStencilTest, 1}},
         {Call("glStencilMaskSeparate", GL_FRONT, 15u), Call("glStencilMaskSeparate", GL_BACK, 0u),
          Call("glEnable", GL_STENCIL_TEST), Call("glStencilFuncSeparate", GL_FRONT, GL_EQUAL, 3, 7u),
          Call("glStencilFuncSeparate", GL_BACK, GL_LEQUAL, 0, 0u),
          Call("glStencilOpSeparate", GL_FRONT, GL_KEEP, GL_KEEP, GL_INCR),
          Call("glStencilOpSeparate", GL_BACK, GL_KEEP, GL_KEEP, GL_KEEP)}},
        {{{fx::RS_FillMode, fx::FillLine}}, {Call("glPolygonMode", GL_FRONT_AND_BACK, GL_LINE)}},
        {{{fx::RS_CullMode, fx::CullFront}, {fx::RS_FrontFace, fx::FrontFaceCW}},
         {Call("glEnable", GL_CULL_FACE), Call("glCullFace", GL_FRONT), Call("glFrontFace", GL_CW)}},
        {{{fx::RS_CullMode, fx::CullNone}}, {Call("glDisable", GL_CULL_FACE), Call("glFrontFace", GL_CW)}},
        {{{fx::RS_ScissorTest, 1}}, {Call("glEnable", GL_SCISSOR_TEST)}},
        // A state that changes and changes back is not sent.
        {{{fx::RS_Blend, 0}, {fx::RS_Blend, 1}}, {}},
        {{}, {}},
    };
    for (const auto &[states, calls] : cases) EXPECT_EQ(Apply(states), calls);

    states_.Invalidate();
    EXPECT_THAT(Apply({}), testing::Contains(Call("glEnable", GL_BLEND)));
}

TEST_F(RenderStatesTest, ReplacesUnknownValuesAndLogsThem) {
    EXPECT_THAT(Apply({{fx::RS_ZFunc, 8}, {fx::RS_BlendSrcFactor, 15}, {fx::RS_BlendOp, 5}, {fx::RS_StencilFailOp, 9}}),
                ElementsAre(Call("glDepthFunc", GL_NEVER), Call("glStencilOp", GL_KEEP, GL_KEEP, GL_KEEP),
                            Call("glBlendEquation", GL_FUNC_ADD), Call("glBlendFunc", GL_ZERO, GL_ZERO)));
    for (const char *text : {"Compare Mode 8", "BlendFactor 15", "BlendOp 5", "StencilOp 9"})
        EXPECT_TRUE(log.Has(std::string("Unknown ") + text)) << text;
}

TEST_F(RenderStatesTest, RectanglesCountFromTheTopOfTheTarget) {
    states_.SetViewport({10, 20, 110, 70});
    states_.SetScissor({10, 20, 110, 70});
    EXPECT_THAT(Apply({}), ElementsAre(Call("glScissor", 10, 30, 100, 50), Call("glViewport", 10, 30, 100, 50)));
    states_.SetViewport({}); // the whole target
    EXPECT_THAT(Apply({}), ElementsAre(Call("glViewport", 0, 0, 200, 100)));
    states_.SetTarget(40, 30);
    EXPECT_THAT(Apply({}), ElementsAre(Call("glScissor", 0, 0, 40, 30), Call("glViewport", 0, 0, 40, 30)));
}

TEST_F(RenderStatesTest, ClearIsLimitedToTheViewport) {
    const Calls clear = {Call("glClearColor", 1.f, 0.f, 0.f, 1.f), Call("glClear", GL_COLOR_BUFFER_BIT)};
    states_.Clear(ClearColor, math3d::Color32(0xffff0000), 1, 0);
    EXPECT_EQ(commands_.Take(), clear);

    states_.SetViewport({0, 0, 50, 50});
    states_.Clear(ClearColor, math3d::Color32(0xffff0000), 1, 0);
    EXPECT_THAT(commands_.Take(), ElementsAre(Call("glViewport", 0, 50, 50, 50), Call("glEnable", GL_SCISSOR_TEST),
                                              Call("glScissor", 0, 50, 50, 50), clear[0], clear[1]));
    EXPECT_THAT(Apply({}), ElementsAre(Call("glScissor", 0, 0, 200, 100), Call("glDisable", GL_SCISSOR_TEST)));

    states_.Clear(ClearDepth | ClearStencil, {}, .5f, 7);
    EXPECT_THAT(commands_.Take(), testing::IsSupersetOf({Call("glClearDepthf", .5f), Call("glClearStencil", 7)}));
}

} // namespace
} // namespace kivo::device
