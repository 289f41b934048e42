#pragma once

#include "uikit/ui/PictureWidget.h"

#include <array>

namespace cocos2d::ui {

// A box that a click ticks and unticks. The tick is centered, and stretched as much as the box.
class CheckBox : public PictureWidget {
public:
    enum Picture : size_t { kBox, kTick };
    enum class EventType { SELECTED, UNSELECTED };

    static CheckBox *create(const std::string &box = "", const std::string &tick = "",
                            TextureResType kind = TextureResType::LOCAL);
    CheckBox() { Widget::setTouchEnabled(true); }

    // The listener is only called for clicks.
    void setSelected(bool selected) { _selected = selected; }
    bool isSelected() const { return _selected; }
    void addEventListener(EventCallback listener) { _listener.swap(listener); }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    void reportTouch(TouchEventType type) override;
    std::span<PictureSlot> getPictures() override { return _pictures; }
    void onSizeChanged() override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    std::array<PictureSlot, 2> _pictures;
    bool _selected = false;
    EventCallback _listener;
};

} // namespace cocos2d::ui
