#pragma once

#include "uikit/node/LayerColor.h"

namespace cocos2d {

// Moves a text, or something that belongs to its letters, to whole pixels. Between pixels it would be blurred, as half
// of all centered texts would be. While the text moves, its offset stays the same, because it would jerk otherwise.
// When it rests, the offset changes too slowly to be noticed.
class PixelSnap {
public:
    // Call if the next frame may have another corner although the text has not moved.
    void invalidate() { _isNew = true; }
    // Returns the corrected transform. Call once per frame.
    Mat4 snap(Mat4 transform);

private:
    bool _isNew = true;
    bool _moves = false;  // has moved since the last frame
    Vec2 _corner, _shift; // exact position, and offset at which it is drawn, in pixels
};

// A caret or an underline that is as sharp as the letters next to it.
class TextLine : public LayerColor {
public:
    TextLine(const Color4B &color, const Size &size) : LayerColor(color) { setContentSize(size); }

    void invalidateSnap() { _pixelSnap.invalidate(); }
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override {
        LayerColor::draw(renderer, _pixelSnap.snap(transform), flags);
    }

private:
    PixelSnap _pixelSnap;
};

} // namespace cocos2d
