#pragma once

#include "uikit/base/Ref.h"
#include "uikit/ui/Margin.h"

#include <string>

// What a widget asks of the Layout above it. A parameter does not know its widgets: a change counts from the next
// layout on. Scripts know the numbers of the enumerations.

namespace cocos2d::ui {

class LayoutParameter : public Ref {
public:
    void setMargin(const Margin &margin) { _margin = margin; }
    const Margin &getMargin() const { return _margin; }

    // Autoreleased.
    virtual LayoutParameter *clone() const = 0;

private:
    Margin _margin;
};

// For a column or a row.
class LinearLayoutParameter : public LayoutParameter {
public:
    // Across the direction of the layout. One that is meant for the other direction is left, or top.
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

// For a place at the layout's edges, or beside another widget in it.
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
    // By which the others name this widget; without one, its own name.
    void setRelativeName(const std::string &name) { _name = name; }
    const std::string &getRelativeName() const { return _name; }
    // The one that a LOCATION is counted from.
    void setRelativeToWidgetName(const std::string &name) { _otherName = name; }
    const std::string &getRelativeToWidgetName() const { return _otherName; }

private:
    RelativeAlign _align = RelativeAlign::NONE;
    std::string _name;
    std::string _otherName;
};

} // namespace cocos2d::ui
