#pragma once

#include "uikit/label/RichMarkup.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d::RichDetail {

// The sprites of a label's pictures and emotes. They are children of the label, but are also kept alive here, because a
// script may remove them.
class RichImages {
public:
    // Creates the sprites, starts the emotes, and gives the atoms their sizes, multiplied by `atomScale`. Removes the
    // atoms of pictures that are neither a file nor a sprite frame.
    void load(Markup &markup, float atomScale);
    // Adds the sprites to the label. Their top left corners are at the atoms' positions, multiplied by `positionScale`.
    void show(const Markup &markup, Node &label, int zOrder, float spriteScale, float positionScale) const;
    // Removes the sprites that are still children of the label.
    void clear(const Node &label);

    bool has(const Node &sprite) const;
    // Same order as Markup::images. Null for a missing picture.
    const std::vector<RefPtr<Sprite>> &getSprites() const { return _sprites; }

private:
    std::vector<RefPtr<Sprite>> _sprites;
};

} // namespace cocos2d::RichDetail
