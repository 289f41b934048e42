/*
 * Keeps the particle systems of a batch uniform, so that one texture and one blending serve them
 * all. addChild() gives each new system the batch's texture, and the first child supplies the
 * blending.
 */
#include "uikit/particle/ParticleBatchNode.h"

#include "uikit/base/Director.h"
#include "uikit/particle/ParticleSystem.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

ParticleBatchNode *ParticleBatchNode::create(const std::string &file) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(file));
}

ParticleBatchNode *ParticleBatchNode::createWithTexture(Texture2D *texture) {
    return texture ? makeAutoreleased<ParticleBatchNode>(*texture) : nullptr;
}

// This blending suits the texture's alpha and applies until a child or setBlendFunc() replaces it.
ParticleBatchNode::ParticleBatchNode(Texture2D &texture)
    : _texture(&texture), _blendFunc(BlendFunc::forAlpha(texture.hasPremultipliedAlpha())) {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
}

void ParticleBatchNode::addChild(Node *child, int localZOrder, int tag) {
    // Other nodes, and systems that already have a parent, are passed on unchanged.
    if (auto *system = dynamic_cast<ParticleSystem *>(child); system && !system->getParent()) {
        // Has to run before Node::addChild(), after which the node would no longer be empty.
        if (getChildrenCount() == 0) _blendFunc = system->getBlendFunc();
        if (system->getTexture() != _texture) system->setTexture(_texture);
    }
    Node::addChild(child, localZOrder, tag);
}

// Sets the blending last, because adding the first child changes it.
Node *ParticleBatchNode::clone() const {
    auto *copy = static_cast<ParticleBatchNode *>(Node::clone());
    copy->_blendFunc = _blendFunc;
    return copy;
}

} // namespace cocos2d
