/*
 * Lets the sprites below a node share its program state and blending. The node draws nothing
 * itself here: visit() publishes it in s_visiting, and Sprite::draw() reads that.
 */
#include "uikit/sprite/SpriteBatchNode.h"

#include "uikit/base/Director.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

SpriteBatchNode *SpriteBatchNode::create(const std::string &filename) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(filename));
}

SpriteBatchNode *SpriteBatchNode::createWithTexture(Texture2D *texture) {
    // The constructor takes a reference, so null must be caught here.
    return texture ? makeAutoreleased<SpriteBatchNode>(*texture) : nullptr;
}

SpriteBatchNode::SpriteBatchNode(Texture2D &texture)
    : _texture(&texture), _blendFunc(BlendFunc::forAlpha(texture.hasPremultipliedAlpha())) {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
}

void SpriteBatchNode::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    const SpriteBatchNode *outer = std::exchange(s_visiting, this);
    Node::visit(renderer, parentTransform, parentFlags);
    // Restoring the outer node instead of null lets batch nodes be nested: its remaining children
    // find it again.
    s_visiting = outer;
}

void SpriteBatchNode::copyProperties(const Node &source) {
    Node::copyProperties(source);
    // The texture is const and was already given to the clone by createCloneInstance().
    _blendFunc = static_cast<const SpriteBatchNode &>(source)._blendFunc;
}

} // namespace cocos2d
