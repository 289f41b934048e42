#pragma once

#include "engine/common/log/LoggedLines.h"
#include "engine/device/VertexElements.h"

#include <optional>
#include <string_view>

namespace kivo::fx {
class IPipeline;
}

namespace kivo::device {

class DrawParam;

// Logs inputs that shaders read, but that are not set. All back ends use the same messages, and each is logged only
// once. Thread-safe.
class MissingInputs {
public:
    // --- Called when a pipeline is bound to the parameters of its effect

    void LogMissingParameter(const fx::IPipeline &pipeline, const std::string &name);
    void LogMissingAttribute(const fx::IPipeline &pipeline, const std::string &name);
    // For a sampler whose texture unit is given neither by the effect's parameters nor by its own name.
    void LogUnboundSampler(const fx::IPipeline &pipeline, const std::string &sampler);
    // For a constant that is larger than its parameter. The text differs between back ends.
    void LogSizeMismatch(const fx::IPipeline &pipeline, const std::string &text);

    // --- Called for a draw

    void LogMissingTexture(const DrawParam &param, const std::string &sampler, uint32_t unit);
    // `kind` is "usage" if `number` is a Semantic, and "location" if it is an attribute location.
    void LogMissingVertexInput(const DrawParam &param, const char *kind, uint32_t number);

private:
    void LogWarningOnce(const std::string &text);
    void LogErrorOnce(const std::string &text);

    common::LoggedLines logged_;
};

// Returns the number at the end of the name: 0 for "diffuse0", 12 for "tex12". Returns nothing if there is none.
std::optional<uint32_t> FindUnitInName(std::string_view sampler);

} // namespace kivo::device
