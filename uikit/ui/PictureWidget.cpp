#include "uikit/ui/PictureWidget.h"

#include "uikit/shader/GLProgram.h"
#include "uikit/ui/Scale9Sprite.h"

namespace cocos2d::ui {

void PictureWidget::copyProperties(const Node &source) {
    const auto &widget = static_cast<const PictureWidget &>(source);
    _capInsets = widget._capInsets;
    _scale9Enabled = widget._scale9Enabled;
    _ignoredSizeBeforeScale9 = widget._ignoredSizeBeforeScale9;
    Widget::copyProperties(source);
}

void PictureWidget::setScale9Enabled(bool enabled) {
    if (std::exchange(_scale9Enabled, enabled) == enabled) return;
    if (enabled) _ignoredSizeBeforeScale9 = isIgnoreContentAdaptWithSize();
    ignoreContentAdaptWithSize(!enabled && _ignoredSizeBeforeScale9);
}

void PictureWidget::ignoreContentAdaptWithSize(bool ignore) {
    Widget::ignoreContentAdaptWithSize(ignore);
    PictureWidget::onPicturesChanged();
}

void PictureWidget::setCapInsets(const Rect &insets) {
    _capInsets = insets;
    onSizeChanged();
}

Size PictureWidget::getVirtualRendererSize() const {
    const PictureSlot &first = const_cast<PictureWidget *>(this)->getPictures().front();
    return first.get() ? first.getSize() : getCustomSize();
}

// A side that has not been set gets the length of the picture, and keeps it.
void PictureWidget::onPicturesChanged() {
    if (isIgnoreContentAdaptWithSize()) return updateContentSize();
    setContentSize(fillSides(getCustomSize(), getVirtualRendererSize()));
}

void PictureWidget::onSizeChanged() {
    const Size size = getContentSize();
    for (const PictureSlot &picture : getPictures())
        if (Scale9Sprite *sprite = picture.get()) {
            sprite->setScale9Enabled(_scale9Enabled);
            sprite->setCapInsets(_capInsets);
            sprite->setContentSize(size);
            sprite->setPosition(size.width / 2, size.height / 2);
        }
}

void PictureWidget::placeUnstretched(const PictureSlot &picture, const Vec2 &middle) {
    if (!picture.get()) return;
    picture.get()->setContentSize(picture.getSize());
    picture.get()->setPosition(middle);
}

// The picture may have missed visits in which the widget moved, so its transform is updated each time.
void PictureWidget::drawPicture(const PictureSlot &picture, IRenderer *renderer, const Mat4 &transform) const {
    Scale9Sprite *sprite = picture.get();
    if (!sprite) return;
    if (sprite->getColor() != getDisplayedColor()) sprite->setColor(getDisplayedColor());
    if (sprite->getOpacity() != getDisplayedOpacity()) sprite->setOpacity(getDisplayedOpacity());
    if (sprite->getGlobalZOrder() != getGlobalZOrder()) sprite->setGlobalZOrder(getGlobalZOrder());
    if (sprite->getCameraMask() != getCameraMask()) sprite->setCameraMask(getCameraMask());
    if (sprite->getGLProgramState() != getGLProgramState()) sprite->setGLProgramState(getGLProgramState());
    sprite->visit(renderer, transform, FLAGS_TRANSFORM_DIRTY);
}

} // namespace cocos2d::ui
