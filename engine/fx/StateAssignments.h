#pragma once

#include "engine/fx/SourcePosition.h"

#include <string>

// What the state assignments of a kfx source set in the node whose braces are open. What they refuse is an error at the
// position given, and a default takes its place.

namespace kivo::fx {

class InitValue;
class ParseContext;

// `id` is a RenderStateId or a CompatibilityState.
void AssignRenderState(ParseContext &context, const SourcePosition &position, uint32_t id,
                       const InitValue &initializer);
// `id` is a SamplerStateId or CompatSamplerFilter.
void AssignSamplerState(ParseContext &context, const SourcePosition &position, uint32_t id, int32_t unit,
                        const InitValue &initializer);
// Binds the texture of a parameter that stands further up in the source.
void BindSamplerTexture(ParseContext &context, const SourcePosition &position, int32_t unit, const std::string &param);

} // namespace kivo::fx
