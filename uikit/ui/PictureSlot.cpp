#include "uikit/ui/PictureSlot.h"

#include "uikit/base/Log.h"
#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

PictureSlot::PictureSlot() = default;
PictureSlot::~PictureSlot() = default;

void PictureSlot::load(const std::string &name, Kind kind) {
    _sprite = kind == Kind::LOCAL ? Scale9Sprite::create(name) : Scale9Sprite::createWithSpriteFrameName(name);
    if (!_sprite) logWithLevel(kLogError, "cocos2d: Widget: the picture \"%s\" does not load", name.c_str());
}

void PictureSlot::copy(const PictureSlot &source) {
    _sprite = source._sprite ? Scale9Sprite::createAlike(*source._sprite) : nullptr;
}

void PictureSlot::clear() { _sprite = nullptr; }

Size PictureSlot::getSize() const { return _sprite ? _sprite->getOriginalSize() : Size::ZERO; }

} // namespace cocos2d::ui
