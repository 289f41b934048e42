#pragma once

#include "uikit/ui/PictureSlot.h"

namespace cocos2d::ui {

// The base of the widgets that are made of pictures. It has the size of the first; without one, the size that it is
// given. The pictures are no nodes of the tree, so that a long list of such widgets is visited as fast as one of
// sprites: the widget draws them with its own colour, program and global order.
class PictureWidget : public Widget {
public:
    // On, it has the size that it is given, at first that of its picture, and only the pictures' middles stretch.
    void setScale9Enabled(bool enabled);
    bool isScale9Enabled() const { return _scale9Enabled; }
    // As Scale9Sprite's.
    void setCapInsets(const Rect &insets);
    const Rect &getCapInsets() const { return _capInsets; }

    // Without one it keeps the size that it has.
    void ignoreContentAdaptWithSize(bool ignore) override;
    Size getVirtualRendererSize() const override;

protected:
    void onPicturesChanged() override;
    // It spreads all pictures over the content.
    void onSizeChanged() override;
    // At its own size, with its middle there.
    static void placeUnstretched(const PictureSlot &picture, const Vec2 &middle);
    void drawPicture(const PictureSlot &picture, IRenderer *renderer, const Mat4 &transform) const;
    void copyProperties(const Node &source) override;

private:
    Rect _capInsets;
    bool _scale9Enabled = false;
    bool _ignoredSizeBeforeScale9 = true;
};

} // namespace cocos2d::ui
