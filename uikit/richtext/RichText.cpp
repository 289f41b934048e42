#include "uikit/richtext/RichText.h"

#include "uikit/event/Touch.h"
#include "uikit/richtext/RichTextMarkup.h"

namespace cocos2d::ui {

namespace {

constexpr int kPieceZOrder = 1; // over the underlines

struct PieceContainer : Node {
    bool isPart(const Node &) const override { return true; }
};

} // namespace

RichText *RichText::create(const std::string &str, const std::string &fontFile, float fontSize, const Size &size) {
    RichText *text = create();
    text->initWithStr(str, fontFile, fontSize, size);
    return text;
}

RichText::RichText() : _rendererContainer(makeRef<PieceContainer>()) {
    Node::setAnchorPoint(Vec2::ZERO);
    _rendererContainer->setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    _rendererContainer->setCascadeColorEnabled(true);
    _rendererContainer->setCascadeOpacityEnabled(true);
    addProtectedChild(_rendererContainer);
}

RichText::~RichText() {
    releaseUserObjects();
    _rendererContainer->removeAllChildren(false); // a custom node may still be used elsewhere
}

bool RichText::initWithStr(std::string str, const std::string &fontFile, float fontSize, const Size &size) {
    ignoreContentAdaptWithSize(false);
    setContentSize(size);
    for (RichElement *element : parseRichTextMarkup(str, fontFile, fontSize, size.width)) pushBackElement(element);
    return true;
}

// A script may have put the text into itself through a custom node. The inner copy then has no elements, which ends the
// recursion.
void RichText::copyProperties(const Node &source) {
    static std::vector<const Node *> beingCloned;
    const auto &text = static_cast<const RichText &>(source);
    Widget::copyProperties(source);
    setAnchorPoint(text.getAnchorPoint());
    _metrics = text._metrics; // the size is known immediately; the layout waits until it is needed
    _rendererContainer->setContentSize(_metrics.size);
    updateContentSize();
    _verticalSpace = text._verticalSpace;
    _touchPriority = text._touchPriority;
    _elementCallback = text._elementCallback;
    if (std::ranges::count(beingCloned, &source)) return;
    beingCloned.push_back(&source);
    for (const RichElement *element : text._richElements) pushBackElement(element->clone());
    beingCloned.pop_back();
}

// --- Elements

void RichText::insertElement(RichElement *element, int index) {
    if (!element || size_t(index) > _richElements.size()) return;
    _richElements.insert(_richElements.begin() + index, element);
    invalidate();
}

void RichText::removeElement(int index) {
    const RefPtr element(getElement(index)); // released last, because this may run scripts
    if (!element) return;
    _richElements.erase(_richElements.begin() + index);
    invalidate();
}

void RichText::removeElement(RichElement *element) {
    removeElement(int(std::ranges::find(_richElements, element, &RefPtr<RichElement>::get) - _richElements.begin()));
}

RichElement *RichText::getElement(int index) const {
    return size_t(index) < _richElements.size() ? _richElements[size_t(index)].get() : nullptr;
}

void RichText::clear() {
    const auto old = std::exchange(_richElements, {});
    invalidate();
    formatText();
}

// --- Waiting for the layout

void RichText::ignoreContentAdaptWithSize(bool ignore) {
    if (ignore == isIgnoreContentAdaptWithSize()) return;
    invalidate();
    Widget::ignoreContentAdaptWithSize(ignore);
}

void RichText::setContentSize(const Size &size) {
    if (!isIgnoreContentAdaptWithSize() && size.width != getCustomSize().width) invalidate();
    Widget::setContentSize(size);
}

void RichText::invalidate() {
    _formatTextDirty = true;
    scheduleLayout();
}

void RichText::scheduleLayout() {
    if (_formatTextDirty && isRunning()) _deferredLayout.schedule();
}

void RichText::onEnter() {
    Widget::onEnter();
    scheduleLayout();
}

void RichText::formatDirtyTexts() {
    DeferredLayout<RichText>::runAll([](RichText &text) {
        if (text.isRunning() && text.isEnabled()) text.formatText();
    });
}

void RichText::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isEnabled()) {
        _missedVisit = true;
        return;
    }
    formatText();
    Widget::visit(renderer, parentTransform, std::exchange(_missedVisit, false) ? FLAGS_DIRTY_MASK : parentFlags);
}

// --- The layout

// A custom node and its element hold references to each other while the node is shown.
void RichText::releaseUserObjects() {
    for (const RichRows::Piece &piece : _pieces)
        if (piece.node->getUserObject() == piece.element) piece.node->setUserObject(nullptr);
}

void RichText::formatText() {
    if (!_formatTextDirty) return;
    const RefPtr self(this);
    releaseUserObjects();
    const auto oldPieces = std::exchange(_pieces, {});   // released last, so that new pieces can reuse their letters
    _rendererContainer->removeAllChildren(false);        // custom nodes keep their actions
    if (!std::exchange(_formatTextDirty, false)) return; // a removed node may have updated the layout already

    RichRows rows(isIgnoreContentAdaptWithSize() ? std::nullopt : std::optional(getCustomSize().width));
    for (RichElement *element : std::vector(_richElements)) rows.add(*element);
    _metrics = rows.place(_verticalSpace);
    for (const RichRows::Piece &piece : rows.takePieces()) show(piece);
    _rendererContainer->setContentSize(_metrics.size);
    _rendererContainer->setPosition(Vec2::ZERO);
    updateContentSize();
}

void RichText::show(const RichRows::Piece &piece) {
    _rendererContainer->addChild(piece.node, kPieceZOrder);
    if (piece.node->getParent() != _rendererContainer) return;
    _pieces.push_back(piece);
    piece.node->setUserObject(piece.element);
    if (piece.underline) _rendererContainer->addChild(piece.underline);
}

// --- Touches

RichElement *RichText::findTouched(const Touch &touch) const {
    if (!_elementCallback) return nullptr;
    for (const auto &[node, element, underline] : _pieces)
        if (element->isTouchEnabled() &&
            Rect(Vec2::ZERO, node->Node::getContentSize()).containsPoint(node->convertToNodeSpace(touch.getMiddle())))
            return element;
    return nullptr;
}

// Calls a copy, because the callback may replace itself.
void RichText::reportElement(Touch *touch, Event *event) {
    const ccRichTextTouchCallback callback = _elementCallback;
    if (const RefPtr element = findTouched(*touch)) callback(element, touch, event);
}

// An element may be outside of the widget's own content. A list above the text receives the touch anyway.
bool RichText::onTouchBegan(Touch *touch, Event *event) {
    if (isTakenByAncestor(*touch)) return false;
    const bool isOwn = Widget::onTouchBegan(touch, event);
    if (!isOpenAt(touch->getMiddle()) || !findTouched(*touch)) return isOwn;
    if (!isOwn) propagateTouchEvent(TouchEventType::BEGAN, touch);
    reportElement(touch, event);
    return true;
}

void RichText::onTouchMoved(Touch *touch, Event *event) {
    Widget::onTouchMoved(touch, event);
    reportElement(touch, event);
}

void RichText::onTouchEnded(Touch *touch, Event *event) {
    Widget::onTouchEnded(touch, event);
    reportElement(touch, event);
}

void RichText::onTouchCancelled(Touch *touch, Event *event) {
    Widget::onTouchCancelled(touch, event);
    reportElement(touch, event);
}

} // namespace cocos2d::ui
