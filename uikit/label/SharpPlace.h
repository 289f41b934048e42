#pragma once

#include "uikit/node/LayerColor.h"

namespace cocos2d {

// Where a text is drawn, or what belongs to its letters: on whole pixels, for between them they are blurred, as half of
// all centred texts would be. While it moves it keeps its distance from its place, else it would jerk; at rest it takes
// the new one unseen.
class SharpPlace {
public:
    // What is drawn next may have another corner though it rests.
    void renew() { _isNew = true; }
    // Once a frame.
    Mat4 follow(Mat4 transform);

private:
    bool _isNew = true;
    bool _moves = false;  // since the last frame
    Vec2 _corner, _shift; // its place, and how far from there it is drawn, in pixels
};

// A caret or an underline, as sharp as the letters beside it.
class TextLine : public LayerColor {
public:
    TextLine(const Color4B &color, const Size &size) : LayerColor(color) { setContentSize(size); }

    void renewPlace() { _sharpPlace.renew(); }
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override {
        LayerColor::draw(renderer, _sharpPlace.follow(transform), flags);
    }

private:
    SharpPlace _sharpPlace;
};

} // namespace cocos2d
