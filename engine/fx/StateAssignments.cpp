#include "engine/fx/StateAssignments.h"

#include "engine/fx/Effect.h"
#include "engine/fx/InitValue.h"
#include "engine/fx/KeywordTable.h"
#include "engine/fx/ParseContext.h"

#include <algorithm>

namespace kivo::fx {
namespace {

// The differences between render states and sampler states.
struct StateWords {
    const char *initName; // starts with a capital letter in one message
    const char *name;
    bool (*isValid)(uint32_t id, uint32_t value);
};
constexpr StateWords kRenderWords = {"Renderstate", "renderstate", IsValidRenderStateValue};
constexpr StateWords kSamplerWords = {"Samplestate", "samplestate", IsValidSamplerStateValue};

// Returns the value for a plain state. If a float state gets an integer, its bits are stored without a conversion.
// Stored effects depend on this.
uint32_t TakeValue(ParseContext &context, const SourcePosition &position, const StateWords &words, uint32_t id,
                   const InitValue &initializer) {
    std::optional<uint32_t> word = initializer.GetFirstWord();
    if (!word && !initializer.IsEmpty()) context.Error(position, "%s %d init failed", words.initName, int(id));
    uint32_t value = word.value_or(0);
    if (words.isValid(id, value)) return value;
    context.Error(position, "Value %d not valid for %s %d", int(value), words.name, int(id));
    return 0;
}

// Copies the first numbers to `values`. Changes nothing if one of them is negative or above the limit.
bool CopyNumbers(std::span<const int32_t> numbers, uint32_t limit, std::span<uint32_t> values) {
    numbers = numbers.first(values.size());
    if (std::any_of(numbers.begin(), numbers.end(), [=](int32_t number) { return uint32_t(number) > limit; }))
        return false;
    std::copy(numbers.begin(), numbers.end(), values.begin());
    return true;
}

constexpr uint32_t kFactorLimit = 15; // the maximum for the state's bits, one more than the last factor
constexpr uint32_t kOperationLimit = 7;
constexpr uint32_t kStencilLimit = 255;

void AssignBlendFactor(ParseContext &context, const SourcePosition &position, const InitValue &initializer) {
    uint32_t color[] = {FactorSrcAlpha, FactorInvSrcAlpha}, alpha[] = {FactorSrcAlpha, FactorInvSrcAlpha};
    std::span<const int32_t> factors = initializer.GetIntegers();
    bool separate = factors.size() >= 4;
    if (factors.size() < 2) {
        if (!initializer.IsEmpty())
            context.Error(position, "BlendFactor needs two or four element tuple for source and destination factor or "
                                    "plus with alpha source and destination factor");
    } else if (!CopyNumbers(factors, kFactorLimit, color)) {
        context.Error(position, "BlendFactor invalid value for color!");
    }
    if (separate && !CopyNumbers(factors.subspan(2), kFactorLimit, alpha))
        context.Error(position, "BlendFactor invalid value for alpha!");

    context.SetRenderState(RS_BlendSeparateAlpha, separate);
    context.SetRenderState(RS_BlendSrcFactor, color[0]);
    context.SetRenderState(RS_BlendDstFactor, color[1]);
    if (!separate) return;
    context.SetRenderState(RS_BlendSrcAlphaFactor, alpha[0]);
    context.SetRenderState(RS_BlendDstAlphaFactor, alpha[1]);
}

void AssignBlendOperation(ParseContext &context, const SourcePosition &position, const InitValue &initializer) {
    uint32_t color[] = {BlendAdd}, alpha[] = {BlendAdd};
    std::span<const int32_t> operations = initializer.GetIntegers();
    bool separate = operations.size() >= 2;
    if (operations.empty()) {
        if (!initializer.IsEmpty())
            context.Error(position,
                          "BlendOperation needs one or two element tuple for BlendOp or plus with BlendAlphaOp");
    } else if (!CopyNumbers(operations, kOperationLimit, color)) {
        context.Error(position, "BlendOperation invalid value for color");
    }
    if (separate && !CopyNumbers(operations.subspan(1), kOperationLimit, alpha))
        context.Error(position, "BlendOperation invalid value for alpha");

    context.SetRenderState(RS_BlendOp, color[0]);
    if (separate) context.SetRenderState(RS_BlendAlphaOp, alpha[0]);
}

void AssignDepthOffset(ParseContext &context, const SourcePosition &position, const InitValue &initializer) {
    std::span<const float> offsets = initializer.GetFloats();
    if (offsets.empty() && !initializer.IsEmpty())
        context.Error(position, "DepthOffset needs one or two float tuple for ZOffsetScale and ZOffsetUnit");
    context.SetRenderState(RS_ZOffsetScale, std::bit_cast<uint32_t>(offsets.empty() ? 0.0f : offsets[0]));
    context.SetRenderState(RS_ZOffsetUnit, std::bit_cast<uint32_t>(offsets.size() < 2 ? 0.0f : offsets[1]));
}

void AssignStencilOperation(ParseContext &context, const SourcePosition &position, const InitValue &initializer,
                            const char *keyword, std::array<uint32_t, 3> ids) {
    uint32_t values[] = {StencilKeep, StencilKeep, StencilKeep};
    std::span<const int32_t> operations = initializer.GetIntegers();
    if (operations.size() < ids.size()) {
        if (!initializer.IsEmpty())
            context.Error(position, "%s needs three element tuple for failop, zfailop and pass op!", keyword);
    } else if (!CopyNumbers(operations, kOperationLimit, values)) {
        context.Error(position, "%s invalid value!", keyword);
    }
    for (size_t i = 0; i < ids.size(); ++i) context.SetRenderState(ids[i], values[i]);
}

void AssignStencilByte(ParseContext &context, const SourcePosition &position, const InitValue &initializer,
                       const char *keyword, uint32_t frontId, uint32_t backId) {
    uint32_t value[] = {kStencilLimit};
    if (initializer.GetIntegers().empty()) {
        context.Error(position, "%s needs one int value", keyword);
        return;
    }
    if (!CopyNumbers(initializer.GetIntegers(), kStencilLimit, value))
        context.Error(position, "%s value must not greater than 255.", keyword);
    context.SetRenderState(frontId, value[0]);
    context.SetRenderState(backId, value[0]);
}

void WarnDeprecated(const SourcePosition &position, const char *keyword) {
    LogWarning("%s(%d:%d): %s renderstate has been deprecated!", position.file, int(position.line),
               int(position.column), keyword);
}

void AssignSamplerFilter(ParseContext &context, const SourcePosition &position, uint32_t unit,
                         const InitValue &initializer) {
    std::optional<uint32_t> word = initializer.GetFirstWord();
    if (!word && !initializer.IsEmpty()) {
        context.Error(position, "SampleFilter invalid value");
        return;
    }
    uint32_t preset = word.value_or(FILTER_TRILINEAR);
    if (preset == FilterNearest) preset = FILTER_POINT;
    if (preset < FILTER_BILINEAR || preset > FILTER_POINT) {
        context.Error(position, "Unknown SampleFilter %d", int(preset));
        return;
    }
    uint32_t filter = preset == FILTER_POINT ? FilterNearest : FilterLinear;
    context.SetSamplerState(unit, SS_MinFilter, filter);
    context.SetSamplerState(unit, SS_MagFilter, filter);
    context.SetSamplerState(unit, SS_MipFilter, preset == FILTER_BILINEAR ? FilterNearest : filter);
    if (preset == FILTER_ANISOTROPIC) context.SetSamplerState(unit, SS_Anisotropy, 3);
}

bool CheckUnit(ParseContext &context, const SourcePosition &position, int32_t unit) {
    if (unit >= 0 && unit < int32_t(BaseEffect::kSamplerUnitCount)) return true;
    context.Error(position, "There is no sampler unit %d", unit);
    return false;
}

} // namespace

void AssignRenderState(ParseContext &context, const SourcePosition &position, uint32_t id,
                       const InitValue &initializer) {
    switch (id) {
    case CompatAlphaFunc:
        return WarnDeprecated(position, "AlphaFunc");
    case CompatEnableAlphaTest:
        return WarnDeprecated(position, "EnableAlphaTest");
    case CompatBlendFactor:
        return AssignBlendFactor(context, position, initializer);
    case CompatBlendOperation:
        return AssignBlendOperation(context, position, initializer);
    case CompatDepthOffset:
        return AssignDepthOffset(context, position, initializer);
    case CompatStencilOperation:
        return AssignStencilOperation(context, position, initializer, "StencilOperation",
                                      {RS_StencilFailOp, RS_StencilZFailOp, RS_StencilPassOp});
    case CompatBackStencilOperation:
        return AssignStencilOperation(context, position, initializer, "BackStencilOperation",
                                      {RS_BackStencilFailOp, RS_BackStencilZFailOp, RS_BackStencilPassOp});
    case CompatStencilMask:
        return AssignStencilByte(context, position, initializer, "StencilMask", RS_StencilMask, RS_BackStencilMask);
    case CompatStencilRef:
        return AssignStencilByte(context, position, initializer, "StencilRef", RS_StencilRef, RS_BackStencilRef);
    case CompatStencilWriteMask:
        return AssignStencilByte(context, position, initializer, "StencilWriteMask", RS_StencilWriteMask,
                                 RS_BackStencilWriteMask);
    default:
        context.SetRenderState(id, TakeValue(context, position, kRenderWords, id, initializer));
    }
}

void AssignSamplerState(ParseContext &context, const SourcePosition &position, uint32_t id, int32_t unit,
                        const InitValue &initializer) {
    if (!CheckUnit(context, position, unit)) return;
    if (id == CompatSamplerFilter)
        AssignSamplerFilter(context, position, uint32_t(unit), initializer);
    else
        context.SetSamplerState(uint32_t(unit), id, TakeValue(context, position, kSamplerWords, id, initializer));
}

void BindSamplerTexture(ParseContext &context, const SourcePosition &position, int32_t unit, const std::string &param) {
    uint32_t number = context.GetEffect().FindParam(param);
    if (!number)
        context.Error(position, "Texture binding failed! Can't find param %s", param.c_str());
    else if (CheckUnit(context, position, unit))
        context.CurrentObject()->SetSamplerTexture(uint32_t(unit), number);
}

} // namespace kivo::fx
