/*
 * Maps the reserved words of kfx sources to a grammar terminal with a number or a type. Two
 * constant tables are the source: one lists type names, the other lists runs of names whose
 * numbers count upward. The first call of FindKeyword expands both into one hash map, and later
 * calls only search it. Several spellings may lead to the same terminal and number, and after the
 * lookup nothing tells them apart. The numbers come from the enums of the states, so the order of
 * names in a row has to match the order of those enums.
 */
#include "engine/fx/KeywordTable.h"

#include "engine/fx/KFXGrammar.h"
#include "engine/fx/ShaderSource.h"
#include "engine/fx/States.h"

#include <unordered_map>

namespace kivo::fx {
namespace {

using Terminal = KFXGrammar::token;

// Keywords with consecutive values, starting with `firstValue`. "-" skips a value.
struct KeywordRow {
    int terminal;
    // Belongs to the first entry of `names`, even if that entry is a "-".
    uint32_t firstValue;
    // Separated by exactly one space. A second space would be read as an empty name and use up a
    // value, which would shift all names after it.
    std::string_view names;
};

// To change a row, count its positions. In the row that starts with STENCILOP_KEEP, the names get
// 0, 1, and 2, the "-" uses up 3, and STENCILOP_INCRSAT gets 4. Color masks are bits, so gaps fill
// the unnamed combinations: red is 1, green 2, blue 4, RGB their sum 7, and alpha 8. Rows can also
// run across groups of ids: SamplerAddressU gets SS_LodBias + 1. A new enum value in the middle of
// such a run therefore silently renumbers the names behind it.
constexpr KeywordRow kRows[] = {
    {Terminal::TECHNIQUE, 0, "technique"},
    {Terminal::PASS, 0, "pass"},
    {Terminal::VERTEX_SHADER, uint32_t(ShaderStage::Vertex), "VertexShader"},
    {Terminal::PIXEL_SHADER, uint32_t(ShaderStage::Pixel), "PixelShader"},

    {Terminal::RENDER_STATE, RS_ZTest, "RS_ZTest RS_ZFunc RS_ZWritable RS_ZOffsetScale RS_ZOffsetUnit"},
    {Terminal::RENDER_STATE, RS_StencilRef, "RS_StencilRef RS_StencilMask RS_StencilWriteMask RS_StencilTest"},
    {Terminal::RENDER_STATE, RS_StencilPassOp, "RS_StencilPassOp RS_StencilFailOp RS_StencilZFailOp RS_StencilFunc"},
    {Terminal::RENDER_STATE, RS_BackStencilRef, "RS_BackStencilRef RS_BackStencilMask RS_BackStencilWriteMask"},
    {Terminal::RENDER_STATE, RS_BackStencilTest, "RS_BackStencilTest RS_BackStencilPassOp RS_BackStencilFailOp"},
    {Terminal::RENDER_STATE, RS_BackStencilZFailOp, "RS_BackStencilZFailOp RS_BackStencilFunc"},
    {Terminal::RENDER_STATE, RS_Blend, "RS_Blend RS_BlendColor RS_BlendSrcFactor RS_BlendDstFactor RS_BlendOp"},
    {Terminal::RENDER_STATE, RS_BlendSeparateAlpha, "RS_BlendSeparateAlpha RS_BlendSrcAlphaFactor"},
    {Terminal::RENDER_STATE, RS_BlendDstAlphaFactor, "RS_BlendDstAlphaFactor RS_BlendAlphaOp"},
    {Terminal::RENDER_STATE, RS_ScissorTest, "RS_ScissorTest RS_ColorWriteMask RS_CullMode RS_FrontFace RS_FillMode"},
    // Alternative names.
    {Terminal::RENDER_STATE, RS_ZTest, "EnableZTest ZFunc EnableZWritable"},
    {Terminal::RENDER_STATE, RS_StencilTest, "EnableStencilTest"},
    {Terminal::RENDER_STATE, RS_StencilFunc, "StencilFunc"},
    {Terminal::RENDER_STATE, RS_BackStencilTest, "EnableTwoSideStencil"},
    {Terminal::RENDER_STATE, RS_BackStencilFunc, "BackStencilFunc"},
    {Terminal::RENDER_STATE, RS_Blend, "EnableAlphaBlend BlendConstant"},
    {Terminal::RENDER_STATE, RS_ScissorTest, "EnableScissorTest ColorMask CullMode"},
    {Terminal::RENDER_STATE, RS_FillMode, "FillMode"},
    {Terminal::RENDER_STATE, CompatAlphaFunc, "AlphaFunc BackStencilOperation BlendFactor BlendOperation DepthOffset"},
    {Terminal::RENDER_STATE, CompatEnableAlphaTest, "EnableAlphaTest StencilMask StencilOperation StencilRef"},
    {Terminal::RENDER_STATE, CompatStencilWriteMask, "StencilWriteMask"},

    {Terminal::SAMPLER_STATE, SS_MinFilter, "SS_MinFilter SS_MagFilter SS_MipFilter SS_LodBias"},
    {Terminal::SAMPLER_STATE, SS_AddressU, "SS_AddressU SS_AddressV SS_AddressW SS_Anisotropy SS_BorderColor"},
    {Terminal::SAMPLER_STATE, SS_LodBias, "SamplerMipBias SamplerAddressU SamplerAddressV SamplerAddressW"},
    {Terminal::SAMPLER_STATE, SS_BorderColor, "SamplerBorderColor"},
    {Terminal::SAMPLER_STATE, CompatSamplerFilter, "SamplerFilter"},
    {Terminal::SAMPLER_TEXTURE, 0, "SamplerTexture"},

    {Terminal::INTEGER, 0, "false true"},
    {Terminal::INTEGER, 0, "CmpLEqual CmpGEqual CmpLess CmpGreater CmpEqual CmpNotEqual CmpAlways CmpNever"},
    {Terminal::INTEGER, 0, "CMP_LESSEQUAL CMP_GREATEREQUAL CMP_LESS CMP_GREATER CMP_EQUAL CMP_NOTEQUAL"},
    {Terminal::INTEGER, CmpAlways, "CMP_ALWAYS CMP_NEVER"},
    {Terminal::INTEGER, 0, "StencilKeep StencilZero StencilReplace StencilIncr StencilIncrWrap"},
    {Terminal::INTEGER, StencilDecr, "StencilDecr StencilDecrWrap StencilInvert"},
    // INCRSAT and DECRSAT have the values of the operations that wrap around. Stored effects depend on this.
    {Terminal::INTEGER, 0, "STENCILOP_KEEP STENCILOP_ZERO STENCILOP_REPLACE - STENCILOP_INCRSAT"},
    {Terminal::INTEGER, StencilDecr, "STENCILOP_DECR STENCILOP_DECRSAT STENCILOP_INVERT"},
    {Terminal::INTEGER, 0, "FactorZero FactorOne FactorSrcColor FactorInvSrcColor FactorDstColor FactorInvDstColor"},
    {Terminal::INTEGER, FactorSrcAlpha, "FactorSrcAlpha FactorInvSrcAlpha FactorDstAlpha FactorInvDstAlpha"},
    {Terminal::INTEGER, FactorConstantColor, "FactorConstantColor FactorInvConstantColor FactorConstantAlpha"},
    {Terminal::INTEGER, FactorInvConstantAlpha, "FactorInvConstantAlpha FactorAlphaSaturate"},
    {Terminal::INTEGER, 0, "BLEND_ZERO BLEND_ONE BLEND_SRCCOLOR BLEND_INVSRCCOLOR BLEND_DESTCOLOR BLEND_INVDESTCOLOR"},
    {Terminal::INTEGER, FactorSrcAlpha, "BLEND_SRCALPHA BLEND_INVSRCALPHA BLEND_DESTALPHA BLEND_INVDESTALPHA"},
    {Terminal::INTEGER, FactorConstantColor, "BLEND_CONSTANT BLEND_INVCONSTANT - - BLEND_SRCALPHASAT"},
    {Terminal::INTEGER, 0, "BlendAdd BlendSub BlendInvSub BlendMin BlendMax"},
    {Terminal::INTEGER, 0, "BLENDOP_ADD BLENDOP_SUBTRACT BLENDOP_REVSUBTRACT BLENDOP_MIN BLENDOP_MAX"},
    {Terminal::INTEGER, 0, "CullNone CullFront CullBack"},
    {Terminal::INTEGER, 0, "CULL_NONE CULL_FRONT CULL_BACK"},
    {Terminal::INTEGER, 0, "FrontFaceCCW FrontFaceCW"},
    {Terminal::INTEGER, 0, "FillTriangle FillLine"},
    {Terminal::INTEGER, 0, "FILL_SOLID FILL_WIREFRAME"},
    {Terminal::INTEGER, 0, "- ColorMaskRed ColorMaskGreen - ColorMaskBlue - - ColorMaskRGB ColorMaskAlpha"},
    {Terminal::INTEGER, ColorMaskAll, "ColorMaskAll"},
    {Terminal::INTEGER, 0, "COLORMASK_NONE COLORMASK_RED COLORMASK_GREEN - COLORMASK_BLUE - - - COLORMASK_ALPHA"},
    {Terminal::INTEGER, 0, "FilterNearest FilterLinear FilterNone"},
    {Terminal::INTEGER, 0, "FILTER_POINTER"},
    {Terminal::INTEGER, FILTER_BILINEAR, "FILTER_BILINEAR FILTER_TRILINEAR FILTER_ANISOTROPIC FILTER_POINT"},
    {Terminal::INTEGER, 0, "AddressClamp AddressWrap AddressMirror AddressBorder"},
    {Terminal::INTEGER, 0, "ADDRESS_CLAMP ADDRESS_WRAP ADDRESS_MIRROR ADDRESS_BORDER"},
};

// The numbers in braces after the type are its dimensions: float3 is 3 by 1, matrix3 is 3 by 3.
// The word "bool" gives ParamType::Int, so no keyword leads to ParamType::Bool. This fits "false"
// and "true", which are the integers 0 and 1.
constexpr struct {
    std::string_view name;
    TypeSpec type;
} kTypes[] = {
    {"int", {ParamType::Int, 1, 1}},       {"bool", {ParamType::Int, 1, 1}},      {"int2", {ParamType::Int, 2, 1}},
    {"int3", {ParamType::Int, 3, 1}},      {"int4", {ParamType::Int, 4, 1}},      {"float", {ParamType::Float, 1, 1}},
    {"float2", {ParamType::Float, 2, 1}},  {"float3", {ParamType::Float, 3, 1}},  {"float4", {ParamType::Float, 4, 1}},
    {"matrix2", {ParamType::Float, 2, 2}}, {"matrix3", {ParamType::Float, 3, 3}}, {"matrix4", {ParamType::Float, 4, 4}},
    {"string", {ParamType::String}},       {"texture", {ParamType::Texture}},
};

using Keywords = std::unordered_map<std::string_view, Keyword>;

// Assigning through operator[] means that a name listed twice keeps its last entry, without any
// message. Types are entered first, so a row would win over a type of the same name. The keys are
// views into the string literals of the tables, which exist as long as the program.
Keywords MakeKeywords() {
    Keywords keywords;
    for (const auto &[name, type] : kTypes) keywords[name] = {Terminal::TYPE, 0, type};
    // A copy, because the loop below consumes `names` from the front and the table is constant.
    for (KeywordRow row : kRows) {
        // The value also advances for a "-", which is what makes it a gap.
        for (uint32_t value = row.firstValue; !row.names.empty(); ++value) {
            // For the last name, find returns npos, and the minimum turns that into the rest of
            // the text.
            size_t length = std::min(row.names.find(' '), row.names.size());
            // Only the first character is tested, so a keyword that starts with "-" could not be
            // entered.
            if (row.names[0] != '-') keywords[row.names.substr(0, length)] = {row.terminal, value, {}};
            // Skips the name and the space after it. The last name has no space, and the limit
            // keeps remove_prefix within the text, since going past its end is undefined.
            row.names.remove_prefix(std::min(length + 1, row.names.size()));
        }
    }
    return keywords;
}

} // namespace

const Keyword *FindKeyword(std::string_view text) {
    // Built once, on the first call, and C++ makes other threads wait until it is complete. The
    // map is never changed after that, so the returned pointers stay valid until the program ends,
    // and lookups need no lock.
    static const Keywords keywords = MakeKeywords();
    auto keyword = keywords.find(text);
    return keyword == keywords.end() ? nullptr : &keyword->second;
}

} // namespace kivo::fx
