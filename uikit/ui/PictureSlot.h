#pragma once

#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

class Scale9Sprite;

// One picture of a widget. Every load makes a new sprite, which the widget sizes, places and draws.
class PictureSlot {
public:
    using Kind = Widget::TextureResType;

    PictureSlot();
    ~PictureSlot();

    // One that does not load is logged, and leaves the slot empty.
    void load(const std::string &name, Kind kind);
    // It reads no file and asks no cache.
    void copy(const PictureSlot &source);
    void clear();

    // Null while it is empty.
    Scale9Sprite *get() const { return _sprite; }
    // Of the picture itself; zero while it is empty.
    Size getSize() const;

private:
    RefPtr<Scale9Sprite> _sprite;
};

} // namespace cocos2d::ui
