#include "uikit/scroll/StepListView.h"

namespace cocos2d::ui {

void StepListView::copyChildren(const Node &source) {
    ListView::copyChildren(source);
    const auto &list = static_cast<const StepListView &>(source);
    _step = list._step;
    _curSelectedIndex = list._curSelectedIndex;
    _inner->setPosition(list._inner->getPosition());
}

// --- The real items

void StepListView::addChild(Node *child, int localZOrder, const std::string &name) {
    auto *item = dynamic_cast<Widget *>(child);
    if (!item || item->getParent()) return ListView::addChild(child, localZOrder, name);
    item->setLocalZOrder(localZOrder);
    item->setName(name);
    pushBackCustomItem(item);
}

void StepListView::insertCustomItem(Widget *item, ssize_t index) {
    if (index >= 0 && index <= _step.itemCount && insertItem(item, size_t(_step.firstItemIdx + index)))
        ++_step.itemCount;
}

void StepListView::onItemRemoved(size_t index) {
    if (isReal(int(index) - _step.firstItemIdx))
        --_step.itemCount;
    else if (int(index) < _step.firstItemIdx)
        --_step.firstItemIdx;
}

// `room` is the distance between the pointer's line and the list's edge.
void StepListView::addPad(size_t index, const Widget &neighbour, float room) {
    const Size size = neighbour.getFootprint().size;
    Widget *pad = Widget::create();
    pad->setContentSize({size.width, room - size.height / 2 - getItemsMargin()});
    insertItem(pad, index);
}

void StepListView::InitialForStep(int firstPointedItemIdx) {
    if (!isReal(firstPointedItemIdx) || getDirection() != Direction::VERTICAL) return;
    const RefPtr self(this);
    const size_t oldCount = getItems().size();
    addPad(0, getRealItem(0), getContentSize().height - _step.pointerPos.y);
    _step.firstItemIdx += int(getItems().size() - oldCount);
    addPad(getItems().size(), getRealItem(_step.itemCount - 1), _step.pointerPos.y);
    forceDoLayout();
    if (!isReal(firstPointedItemIdx)) return; // the scroll listener may have changed the items

    _inner->setPositionY(_inner->getPositionY() + getOffsetToPointer(firstPointedItemIdx));
    _step.reportedIdx = firstPointedItemIdx;
}

// --- Snapping

float StepListView::getOffsetToPointer(int idx) const {
    return _step.pointerPos.y - _inner->getPositionY() - getRealItem(idx).getFootprint().getMidY();
}

void StepListView::SetSelectedItemIdx(int idx) {
    if (!isReal(idx)) return;
    const RefPtr self(this);
    // After a touch, the selected index is one of the base class. It may happen to be the same number.
    const bool isNew = idx != _curSelectedIndex || idx != _step.reportedIdx;
    _curSelectedIndex = _step.reportedIdx = idx;
    if (isNew) reportSelection(EventType::ON_SELECTED_ITEM_END);
    doLayout();

    // A listener may have chosen another item.
    if (getDirection() == Direction::VERTICAL && isReal(idx) && _step.reportedIdx == idx)
        scrollToDestination(_inner->getPosition() + Vec2{0, getOffsetToPointer(idx)}, _step.autoScrollTime,
                            _step.attenuated);
}

void StepListView::endRecordSlidAction() {
    const RefPtr self(this);
    doLayout();
    int nearest = 0;
    for (int idx = 1; idx < _step.itemCount; ++idx)
        if (std::abs(getOffsetToPointer(idx)) < std::abs(getOffsetToPointer(nearest))) nearest = idx;
    SetSelectedItemIdx(nearest);
}

} // namespace cocos2d::ui
