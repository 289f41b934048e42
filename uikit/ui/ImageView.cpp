#include "uikit/ui/ImageView.h"

#include "uikit/render/IRenderer.h"

namespace cocos2d::ui {

ImageView *ImageView::create(const std::string &name, TextureResType kind) {
    auto *view = makeAutoreleased<ImageView>();
    view->loadTexture(name, kind);
    return view;
}

void ImageView::copyProperties(const Node &source) {
    PictureWidget::copyProperties(source);
    _loadCallback = static_cast<const ImageView &>(source)._loadCallback;
}

// Calls a copy, because the callback may replace itself.
void ImageView::loadDeferredTexture() {
    PictureWidget::loadDeferredTexture();
    if (const auto callback = _loadCallback) callback(this);
}

// Hot path: most items of a long list are off the screen.
void ImageView::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    if (renderer->checkVisibility(transform, Node::getContentSize())) drawPicture(_picture, renderer, transform);
}

} // namespace cocos2d::ui
