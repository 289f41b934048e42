#pragma once

#include "uikit/hal/RenderStates.h"

namespace kivo::zidaruz {

// Converts the UI's render states to the engine's values, and writes them to the device's table. The device only
// applies changes.
class KivoCocosRenderStates final : public cocos2d::hal::RenderStates {
public:
    void setDepthState(const cocos2d::hal::DepthState *state) override;
    void setStencilState(const cocos2d::hal::StencilState *state) override;
    void setBlendState(const cocos2d::hal::BlendState *state) override;
    void setRasterState(const cocos2d::hal::RasterState *state) override;

    // If on, alpha is the coverage, which is needed to draw the texture over something later. In the frame, alpha has
    // no meaning.
    void setDrawsToTexture(bool drawsToTexture);

private:
    bool drawsToTexture_ = false;
};

} // namespace kivo::zidaruz
