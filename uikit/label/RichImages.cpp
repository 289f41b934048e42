#include "uikit/label/RichImages.h"

#include "uikit/action/Composites.h"
#include "uikit/action/Instants.h"
#include "uikit/action/Tweens.h"
#include "uikit/base/Log.h"
#include "uikit/sprite/Animation.h"
#include "uikit/sprite/SpriteFrameCache.h"

namespace cocos2d::RichDetail {

namespace {

constexpr int kMaxEmoteFrames = 10;
constexpr float kSecondsPerEmoteFrame = 0.15f;
constexpr float kSecondsUntilVariant = 2;

void playEmote(Sprite &sprite, const Image &image) {
    const SpriteFrameCache &cache = *SpriteFrameCache::getInstance();
    std::vector<SpriteFrame *> frames;
    for (int frame = 0; frame < kMaxEmoteFrames; ++frame) {
        const std::string name = getEmoteFrameName(image.emote, frame);
        if (!cache.hasSpriteFrame(name)) break;
        frames.push_back(cache.getSpriteFrameByName(name));
    }
    if (!frames.empty())
        sprite.runAction(
            RepeatForever::create(Animate::create(Animation::createWithSpriteFrames(frames, kSecondsPerEmoteFrame))));
    if (image.variant < 0) return;

    auto rest = [&sprite, name = getEmoteFrameName(image.emote, image.variant)] { // actions end with their node
        sprite.setSpriteFrame(name);
        sprite.stopAllActions();
    };
    sprite.runAction(Sequence::create({DelayTime::create(kSecondsUntilVariant), CallFunc::create(rest)}));
}

Sprite *makeSprite(const Image &image) {
    Sprite *sprite = Sprite::create(image.name);
    if (!sprite) sprite = Sprite::createWithSpriteFrameName(image.name);
    if (!sprite) {
        logWithLevel(kLogError, "cocos2d: RichText: cannot load image \"%s\"", image.name.c_str());
        return nullptr;
    }
    sprite->setAnchorPoint({0, 1});
    if (image.emote >= 0) playEmote(*sprite, image);
    return sprite;
}

} // namespace

void RichImages::load(Markup &markup, float atomScale) {
    _sprites.clear();
    for (const Image &image : markup.images) _sprites.emplace_back(makeSprite(image));
    std::erase_if(markup.atoms,
                  [this](const Atom &atom) { return atom.kind == AtomKind::Image && !_sprites[size_t(atom.image)]; });
    for (Atom &atom : markup.atoms)
        if (atom.kind == AtomKind::Image) atom.size = _sprites[size_t(atom.image)]->getContentSize() * atomScale;
}

void RichImages::show(const Markup &markup, Node &label, int zOrder, float spriteScale, float positionScale) const {
    for (const Atom &atom : markup.atoms) {
        if (atom.kind != AtomKind::Image) continue;
        Sprite *sprite = _sprites[size_t(atom.image)];
        sprite->setScale(spriteScale);
        sprite->setPosition(atom.position * positionScale);
        label.Node::addChild(sprite, zOrder, sprite->getTag());
    }
}

bool RichImages::has(const Node &sprite) const { return std::ranges::count(_sprites, &sprite, &RefPtr<Sprite>::get); }

void RichImages::clear(const Node &label) {
    for (Sprite *sprite : std::exchange(_sprites, {}))
        if (sprite && sprite->getParent() == &label) sprite->removeFromParent();
}

} // namespace cocos2d::RichDetail
