#pragma once

#include "uikit/label/Label.h"
#include "uikit/ui/LabelFont.h"
#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

// Base class of widgets that consist of one label. The widget has the size of the label's box. On a side where the box
// is 0, it has the size of the text. If the widget does not ignore its content size, that is the box. Each change lays
// out the label immediately.
class LabelWidget : public Widget {
public:
    virtual void setString(const std::string &text);
    const std::string &getString() const { return _label->getString(); }

    // See LabelFont. An empty name is logged, and changes nothing.
    void setFontName(const std::string &name);
    const std::string &getFontName() const { return _font.getName(); }
    void setFontSize(float size);
    float getFontSize() const { return _font.getSize(); }
    void setTextColor(const Color4B &color) { _label->setTextColor(color); }
    const Color4B &getTextColor() const { return _label->getTextColor(); }

    // The label's box. A side of 0 adapts to the text.
    void setTextAreaSize(const Size &size);
    const Size &getTextAreaSize() const { return _label->getDimensions(); }
    void setTextHorizontalAlignment(TextHAlignment alignment);
    TextHAlignment getTextHorizontalAlignment() const { return _label->getHorizontalAlignment(); }
    void setTextVerticalAlignment(TextVAlignment alignment);
    TextVAlignment getTextVerticalAlignment() const { return _label->getVerticalAlignment(); }

    // At the widget's bottom left corner, so both have the same coordinates.
    Label *getVirtualRenderer() const { return _label; }
    Size getVirtualRendererSize() const override;
    void ignoreContentAdaptWithSize(bool ignore) override;
    void setContentSize(const Size &size) override;

protected:
    // Uses the default font at 10 points.
    explicit LabelWidget(Label *label);
    // For clones. Copies the whole label of the source, with its effects and spacing.
    explicit LabelWidget(const LabelWidget *source);

    void setFont(const std::string &name, float size);
    Size getGivenSize() const override;

    const RefPtr<Label> _label;

private:
    LabelFont _font;
    Size _textAreaSize;
};

} // namespace cocos2d::ui
