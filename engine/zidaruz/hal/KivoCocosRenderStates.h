#pragma once

#include "uikit/hal/RenderStates.h"

namespace kivo::zidaruz {

// Writes the UI's states into the device's table, in the engine's numbers. The device sends on only what has changed.
class KivoCocosRenderStates final : public cocos2d::hal::RenderStates {
public:
    void setDepthState(const cocos2d::hal::DepthState *state) override;
    void setStencilState(const cocos2d::hal::StencilState *state) override;
    void setBlendState(const cocos2d::hal::BlendState *state) override;
    void setRasterState(const cocos2d::hal::RasterState *state) override;

    // On, alpha tells how much of what the texture is later drawn over is covered. The frame's alpha means nothing.
    void setDrawsToTexture(bool drawsToTexture);

private:
    bool drawsToTexture_ = false;
};

} // namespace kivo::zidaruz
