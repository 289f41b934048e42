/*
 * Makes two text widgets available to scripts, Text and TextField. Their common properties come
 * from the C++ base LabelWidget, so BindLabelWidget joins a table of shared rows with the widget's
 * own table and registers the result as one class. BindTextWidgets runs it once for each widget
 * and then adds the enumeration of the text field's events.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using namespace cocos2d::ui;

namespace {

using Name = const std::string &;

// The base class is not a script type. Both classes have its rows, so that errors contain their own names.
template <class T, size_t count>
void BindLabelWidget(const char *name, const MethodOf<T> (&own)[count]) {
    // Each T gets its own copy of this table, since create belongs to T and the rows are typed for
    // T. The functions of LabelWidget fit because T derives from it.
    static constexpr Methods<T> kShared = {
        Static<"create", Pick<>(&T::create), Pick<Name, Name, float>(&T::create)>,
        Method<"setString", &LabelWidget::setString>,
        Method<"getString", &LabelWidget::getString>,
        Method<"setFontName", &LabelWidget::setFontName>,
        Method<"getFontName", &LabelWidget::getFontName>,
        Method<"setFontSize", &LabelWidget::setFontSize>,
        Method<"getFontSize", &LabelWidget::getFontSize>,
        Method<"setTextColor", &LabelWidget::setTextColor>,
        Method<"getTextColor", &LabelWidget::getTextColor>,
        Method<"setTextAreaSize", &LabelWidget::setTextAreaSize>,
        Method<"getTextAreaSize", &LabelWidget::getTextAreaSize>,
        Method<"setTextHorizontalAlignment", &LabelWidget::setTextHorizontalAlignment>,
        Method<"getTextHorizontalAlignment", &LabelWidget::getTextHorizontalAlignment>,
        Method<"setTextVerticalAlignment", &LabelWidget::setTextVerticalAlignment>,
        Method<"getTextVerticalAlignment", &LabelWidget::getTextVerticalAlignment>,
    };
    // For Text, 15 shared rows and 12 own ones give 27; for TextField, 15 and 10 give 25. Unlike
    // the constant tables, this vector is gone when the function returns, so nothing may keep a
    // pointer into it.
    std::vector<MethodOf<T>> methods(std::begin(kShared), std::end(kShared));
    methods.insert(methods.end(), std::begin(own), std::end(own));
    BindClass<T, Widget>(kWidgets, name, methods);
}

// A member pointer does not carry the default arguments of its function, so the two lambdas call
// enableShadow with one argument or none and let C++ fill in the rest. The default of 1 for
// enableOutline is given in this table instead, so a change to a C++ default would not reach
// scripts.
constexpr Methods<Text> kText = {
    Method<"enableOutline", Defaults<&Text::enableOutline, 1>>,
    Method<"enableGlow", &Text::enableGlow>,
    Method<"enableShadow", &Text::enableShadow, [](Text &self, const Color4B &color) { self.enableShadow(color); },
           [](Text &self) { self.enableShadow(); }>,
    Method<"disableEffect", &Text::disableEffect>,
    Method<"setKerning", &Text::setKerning>,
    Method<"getKerning", &Text::getKerning>,
    Method<"setLineHeight", &Text::setLineHeight>,
    Method<"getLineHeight", &Text::getLineHeight>,
    Method<"setRichMode", Defaults<&Text::setRichMode, Literal("")>>,
    Method<"setRichtextHeightKerning", &Text::setRichtextHeightKerning>,
    Method<"getRichtextHeightKerning", &Text::getRichtextHeightKerning>,
    Method<"getClickEvent", &Text::getClickEvent>,
};

constexpr Methods<TextField> kTextField = {
    Method<"setPlaceHolder", &TextField::setPlaceHolder>,
    Method<"getPlaceHolder", &TextField::getPlaceHolder>,
    Method<"setMaxLength", &TextField::setMaxLength>,
    Method<"getMaxLength", &TextField::getMaxLength>,
    Method<"setPasswordEnabled", &TextField::setPasswordEnabled>,
    Method<"isPasswordEnabled", &TextField::isPasswordEnabled>,
    Method<"attachWithIME", &TextField::attachWithIME>,
    Method<"detachWithIME", &TextField::detachWithIME>,
    Method<"isAttachedWithIME", &TextField::isAttachedWithIME>,
    Method<"addEventListener", &TextField::addEventListener>,
};

} // namespace

void BindTextWidgets() {
    // T and count are deduced from the table, here Text and 12, so a wrong table would register
    // the wrong class under this name.
    BindLabelWidget("Text", kText);
    BindLabelWidget("TextField", kTextField);
    BindEnum<TextField::EventType>();
}

} // namespace kivo::zidaruz
