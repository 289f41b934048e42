#pragma once

#include "engine/common/log/ToldLines.h"
#include "engine/device/VertexElements.h"

#include <optional>
#include <string_view>

namespace kivo::fx {
class IPipeline;
}

namespace kivo::device {

class DrawParam;

// What shaders read and nobody gives them: all back ends tell of it in the same words, and once. Any thread.
class MissingInputs {
public:
    // --- When a pipeline meets its effect's parameters

    void TellOfConstant(const fx::IPipeline &pipeline, const std::string &name);
    void TellOfAttribute(const fx::IPipeline &pipeline, const std::string &name);
    // For a sampler whose unit neither the effect's parameters nor its own name tell.
    void TellOfUnit(const fx::IPipeline &pipeline, const std::string &sampler);
    // For a constant that is larger than its parameter. Each back end has its own words.
    void TellOfSize(const fx::IPipeline &pipeline, const std::string &text);

    // --- With a draw

    void TellOfTexture(const DrawParam &param, const std::string &sampler, uint32_t unit);
    // `kind` is "usage" for a semantic, and "location" for an input that has none.
    void TellOfVertex(const DrawParam &param, const char *kind, uint32_t number);

private:
    void Warn(const std::string &text);
    void Complain(const std::string &text);

    common::ToldLines told_;
};

// "diffuse0" reads unit 0, "tex12" unit 12; nothing for a name without a number.
std::optional<uint32_t> FindUnitInName(std::string_view sampler);

} // namespace kivo::device
