/*
 * Draws a box and, while it is selected, a tick over it, and flips the selection when a touch ends
 * as a click. The listener hears of the new state after the touch callback.
 */
#include "uikit/ui/CheckBox.h"

#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

CheckBox *CheckBox::create(const std::string &box, const std::string &tick, TextureResType kind) {
    auto *checkBox = makeAutoreleased<CheckBox>();
    checkBox->loadPicture(kBox, box, kind);
    checkBox->loadPicture(kTick, tick, kind);
    return checkBox;
}

void CheckBox::copyProperties(const Node &source) {
    PictureWidget::copyProperties(source);
    const auto &checkBox = static_cast<const CheckBox &>(source);
    _selected = checkBox._selected;
    _listener = checkBox._listener;
}

// Changes the state first, so that the touch callback sees the new one.
void CheckBox::reportTouch(TouchEventType type) {
    if (type != TouchEventType::ENDED) return Widget::reportTouch(type);
    _selected = !_selected;
    // Fixed before the touch callback runs, which may call setSelected(): the listener still gets
    // the event of this click.
    const EventType event = _selected ? EventType::SELECTED : EventType::UNSELECTED;
    Widget::reportTouch(type);
    reportEvent(_listener, int(event));
}

void CheckBox::onSizeChanged() {
    PictureWidget::onSizeChanged();
    const Size size = getContentSize(), box = _pictures[kBox].getSize(), tick = _pictures[kTick].getSize();
    // A box of 40 x 40 that is shown at 80 x 40 turns a tick of 20 x 20 into 40 x 20. An empty box
    // is skipped, because its size is the divisor.
    if (Scale9Sprite *sprite = _pictures[kTick].get(); sprite && !box.isEmpty()) {
        sprite->setScale9Enabled(false);
        sprite->setContentSize({tick.width * size.width / box.width, tick.height * size.height / box.height});
    }
}

void CheckBox::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    drawPicture(_pictures[kBox], renderer, transform);
    if (_selected) drawPicture(_pictures[kTick], renderer, transform);
}

} // namespace cocos2d::ui
