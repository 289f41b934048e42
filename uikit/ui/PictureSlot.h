#pragma once

#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

class Scale9Sprite;

// One picture of a widget, and the name of one that it waits for. Every load makes a new sprite, which the widget
// sizes, places and draws.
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

    // --- Waiting

    // Loading it would read no file; an absolute name counts so.
    static bool isAvailable(const std::string &name, Kind kind);
    // A file is looked for now: one beside a layout is loaded long after that was built.
    void remember(const std::string &name, Kind kind);
    // Nothing when it does not wait. When the file is not there, the old picture stays.
    void loadRemembered();
    bool isWaiting() const { return _isWaiting; }
    bool waitsNeedlessly() const;
    // That is the picture which it waits for, or else shows.
    bool isOf(const std::string &name, Kind kind) const;

    // --- What it shows

    // Null while it is empty.
    Scale9Sprite *get() const { return _sprite; }
    // Of the picture itself; zero while it is empty.
    Size getSize() const;

private:
    RefPtr<Scale9Sprite> _sprite;
    std::string _name; // of the last that it was given; empty when that did not load
    Kind _kind = Kind::LOCAL;
    bool _isWaiting = false;
};

} // namespace cocos2d::ui
