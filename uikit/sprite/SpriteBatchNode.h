#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/BlendFunc.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// Lends its blending and its program state to all sprites below it that show its texture. Having one material, they
// are one draw; anything else below it is drawn as anywhere.
class SpriteBatchNode : public Node {
public:
    // Null when there is no such picture.
    static SpriteBatchNode *create(const std::string &filename);
    static SpriteBatchNode *createWithTexture(Texture2D *texture);
    explicit SpriteBatchNode(Texture2D &texture);

    Texture2D *getTexture() const { return _texture; }
    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    // The innermost one that is being visited; mostly null.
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
