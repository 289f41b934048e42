/*
 * Builds the messages about shader inputs that are not set, and logs each distinct text once. The
 * public methods format a line and pass it to LogWarningOnce or LogErrorOnce, which share one
 * record of logged lines. The whole text is the key, so the same name missing in another effect
 * gets its own line. FindUnitInName is independent of this and reads a texture unit from a
 * sampler's name.
 */
#include "engine/device/MissingInputs.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/DrawParam.h"
#include "engine/framework/Format.h"
#include "engine/fx/IPipeline.h"

namespace kivo::device {
namespace {

const char *NameOr(const common::SharedString &name, const char *none) { return name.Empty() ? none : name.c_str(); }

std::string GetEffectPrefix(const fx::IPipeline &pipeline) {
    return pipeline.GetEffectPath().empty() ? "" : "Effect " + pipeline.GetEffectPath() + ": ";
}

} // namespace

void MissingInputs::LogWarningOnce(const std::string &text) {
    // The text goes through %s, so a percent sign in a name is not taken as a format specifier.
    if (logged_.Add(text)) common::LogWarning("%s", text.c_str());
}

void MissingInputs::LogErrorOnce(const std::string &text) {
    if (logged_.Add(text)) common::LogError("%s", text.c_str());
}

void MissingInputs::LogMissingParameter(const fx::IPipeline &pipeline, const std::string &name) {
    LogWarningOnce(GetEffectPrefix(pipeline) + "parameter " + name + " not found (used by " + pipeline.GetFileNames() +
                   ")");
}

void MissingInputs::LogMissingAttribute(const fx::IPipeline &pipeline, const std::string &name) {
    LogWarningOnce(GetEffectPrefix(pipeline) + "vertex attribute " + name + " not found (used by " +
                   pipeline.GetFileNames() + ")");
}

void MissingInputs::LogUnboundSampler(const fx::IPipeline &pipeline, const std::string &sampler) {
    LogErrorOnce(GetEffectPrefix(pipeline) + "texture " + sampler + " hasn't been bound to any unit!");
}

void MissingInputs::LogSizeMismatch(const fx::IPipeline &pipeline, const std::string &text) {
    LogErrorOnce(GetEffectPrefix(pipeline) + text);
}

void MissingInputs::LogMissingTexture(const DrawParam &param, const std::string &sampler, uint32_t unit) {
    LogWarningOnce(sys::Format("Model %s with material %s: Texture %s index %d is not set during rendering!",
                               NameOr(param.modelName, "(null)"), NameOr(param.materialName, "null"), sampler.c_str(),
                               int(unit)));
}

void MissingInputs::LogMissingVertexInput(const DrawParam &param, const char *kind, uint32_t number) {
    LogWarningOnce(sys::Format("Model %s with material %s doesn't have vertex %s %d", NameOr(param.modelName, "(null)"),
                               NameOr(param.materialName, "null"), kind, int(number)));
}

std::optional<uint32_t> FindUnitInName(std::string_view sampler) {
    // Counts from 1 at the last character. The conversion to unsigned turns characters below '0'
    // into huge values, so one comparison with 9 rejects all non-digits, and 10 marks a position
    // before the start.
    auto digit = [&](size_t fromEnd) {
        return sampler.size() >= fromEnd ? uint32_t(sampler[sampler.size() - fromEnd] - '0') : 10;
    };
    if (digit(1) > 9) return std::nullopt;
    // For "tex12" this is 2 + 10 * 1 = 12. For "diffuse0" the 'e' is no digit, so only the 0
    // counts.
    return digit(1) + (sampler.size() > 2 && digit(2) <= 9 ? 10 * digit(2) : 0);
}

} // namespace kivo::device
