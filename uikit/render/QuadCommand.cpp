/*
 * Stores quads with their material and reduces the material to a hash by which commands can be
 * merged. init() takes over the quads and the transform on every call, but computes the hash again
 * only if the material differs from that of the last call. useMaterial() later sets the textures,
 * blending and program state for drawing.
 */
#include "uikit/render/QuadCommand.h"

#include "uikit/render/GLStateCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/texture/Texture2D.h"

#define XXH_STATIC_LINKING_ONLY // for a state on the stack
#include <xxhash.h>

namespace cocos2d {

QuadCommand::QuadCommand() : RenderCommand(Type::QUAD_COMMAND) {}
QuadCommand::QuadCommand(const QuadCommand &) = default;
QuadCommand &QuadCommand::operator=(const QuadCommand &) = default;
QuadCommand::~QuadCommand() = default;

void QuadCommand::init(float globalOrder, Texture2D *texture, GLProgramState *state, const BlendFunc &blend,
                       const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t flags) {
    Texture2D *alpha = texture ? texture->getSeparateAlphaTexture() : nullptr;
    Textures textures{texture, alpha};
    // If the state has no separate-alpha state, it stays in use, and the alpha texture is still
    // bound at stage 1.
    if (GLProgramState *separate = alpha ? state->getSeparateAlphaProgramState() : nullptr) {
        state = separate;
        // Moves the alpha texture to stage 0 and leaves the other stages null.
        if (separate->getGLProgram()->isTextureUseOnlyAlpha()) textures = {alpha};
    }
    init(globalOrder, textures, state, blend, quads, quadCount, modelView, flags);
}

void QuadCommand::init(float globalOrder, const Textures &textures, GLProgramState *state, const BlendFunc &blend,
                       const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t) {
    RenderCommand::init(globalOrder);
    setQuads(quads, quadCount);
    _modelView = modelView;

    // The same state object may have changed since the last call, so its change count is compared
    // too. On the first call _state is null, so the id is always computed.
    bool same = state == _state && blend == _blend && state->getChangeCount() == _stateChangeCount;
#pragma GCC unroll 4
    // Compares the hal textures, so a Texture2D that has received a new one counts as a change.
    for (size_t stage = 0; stage < textures.size(); ++stage)
        same &= (textures[stage] ? textures[stage]->getHalTexture().get() : nullptr) == _textures[stage].get();
    if (same) [[likely]]
        return;

    for (size_t stage = 0; stage < textures.size(); ++stage)
        _textures[stage] = textures[stage] ? textures[stage]->getHalTexture() : nullptr;
    _state = state;
    _blend = blend;
    generateMaterialID();
}

// The hash includes addresses. No other texture can get the same address while the id is used, because the command and
// its state hold references.
void QuadCommand::generateMaterialID() {
    _stateChangeCount = _state->getChangeCount();
    // Stays in place if a uniform below cannot be read, so that the command gets a draw of its
    // own.
    _materialID = MATERIAL_ID_DO_NOT_BATCH;

    XXH32_state_t hash;
    XXH32_reset(&hash, 0);
    auto add = [&hash](const auto &value) { XXH32_update(&hash, &value, sizeof value); };
    add(_state->getGLProgram()->getObjectId());
    add(_blend);
    // Null stages are hashed too, so the same texture at stage 0 or at stage 1 gives different
    // input.
    for (const auto &texture : _textures) add(texture.get());
    for (int location = _state->getUniformCount(); location > 0; --location) {
        std::array<uint8_t, sizeof(Mat4)> bytes;
        int size;
        if (!_state->getUniformValueData(location, bytes, &size)) return;
        XXH32_update(&hash, bytes.data(), size_t(size));
    }
    // A digest that happens to be 0 only means that the command is not merged.
    _materialID = XXH32_digest(&hash);
}

void QuadCommand::useMaterial() const {
    for (int stage = int(_textures.size()); stage-- > 0;)
        if (const auto &texture = _textures[size_t(stage)]) texture->bind(stage);
    GL::blendFunc(_blend);
    _state->apply(_modelView);
}

} // namespace cocos2d
