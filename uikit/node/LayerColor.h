#pragma once

#include "uikit/node/Layer.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// A layer that is filled with its color.
class LayerColor : public Layer {
public:
    // Covers the window unless a size is given.
    static LayerColor *create() { return create(Color4B{0, 0, 0, 0}); }
    static LayerColor *create(const Color4B &color) { return makeAutoreleased<LayerColor>(color); }
    static LayerColor *create(const Color4B &color, float width, float height);
    explicit LayerColor(const Color4B &color);

    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    void setGLProgramState(GLProgramState *state) override;
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    BlendFunc _blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
    RefPtr<Texture2D> _white; // for the game's own shader programs, which may need a texture
    V3F_C4B_T2F_Quad _quad;
    QuadCommand _quadCommand;
};

} // namespace cocos2d
