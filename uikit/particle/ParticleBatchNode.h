#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/BlendFunc.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// Draws the particle systems that are its children together. They get its texture, and keep it when they are removed.
// They are drawn with its program state and its blending, which is that of the first child.
class ParticleBatchNode : public Node {
public:
    // These return null if there is no such picture.
    static ParticleBatchNode *create(const std::string &file);
    static ParticleBatchNode *createWithTexture(Texture2D *texture);
    explicit ParticleBatchNode(Texture2D &texture);

    Texture2D *getTexture() const { return _texture; }
    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    using Node::addChild;
    void addChild(Node *child, int localZOrder, int tag) override;
    Node *clone() const override;

protected:
    Node *createCloneInstance() const override { return createWithTexture(_texture); }

private:
    const RefPtr<Texture2D> _texture;
    BlendFunc _blendFunc;
};

} // namespace cocos2d
