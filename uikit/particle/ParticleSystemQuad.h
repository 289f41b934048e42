#pragma once

#include "uikit/particle/ParticleSystem.h"
#include "uikit/render/QuadCommand.h"

namespace cocos2d {

class ParticleBatchNode;
class SpriteFrame;

// Draws each particle as a square with its texture. The node's color and opacity tint it, too.
class ParticleSystemQuad : public ParticleSystem {
public:
    // The first two return null if the file or the count is refused.
    static ParticleSystemQuad *create(const std::string &file);
    static ParticleSystemQuad *createWithTotalParticles(int count);
    static ParticleSystemQuad *create() { return makeAutoreleased<ParticleSystemQuad>(); }
    ParticleSystemQuad();

    void setTexture(Texture2D *texture) override;
    Texture2D *getTexture() const override { return _texture; }
    // `rect` is in points from the top left of the texture.
    void setTextureWithRect(Texture2D *texture, const Rect &rect);
    // Shows the whole texture of the frame. Does nothing if it is already shown.
    void setDisplayFrame(SpriteFrame *frame);
    // The parent if it is a ParticleBatchNode, otherwise null.
    ParticleBatchNode *getBatchNode() const;

    // Hot path.
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    bool shows(const Texture2D &texture) const {
        return _texture && _texture->getHalTexture() == texture.getHalTexture();
    }
    void updateQuads();

    RefPtr<Texture2D> _texture;
    V3F_C4B_T2F_Quad _blank; // template with the texture coordinates
    std::vector<V3F_C4B_T2F_Quad> _quads;
    QuadCommand _quadCommand;
};

} // namespace cocos2d
