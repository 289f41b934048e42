#pragma once

#include "uikit/base/Ref.h"
#include "uikit/ui/Margin.h"

#include <string>

// Tells a Layout how to position a widget. A parameter does not know its widgets, so a change takes effect at the next
// layout. Scripts use the numbers of the enumerations.

namespace cocos2d::ui {

class LayoutParameter : public Ref {
public:
    void setMargin(const Margin &margin) { _margin = margin; }
    const Margin &getMargin() const { return _margin; }

    // Returns an autoreleased copy.
    virtual LayoutParameter *clone() const = 0;

private:
    Margin _margin;
};

// For a column or a row.
class LinearLayoutParameter : public LayoutParameter {
public:
    // Alignment across the direction of the layout. A gravity for the other direction is treated as left or top.
    enum class LinearGravity { NONE, LEFT, TOP, RIGHT, BOTTOM, CENTER_VERTICAL, CENTER_HORIZONTAL };

    static LinearLayoutParameter *create() { return makeAutoreleased<LinearLayoutParameter>(); }
    LinearLayoutParameter *clone() const override {
        LinearLayoutParameter *copy = create();
        copy->setMargin(getMargin());
        copy->_gravity = _gravity;
        return copy;
    }

    void setGravity(LinearGravity gravity) { _gravity = gravity; }
    LinearGravity getGravity() const { return _gravity; }

private:
    LinearGravity _gravity = LinearGravity::NONE;
};

// For a position at the layout's edges, or next to another widget in it.
class RelativeLayoutParameter : public LayoutParameter {
public:
    enum class RelativeAlign {
        NONE, // the top left
        PARENT_TOP_LEFT,
        PARENT_TOP_CENTER_HORIZONTAL,
        PARENT_TOP_RIGHT,
        PARENT_LEFT_CENTER_VERTICAL,
        CENTER_IN_PARENT,
        PARENT_RIGHT_CENTER_VERTICAL,
        PARENT_LEFT_BOTTOM,
        PARENT_BOTTOM_CENTER_HORIZONTAL,
        PARENT_RIGHT_BOTTOM,
        LOCATION_ABOVE_LEFTALIGN,
        LOCATION_ABOVE_CENTER,
        LOCATION_ABOVE_RIGHTALIGN,
        LOCATION_LEFT_OF_TOPALIGN,
        LOCATION_LEFT_OF_CENTER,
        LOCATION_LEFT_OF_BOTTOMALIGN,
        LOCATION_RIGHT_OF_TOPALIGN,
        LOCATION_RIGHT_OF_CENTER,
        LOCATION_RIGHT_OF_BOTTOMALIGN,
        LOCATION_BELOW_LEFTALIGN,
        LOCATION_BELOW_CENTER,
        LOCATION_BELOW_RIGHTALIGN,
    };

    static RelativeLayoutParameter *create() { return makeAutoreleased<RelativeLayoutParameter>(); }
    RelativeLayoutParameter *clone() const override {
        RelativeLayoutParameter *copy = create();
        copy->setMargin(getMargin());
        copy->_align = _align;
        copy->_name = _name;
        copy->_otherName = _otherName;
        return copy;
    }

    void setAlign(RelativeAlign align) { _align = align; }
    RelativeAlign getAlign() const { return _align; }
    // The name that other widgets use to refer to this one. If it is empty, they use the widget's own name.
    void setRelativeName(const std::string &name) { _name = name; }
    const std::string &getRelativeName() const { return _name; }
    // The widget that a LOCATION alignment refers to.
    void setRelativeToWidgetName(const std::string &name) { _otherName = name; }
    const std::string &getRelativeToWidgetName() const { return _otherName; }

private:
    RelativeAlign _align = RelativeAlign::NONE;
    std::string _name;
    std::string _otherName;
};

} // namespace cocos2d::ui
