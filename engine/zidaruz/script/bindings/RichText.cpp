#include "uikit/richtext/RichText.h"

#include "engine/zidaruz/script/Class.h"
#include "uikit/event/Event.h"
#include "uikit/event/Touch.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using namespace cocos2d::ui;

namespace {

using Name = const std::string &;

// The long forms begin with a tag, a color and an opacity.
template <class... Rest>
constexpr auto PickLong = Pick<int, const Color3B &, uint8_t, Rest...>;

constexpr Methods<RichElement> kElement = {
    Method<"init", &RichElement::init>,
    Method<"getType", &RichElement::getType>,
    Method<"setTag", &RichElement::setTag>,
    Method<"getTag", &RichElement::getTag>,
    Method<"setColor", &RichElement::setColor>,
    Method<"getColor", &RichElement::getColor>,
    Method<"setOpacity", &RichElement::setOpacity>,
    Method<"getOpacity", &RichElement::getOpacity>,
    Method<"setTouchEnabled", &RichElement::setTouchEnabled>,
    Method<"isTouchEnabled", &RichElement::isTouchEnabled>,
    Method<"setLinkUrl", &RichElement::setLinkUrl>,
    Method<"getLinkUrl", &RichElement::getLinkUrl>,
};

constexpr Methods<RichElementText> kText = {
    Static<"create", PickLong<Name, Name, float>(&RichElementText::create),
           Pick<Name, Name, float>(&RichElementText::create)>,
    Method<"init", PickLong<Name, Name, float>(&RichElementText::init),
           Pick<Name, Name, float>(&RichElementText::init)>,
    Method<"setText", &RichElementText::setText>,
    Method<"getText", &RichElementText::getText>,
    Method<"setFontName", &RichElementText::setFontName>,
    Method<"getFontName", &RichElementText::getFontName>,
    Method<"setFontSize", &RichElementText::setFontSize>,
    Method<"getFontSize", &RichElementText::getFontSize>,
    Method<"setTextColor", &RichElementText::setTextColor>,
    Method<"getTextColor", &RichElementText::getTextColor>,
    Method<"setOutLine", &RichElementText::setOutLine>,
    Method<"getOutLine", &RichElementText::getOutLine>,
    Method<"setOutLineColor", &RichElementText::setOutLineColor>,
    Method<"getOutLineColor", &RichElementText::getOutLineColor>,
    Method<"setShadow", &RichElementText::setShadow>,
    Method<"getShadow", &RichElementText::getShadow>,
    Method<"setUnderLineColor", &RichElementText::setUnderLineColor>,
    Method<"getUnderLineColor", &RichElementText::getUnderLineColor>,
    Method<"setUnderLineSize", &RichElementText::setUnderLineSize>,
    Method<"getUnderLineSize", &RichElementText::getUnderLineSize>,
};

constexpr Methods<RichElementImage> kImage = {
    Static<"create", PickLong<Name>(&RichElementImage::create), Pick<Name>(&RichElementImage::create)>,
    Method<"init", PickLong<Name>(&RichElementImage::init), Pick<Name>(&RichElementImage::init)>,
    Method<"setScale", &RichElementImage::setScale>,
    Method<"getScale", &RichElementImage::getScale>,
};

constexpr Methods<RichElementCustomNode> kCustomNode = {
    Static<"create", PickLong<Node *>(&RichElementCustomNode::create), Pick<Node *>(&RichElementCustomNode::create)>,
    Method<"init", PickLong<Node *>(&RichElementCustomNode::init), Pick<Node *>(&RichElementCustomNode::init)>,
};

constexpr Methods<RichElementBr> kBreak = {
    Static<"create", Defaults<&RichElementBr::create, -1>>,
    Method<"init", Defaults<&RichElementBr::init, -1>>,
};

constexpr Methods<RichText> kRichText = {
    Static<"create", Pick<>(&RichText::create), Pick<Name, Name, float, const Size &>(&RichText::create)>,
    Method<"initWithStr", &RichText::initWithStr>,
    Method<"pushBackElement", &RichText::pushBackElement>,
    Method<"insertElement", &RichText::insertElement>,
    Method<"removeElement", Pick<int>(&RichText::removeElement), Pick<RichElement *>(&RichText::removeElement)>,
    Method<"getElement", &RichText::getElement>,
    Method<"getElementCount", &RichText::getElementCount>,
    Method<"clear", &RichText::clear>,
    Method<"formatText", &RichText::formatText>,
    Method<"setVerticalSpace", &RichText::setVerticalSpace>,
    Method<"addNewLine", &RichText::addNewLine>,
    Method<"getLineHeights", &RichText::getLineHeights>,
    Method<"getLineWidths", &RichText::getLineWidths>,
    Method<"getVirtualRenderer", &RichText::getVirtualRenderer>,
    Method<"addElementTouchEventListener", &RichText::addElementTouchEventListener>,
    Method<"setTouchPriority", &RichText::setTouchPriority>,
    Method<"getTouchPriority", &RichText::getTouchPriority>,
    Method<"getDescription", &RichText::getDescription>,
};

} // namespace

void BindRichText() {
    BindClass<RichElement, Ref>(kWidgets, "RichElement", kElement);
    BindEnum<RichElement::Type>();
    BindClass<RichElementText, RichElement>(kWidgets, "RichElementText", kText);
    BindClass<RichElementImage, RichElement>(kWidgets, "RichElementImage", kImage);
    BindClass<RichElementCustomNode, RichElement>(kWidgets, "RichElementCustomNode", kCustomNode);
    BindClass<RichElementBr, RichElement>(kWidgets, "RichElementBr", kBreak);
    BindClass<RichText, Widget>(kWidgets, "RichText", kRichText);
}

} // namespace kivo::zidaruz
