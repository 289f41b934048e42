#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A vertical list that comes to rest with the middle of an item on the pointer's line, and selects that item. It never
// glides.
//
// Only the real items count: those of its own pushBackCustomItem, insertCustomItem and the addChild that takes a name.
// They stand together, and the indices of this class count from the first of them. The base's count the pads too, as
// does the selected index that a touch on an item leaves behind.
class StepListView : public ListView {
public:
    static StepListView *create() { return makeAutoreleased<StepListView>(); }
    static Ref *createInstance() { return create(); }

    // In the list's own space.
    void SetPointer(const Vec2 &pointerPosToStepList) { _step.pointerPos = pointerPosToStepList; }
    void SetAutoScrollTime(float seconds) { _step.autoScrollTime = seconds; }
    void SetAttenuated(bool isAttenuated) { _step.attenuated = isAttenuated; }

    // Once, when the items are in: adds a blank pad before and behind them, so that each can reach the pointer, and
    // puts this one there.
    void InitialForStep(int firstPointedItemIdx);
    // Scrolls that item to the pointer, and tells the selection's listener if it is a new one.
    void SetSelectedItemIdx(int idx);
    // Selects the item that is nearest the pointer; of two, the upper.
    void endRecordSlidAction() override;

    using ListView::addChild;
    void addChild(Node *child, int localZOrder, const std::string &name) override;
    void pushBackCustomItem(Widget *item) { insertCustomItem(item, _step.itemCount); }
    void insertCustomItem(Widget *item, ssize_t index) override;

protected:
    bool keepsWhatIsSeen() const override { return false; }
    void onItemRemoved(size_t index) override;
    void selectedItemEvent(EventType) override {}
    Node *createCloneInstance() const override { return create(); }
    void copyChildren(const Node &source) override;

private:
    // What a clone takes over.
    struct Stepping {
        Vec2 pointerPos;
        float autoScrollTime = 0.2f;
        bool attenuated = true;
        int firstItemIdx = 0; // of the real items, among all
        int itemCount = 0;
        int reportedIdx = 0; // the real item that the game takes to be at the pointer
    };

    bool isReal(int idx) const { return idx >= 0 && idx < _step.itemCount; }
    Widget &getRealItem(int idx) const { return *getItem(_step.firstItemIdx + idx); }
    void addPad(size_t index, const Widget &neighbour, float room);
    // Upwards.
    float getWayToPointer(int idx) const;

    Stepping _step;
};

} // namespace cocos2d::ui
