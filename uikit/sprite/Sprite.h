#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/sprite/SpriteFrame.h"

namespace cocos2d {

class MergedFrameUse;

// A node that shows a rectangle of a texture, anchored at its center. Rectangles are in points from the top left of the
// texture. When the sprite gets a texture, its blending is set according to the texture's premultiplied flag. The
// picture of a file may be in a shared texture (MergedSpriteFrameMgr). It keeps its position there while the sprite
// shows it.
class Sprite : public Node {
public:
    // White, and without a size until it gets a rectangle.
    static Sprite *create() { return createWithTexture(nullptr, Rect::ZERO); }
    // These return null if there is no such picture.
    static Sprite *create(const std::string &filename);
    static Sprite *create(const std::string &filename, const Rect &rect);
    static Sprite *createWithTexture(Texture2D *texture);
    static Sprite *createWithSpriteFrame(SpriteFrame *frame);
    static Sprite *createWithSpriteFrameName(const std::string &name);
    // White if `texture` is null.
    static Sprite *createWithTexture(Texture2D *texture, const Rect &rect, bool rotated = false);
    // A clone without the children.
    static Sprite *createAlike(const Sprite &source);

    // Shows nothing until one of the `init` functions is called.
    Sprite();
    ~Sprite() override;
    virtual bool initWithFile(const std::string &filename);
    bool initWithTexture(Texture2D *texture, const Rect &rect, bool rotated = false);
    bool initWithSpriteFrame(SpriteFrame *frame);

    // --- The picture

    // Shows the whole picture, or nothing if the file cannot be loaded.
    virtual void setTexture(const std::string &filename);
    // Keeps the rectangle. If the texture changes, the frame is dropped. Null stands for plain white.
    virtual void setTexture(Texture2D *texture);
    Texture2D *getTexture() const { return _texture; }

    // Null, and a name that is not in the cache, change nothing.
    virtual void setSpriteFrame(SpriteFrame *frame);
    void setSpriteFrame(const std::string &name);
    // A frame with what the sprite shows now.
    SpriteFrame *getSpriteFrame() const;

    // `rect` is relative to the sprite's frame, if there is one. Also changes the content size.
    void setTextureRect(const Rect &rect);
    // `rect` is relative to the texture.
    void setTextureRect(const Rect &rect, bool rotated, const Size &untrimmedSize);
    const Rect &getTextureRect() const { return _rect; }
    bool isTextureRectRotated() const { return _rectRotated; }

    // These flip the picture, but not the children.
    void setFlippedX(bool flipped);
    void setFlippedY(bool flipped);
    bool isFlippedX() const { return _flippedX; }
    bool isFlippedY() const { return _flippedY; }

    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }
    // If true, the opacity also darkens the color, as premultiplied textures need it.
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

    // The members that a draw reads come first.
    RefPtr<Texture2D> _texture;
    BlendFunc _blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
    bool _hasQuad = false;
    bool _cullsItself = false; // draw() skips it outside of the view
    V3F_C4B_T2F_Quad _quad;
    QuadCommand _quadCommand;

    RefPtr<SpriteFrame> _spriteFrame;
    Rect _frameRect; // in the points that were valid when the sprite began to show the frame, like _rect
    std::unique_ptr<MergedFrameUse> _mergedUse; // keeps this frame in its shared texture
    Rect _rect;
    Size _untrimmedSize;
    Vec2 _offset; // of the frame, before flipping
    bool _rectRotated = false;
    bool _flippedX = false;
    bool _flippedY = false;
    bool _opacityModifyRGB = false;
};

} // namespace cocos2d
