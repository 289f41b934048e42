#pragma once

#include "uikit/label/RichMarkup.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d::RichDetail {

// The sprites of a label's pictures and emotes. They are its children, but held here too: a script may remove them.
class RichImages {
public:
    // Makes the sprites, with emotes running, and gives the atoms their sizes times `atomScale`. The atoms of pictures
    // that are neither a file nor a sprite frame are taken out.
    void load(Markup &markup, float atomScale);
    // Adds them to the label, with their top left corners at the atoms' positions times `positionScale`.
    void show(const Markup &markup, Node &label, int zOrder, float spriteScale, float positionScale) const;
    // Takes those off the label that are still on it.
    void clear(const Node &label);

    bool has(const Node &sprite) const;
    // As Markup::images; null for one that is missing.
    const std::vector<RefPtr<Sprite>> &getSprites() const { return _sprites; }

private:
    std::vector<RefPtr<Sprite>> _sprites;
};

} // namespace cocos2d::RichDetail
