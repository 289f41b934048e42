#pragma once

#include "uikit/ui/PictureSlot.h"

namespace cocos2d::ui {

// Base class of widgets that consist of pictures. The widget has the size of the first picture; without one, the size
// that it is given. The pictures are not nodes in the tree, so that a long list of such widgets is visited as fast as
// one of sprites. The widget draws them with its own color, program and global order.
class PictureWidget : public Widget {
public:
    // If enabled, the widget has the size that it is given, which is at first that of its picture, and only the centers
    // of the pictures stretch.
    void setScale9Enabled(bool enabled);
    bool isScale9Enabled() const { return _scale9Enabled; }
    // See Scale9Sprite.
    void setCapInsets(const Rect &insets);
    const Rect &getCapInsets() const { return _capInsets; }

    // Without a picture, the widget keeps its size.
    void ignoreContentAdaptWithSize(bool ignore) override;
    Size getVirtualRendererSize() const override;

protected:
    void onPicturesChanged() override;
    // Spreads all pictures over the content.
    void onSizeChanged() override;
    // Shows the picture in its own size, centered at `middle`.
    static void placeUnstretched(const PictureSlot &picture, const Vec2 &middle);
    void drawPicture(const PictureSlot &picture, IRenderer *renderer, const Mat4 &transform) const;
    void copyProperties(const Node &source) override;

private:
    Rect _capInsets;
    bool _scale9Enabled = false;
    bool _ignoredSizeBeforeScale9 = true;
};

} // namespace cocos2d::ui
