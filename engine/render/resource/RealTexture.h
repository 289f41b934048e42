#pragma once

#include "engine/render/IRenderer.h"

namespace kivo::render {

// Like IRenderer::CreateTexture, but returns null for a missing file or an empty name, not a substitute.
inline TexturePtr LoadRealTexture(const char *name, const TextureRequest &request = {}) {
    TexturePtr texture = common::g_interfaces.renderer->CreateTexture(name, request);
    const TextureKind kind = texture ? texture->GetAtlas().GetType() : TextureKind::Lost;
    return kind == TextureKind::Lost || kind == TextureKind::Null ? nullptr : std::move(texture);
}

} // namespace kivo::render
