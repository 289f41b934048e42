#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/sprite/SpriteFrame.h"

namespace cocos2d {

class MergedFrameUse;

// A node that shows a rectangle of a texture, anchored at its middle. Rectangles are in points from the texture's top
// left. It blends as its texture's premultiplied flag says when it gets that texture. The picture of a file
// may lie in a shared texture (MergedSpriteFrameMgr), where the sprite keeps its place for as long as it shows it.
class Sprite : public Node {
public:
    // White, and without size until it has a rectangle.
    static Sprite *create() { return createWithTexture(nullptr, Rect::ZERO); }
    // These are null when there is no such picture.
    static Sprite *create(const std::string &filename);
    static Sprite *create(const std::string &filename, const Rect &rect);
    static Sprite *createWithTexture(Texture2D *texture);
    static Sprite *createWithSpriteFrame(SpriteFrame *frame);
    static Sprite *createWithSpriteFrameName(const std::string &name);
    // Without a texture it is white.
    static Sprite *createWithTexture(Texture2D *texture, const Rect &rect, bool rotated = false);
    // A clone without the children.
    static Sprite *createAlike(const Sprite &source);

    // It shows nothing until one of the `init` operations.
    Sprite();
    ~Sprite() override;
    virtual bool initWithFile(const std::string &filename);
    bool initWithTexture(Texture2D *texture, const Rect &rect, bool rotated = false);
    bool initWithSpriteFrame(SpriteFrame *frame);

    // --- What it shows

    // The whole picture; of a file that does not load, nothing.
    virtual void setTexture(const std::string &filename);
    // The rectangle stays; the frame of another texture goes. Null is plain white.
    virtual void setTexture(Texture2D *texture);
    Texture2D *getTexture() const { return _texture; }

    // Null and a name that the cache lacks change nothing.
    virtual void setSpriteFrame(SpriteFrame *frame);
    void setSpriteFrame(const std::string &name);
    // Of what it shows now.
    SpriteFrame *getSpriteFrame() const;

    // Within the sprite's frame, when it has one. The content size follows.
    void setTextureRect(const Rect &rect);
    // Within the texture.
    void setTextureRect(const Rect &rect, bool rotated, const Size &untrimmedSize);
    const Rect &getTextureRect() const { return _rect; }
    bool isTextureRectRotated() const { return _rectRotated; }

    // Only the picture turns over, not the children.
    void setFlippedX(bool flipped);
    void setFlippedY(bool flipped);
    bool isFlippedX() const { return _flippedX; }
    bool isFlippedY() const { return _flippedY; }

    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }
    // Whether the opacity darkens the colour, as a premultiplied texture needs it.
    void setOpacityModifyRGB(bool modify);
    bool isOpacityModifyRGB() const { return _opacityModifyRGB; }

    // In the sprite's own space.
    const V3F_C4B_T2F_Quad &getQuad() const { return _quad; }
    std::string getDescription() const;

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    void updateColor() override;
    Node *createCloneInstance() const override { return makeAutoreleased<Sprite>(); }
    void copyProperties(const Node &source) override;

private:
    std::unique_ptr<MergedFrameUse> useMerged(const std::string &filename);
    bool showMerged(const std::string &filename);
    void reloadMerged(const std::string &fullPath);
    void showWhole(Texture2D *texture);
    void showFrame(SpriteFrame &frame);
    void updateQuad();

    // What a draw reads lies first.
    RefPtr<Texture2D> _texture;
    BlendFunc _blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
    bool _hasQuad = false;
    bool _cullsItself = false;
    V3F_C4B_T2F_Quad _quad;
    QuadCommand _quadCommand;

    RefPtr<SpriteFrame> _spriteFrame;
    std::unique_ptr<MergedFrameUse> _mergedUse; // of that frame
    Rect _rect;
    Size _untrimmedSize;
    Vec2 _offset; // of the frame, before flipping
    bool _rectRotated = false;
    bool _flippedX = false;
    bool _flippedY = false;
    bool _opacityModifyRGB = false;
};

} // namespace cocos2d
