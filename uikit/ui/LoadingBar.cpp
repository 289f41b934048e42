#include "uikit/ui/LoadingBar.h"

#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

LoadingBar *LoadingBar::create(const std::string &name, float percent) {
    auto *bar = makeAutoreleased<LoadingBar>();
    bar->loadTexture(name);
    bar->setPercent(percent);
    return bar;
}

void LoadingBar::copyProperties(const Node &source) {
    const auto &bar = static_cast<const LoadingBar &>(source);
    _percent = bar._percent;
    _direction = bar._direction;
    PictureWidget::copyProperties(source);
}

void LoadingBar::setPercent(float percent) {
    _percent = percent > 0 ? std::min(percent, 100.f) : 0;
    onSizeChanged();
}

void LoadingBar::setDirection(Direction direction) {
    _direction = direction;
    onSizeChanged();
}

void LoadingBar::onSizeChanged() {
    PictureWidget::onSizeChanged();
    Scale9Sprite *sprite = _picture.get();
    if (!sprite) return;
    const float part = _percent / 100, from = _direction == Direction::LEFT ? 0 : 1 - part;
    if (!isScale9Enabled()) return sprite->setShownPart(from, from + part);
    const Size size = getContentSize();
    sprite->setShownPart(0, 1);
    sprite->setContentSize({size.width * part, size.height});
    sprite->setPositionX(size.width * (from + part / 2));
}

} // namespace cocos2d::ui
