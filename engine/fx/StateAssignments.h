#pragma once

#include "engine/fx/SourcePosition.h"

#include <string>

// The state assignments of a kfx source. They set states of the current node. If a value is invalid, they report an
// error at the given position and use a default.

namespace kivo::fx {

class InitValue;
class ParseContext;

// `id` is a RenderStateId or a CompatibilityState.
void AssignRenderState(ParseContext &context, const SourcePosition &position, uint32_t id,
                       const InitValue &initializer);
// `id` is a SamplerStateId or CompatSamplerFilter.
void AssignSamplerState(ParseContext &context, const SourcePosition &position, uint32_t id, int32_t unit,
                        const InitValue &initializer);
// Binds the texture of a parameter that was declared earlier in the source.
void BindSamplerTexture(ParseContext &context, const SourcePosition &position, int32_t unit, const std::string &param);

} // namespace kivo::fx
