#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/BlendFunc.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// Applies its blending and program state to all sprites below it that show its texture. They have one material then,
// and are drawn together. Other nodes below it are drawn as usual.
class SpriteBatchNode : public Node {
public:
    // These return null if there is no such picture.
    static SpriteBatchNode *create(const std::string &filename);
    static SpriteBatchNode *createWithTexture(Texture2D *texture);
    explicit SpriteBatchNode(Texture2D &texture);

    Texture2D *getTexture() const { return _texture; }
    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    // The innermost one that is being visited; usually null.
    static const SpriteBatchNode *getVisiting() { return s_visiting; }
    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    Node *createCloneInstance() const override { return createWithTexture(_texture); }
    void copyProperties(const Node &source) override;

private:
    static inline const SpriteBatchNode *s_visiting = nullptr;

    const RefPtr<Texture2D> _texture;
    BlendFunc _blendFunc;
};

} // namespace cocos2d
