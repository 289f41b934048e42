#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A vertical list that stops with the center of an item on the pointer's line, and selects that item. It never glides.
//
// Only real items count: those added by this class's pushBackCustomItem() and insertCustomItem(), and by the addChild()
// that takes a name. They are next to each other, and the indices of this class count from the first of them. The
// indices of the base class also count the pads, and so does the selected index after a touch on an item.
class StepListView : public ListView {
public:
    static StepListView *create() { return makeAutoreleased<StepListView>(); }
    static Ref *createInstance() { return create(); }

    // In the list's own space.
    void SetPointer(const Vec2 &pointerPosToStepList) { _step.pointerPos = pointerPosToStepList; }
    void SetAutoScrollTime(float seconds) { _step.autoScrollTime = seconds; }
    void SetAttenuated(bool isAttenuated) { _step.attenuated = isAttenuated; }

    // Call once, after the items have been added. Adds a blank pad before and after them, so that each item can reach
    // the pointer, and moves the given item to the pointer.
    void InitialForStep(int firstPointedItemIdx);
    // Scrolls the item to the pointer, and calls the selection listener if the item is a new one.
    void SetSelectedItemIdx(int idx);
    // Selects the item that is nearest to the pointer. If two are equally near, selects the upper one.
    void endRecordSlidAction() override;

    using ListView::addChild;
    void addChild(Node *child, int localZOrder, const std::string &name) override;
    void pushBackCustomItem(Widget *item) { insertCustomItem(item, _step.itemCount); }
    void insertCustomItem(Widget *item, ssize_t index) override;

protected:
    bool anchorsScroll() const override { return false; }
    void onItemRemoved(size_t index) override;
    void selectedItemEvent(EventType) override {}
    Node *createCloneInstance() const override { return create(); }
    void copyChildren(const Node &source) override;

private:
    // The state that a clone copies.
    struct Stepping {
        Vec2 pointerPos;
        float autoScrollTime = 0.2f;
        bool attenuated = true;
        int firstItemIdx = 0; // index of the first real item among all items
        int itemCount = 0;
        int reportedIdx = 0; // the real item at the pointer, as last reported or as set by InitialForStep()
    };

    bool isReal(int idx) const { return idx >= 0 && idx < _step.itemCount; }
    Widget &getRealItem(int idx) const { return *getItem(_step.firstItemIdx + idx); }
    void addPad(size_t index, const Widget &neighbour, float room);
    // Distance from the item up to the pointer.
    float getOffsetToPointer(int idx) const;

    Stepping _step;
};

} // namespace cocos2d::ui
