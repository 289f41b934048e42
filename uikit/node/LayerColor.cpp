#include "uikit/node/LayerColor.h"

#include "uikit/base/Director.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

LayerColor *LayerColor::create(const Color4B &color, float width, float height) {
    LayerColor *layer = create(color);
    layer->setContentSize({width, height});
    return layer;
}

LayerColor::LayerColor(const Color4B &color) {
    setColor(color.toColor3B());
    setOpacity(color.a);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP);
    _quad.setTexCoords(0, 0, 1, 1); // for a game's own shaders
}

void LayerColor::setGLProgramState(GLProgramState *state) {
    Layer::setGLProgramState(state);
    _white = getProgramStateForParts() ? Director::getInstance()->getTextureCache()->getWhiteTexture() : nullptr;
}

void LayerColor::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    _quad.setCorners({Vec2::ZERO, getContentSize()});
    _quad.setColor(Color4B(getDisplayedColor(), getDisplayedOpacity()));
    _quadCommand.init(getGlobalZOrder(), _white, getGLProgramState(), _blendFunc, &_quad, 1, transform, flags);
    renderer->addCommand(&_quadCommand);
}

void LayerColor::copyProperties(const Node &source) {
    Layer::copyProperties(source);
    _blendFunc = static_cast<const LayerColor &>(source)._blendFunc;
}

} // namespace cocos2d
