#pragma once

#include "uikit/sprite/Sprite.h"

namespace cocos2d::ui {

// Stretches a picture to its content size, except for the corners, which shrink only if there is no room for them. It
// is anchored at its center, and at first has the size of the picture.
class Scale9Sprite : public Node {
public:
    // Shows nothing until it gets a picture.
    static Scale9Sprite *create() { return makeAutoreleased<Scale9Sprite>(); }
    // These return null if there is no such picture.
    static Scale9Sprite *create(const std::string &file);
    static Scale9Sprite *createWithSpriteFrame(SpriteFrame *frame, const Rect &capInsets = Rect::ZERO);
    static Scale9Sprite *createWithSpriteFrameName(const std::string &name, const Rect &capInsets = Rect::ZERO);
    // Takes over the picture. Everything else has its default.
    static Scale9Sprite *createAlike(const Scale9Sprite &source);
    Scale9Sprite();

    // These change the size to that of the picture. If one returns false, nothing has changed. A file is always used as
    // a whole, with the default insets.
    bool initWithFile(const std::string &file, const Rect &rect = Rect::ZERO, const Rect &capInsets = Rect::ZERO);
    bool initWithSpriteFrame(SpriteFrame *frame, const Rect &capInsets = Rect::ZERO);
    bool initWithSpriteFrameName(const std::string &name, const Rect &capInsets = Rect::ZERO);

    // The center part, in points from the picture's top left. All zeros stand for the middle third.
    void setCapInsets(const Rect &insets) { _capInsets = insets, _stale = true; }
    Rect getCapInsets() const;
    // If disabled, the whole picture is stretched evenly.
    void setScale9Enabled(bool enabled) { _scale9Enabled = enabled, _stale = true; }
    bool isScale9Enabled() const { return _scale9Enabled; }
    // Draws only the part between these fractions of the width, as for a bar that fills.
    void setShownPart(float from, float to) { _shownFrom = from, _shownTo = to, _stale = true; }
    Size getOriginalSize() const { return _sprite ? _sprite->getContentSize() : Size::ZERO; }
    // Holds the picture, with its blending and flips. Not a part of any tree. Null without a picture.
    Sprite *getSprite() const { return _sprite; }

    void setContentSize(const Size &size) override;
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    void updateColor() override { _stale = true; }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    bool show(Sprite *sprite, const Rect &capInsets);
    void updateQuads();

    RefPtr<Sprite> _sprite;
    Rect _capInsets;
    float _shownFrom = 0, _shownTo = 1;
    bool _scale9Enabled = true;
    bool _stale = true;
    int _quadCount = 0;
    // The sprite's quad when it was sliced. The current one differs if a merged picture has moved, because the shared
    // textures were reset.
    V3F_C4B_T2F_Quad _source;
    std::array<V3F_C4B_T2F_Quad, 9> _quads;
    QuadCommand _quadCommand;
};

} // namespace cocos2d::ui
