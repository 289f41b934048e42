#pragma once

#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

class Scale9Sprite;

// One picture of a widget, and the name of a picture that it waits for. Every load creates a new sprite, which the
// widget sizes, positions and draws.
class PictureSlot {
public:
    using Kind = Widget::TextureResType;

    PictureSlot();
    ~PictureSlot();

    // If the picture cannot be loaded, logs an error and leaves the slot empty.
    void load(const std::string &name, Kind kind);
    // Reads no file, and does not use the caches.
    void copy(const PictureSlot &source);
    void clear();

    // --- Loading later

    // True if loading the picture would read no file. An absolute name counts as available.
    static bool isAvailable(const std::string &name, Kind kind);
    // Looks for the file now, because the layout's folder is not known any more when the picture is loaded.
    void defer(const std::string &name, Kind kind);
    // Does nothing if no picture is waiting. If the file does not exist, the old picture stays.
    void loadDeferred();
    bool isWaiting() const { return _isWaiting; }
    bool isDeferredNeedlessly() const;
    // True if the slot waits for this picture, or shows it and does not wait.
    bool isOf(const std::string &name, Kind kind) const;

    // --- The picture

    // Null if the slot is empty.
    Scale9Sprite *get() const { return _sprite; }
    // Size of the picture itself. Zero if the slot is empty.
    Size getSize() const;

private:
    RefPtr<Scale9Sprite> _sprite;
    std::string _name; // last requested picture; empty if it could not be loaded
    Kind _kind = Kind::LOCAL;
    bool _isWaiting = false;
};

} // namespace cocos2d::ui
