/*
 * Exposes sprites, their frames and animations, and labels drawn from an atlas to scripts. The
 * classes build on each other: a SpriteFrame describes a part of a texture, the SpriteFrameCache
 * finds frames by name, an Animation puts frames in a sequence, and Animate plays it as an action.
 * BindSprites names a base for each class. LabelAtlas relies on this, as its table leaves out the
 * rows that AtlasNode has.
 */
#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/Shown.h"
#include "uikit/sprite/Animation.h"
#include "uikit/sprite/LabelAtlas.h"
#include "uikit/sprite/Sprite.h"
#include "uikit/sprite/SpriteBatchNode.h"
#include "uikit/sprite/SpriteFrameCache.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

using Text = const std::string &;

// Several functions here are overloaded, so Pick spells out the parameter types of each form.
// Calling createWithTexture with a texture and a rectangle uses the second form, with false for
// the last parameter. setTexture and setSpriteFrame accept either a name or an object, and the
// type of the argument tells the forms apart. In this table, Shown wraps the creating functions
// that take a name, but not the setters.
constexpr Methods<Sprite> kSprite = {
    Static<"create", Pick<>(&Sprite::create), Shown<Pick<Text>(&Sprite::create)>,
           Shown<Pick<Text, const Rect &>(&Sprite::create)>>,
    Static<"createWithTexture", Pick<Texture2D *>(&Sprite::createWithTexture),
           Defaults<Pick<Texture2D *, const Rect &, bool>(&Sprite::createWithTexture), false>>,
    Static<"createWithSpriteFrame", &Sprite::createWithSpriteFrame>,
    Static<"createWithSpriteFrameName", Shown<&Sprite::createWithSpriteFrameName>>,
    Method<"setTexture", Pick<Text>(&Sprite::setTexture), Pick<Texture2D *>(&Sprite::setTexture)>,
    Method<"getTexture", &Sprite::getTexture>,
    Method<"setSpriteFrame", Pick<Text>(&Sprite::setSpriteFrame), Pick<SpriteFrame *>(&Sprite::setSpriteFrame)>,
    Method<"getSpriteFrame", &Sprite::getSpriteFrame>,
    Method<"setTextureRect", Pick<const Rect &>(&Sprite::setTextureRect),
           Pick<const Rect &, bool, const Size &>(&Sprite::setTextureRect)>,
    Method<"getTextureRect", &Sprite::getTextureRect>,
    Method<"isTextureRectRotated", &Sprite::isTextureRectRotated>,
    Method<"setFlippedX", &Sprite::setFlippedX>,
    Method<"setFlippedY", &Sprite::setFlippedY>,
    Method<"isFlippedX", &Sprite::isFlippedX>,
    Method<"isFlippedY", &Sprite::isFlippedY>,
    Method<"setBlendFunc", &Sprite::setBlendFunc>,
    Method<"getBlendFunc", &Sprite::getBlendFunc>,
    Method<"setOpacityModifyRGB", &Sprite::setOpacityModifyRGB>,
    Method<"isOpacityModifyRGB", &Sprite::isOpacityModifyRGB>,
    Method<"getDescription", &Sprite::getDescription>,
};

constexpr Methods<SpriteBatchNode> kBatchNode = {
    Static<"create", Shown<&SpriteBatchNode::create>>,
    Static<"createWithTexture", &SpriteBatchNode::createWithTexture>,
    Method<"getTexture", &SpriteBatchNode::getTexture>,
    Method<"setBlendFunc", &SpriteBatchNode::setBlendFunc>,
    Method<"getBlendFunc", &SpriteBatchNode::getBlendFunc>,
};

// createWithTexture takes either two arguments or all five. No Defaults wraps the longer form, so
// a script that passes the bool must also pass the Vec2 and the Size.
constexpr Methods<SpriteFrame> kFrame = {
    Static<"create", Shown<&SpriteFrame::create>>,
    Static<"createWithTexture", Pick<Texture2D *, const Rect &>(&SpriteFrame::createWithTexture),
           Pick<Texture2D *, const Rect &, bool, const Vec2 &, const Size &>(&SpriteFrame::createWithTexture)>,
    Method<"getTexture", &SpriteFrame::getTexture>,
    Method<"getRect", &SpriteFrame::getRect>,
    Method<"getRectInPixels", &SpriteFrame::getRectInPixels>,
    Method<"isRotated", &SpriteFrame::isRotated>,
    Method<"getOffset", &SpriteFrame::getOffset>,
    Method<"getOriginalSize", &SpriteFrame::getOriginalSize>,
};

// There is no create row, because scripts get the cache from getInstance.
constexpr Methods<SpriteFrameCache> kFrameCache = {
    Static<"getInstance", &SpriteFrameCache::getInstance>,
    Static<"destroyInstance", &SpriteFrameCache::destroyInstance>,
    Method<"addSpriteFramesWithFile", &SpriteFrameCache::addSpriteFramesWithFile>,
    Method<"addSpriteFrame", &SpriteFrameCache::addSpriteFrame>,
    Method<"getSpriteFrameByName", &SpriteFrameCache::getSpriteFrameByName>,
    Method<"removeUnusedSpriteFrames", &SpriteFrameCache::removeUnusedSpriteFrames>,
};

// If a script leaves out the last argument of createWithSpriteFrames, it is 0.
constexpr Methods<Animation> kAnimation = {
    Static<"createWithSpriteFrames", Defaults<&Animation::createWithSpriteFrames, 0>>,
    Method<"getFrames", &Animation::getFrames>,
    Method<"getDelayPerUnit", &Animation::getDelayPerUnit>,
    Method<"getDuration", &Animation::getDuration>,
};

constexpr Methods<Animate> kAnimate = {
    Static<"create", &Animate::create>,
    Method<"getAnimation", &Animate::getAnimation>,
};

// No row creates an object, so this table gives scripts no way to make a bare AtlasNode. Its rows
// serve derived classes such as LabelAtlas.
constexpr Methods<AtlasNode> kAtlasNode = {
    Method<"getTexture", &AtlasNode::getTexture>,
    Method<"setBlendFunc", &AtlasNode::setBlendFunc>,
    Method<"getBlendFunc", &AtlasNode::getBlendFunc>,
};

constexpr Methods<LabelAtlas> kLabelAtlas = {
    Static<"create", Shown<&LabelAtlas::create>>,
    Static<"createWithTexture", &LabelAtlas::createWithTexture>,
    Method<"setString", &LabelAtlas::setString>,
    Method<"getString", &LabelAtlas::getString>,
};

} // namespace

void BindSprites() {
    BindClass<Sprite, Node>(kCore, "Sprite", kSprite);
    BindClass<SpriteBatchNode, Node>(kCore, "SpriteBatchNode", kBatchNode);
    BindClass<SpriteFrame, Ref>(kCore, "SpriteFrame", kFrame);
    BindClass<SpriteFrameCache, Ref>(kCore, "SpriteFrameCache", kFrameCache);
    BindClass<Animation, Ref>(kCore, "Animation", kAnimation);
    BindClass<Animate, ActionInterval>(kCore, "Animate", kAnimate);
    BindClass<AtlasNode, Node>(kCore, "AtlasNode", kAtlasNode);
    // The base is AtlasNode and not Node, which is how a LabelAtlas gets getTexture and the blend
    // functions in scripts. AtlasNode has already been registered at this point.
    BindClass<LabelAtlas, AtlasNode>(kCore, "LabelAtlas", kLabelAtlas);
}

} // namespace kivo::zidaruz
