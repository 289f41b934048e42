/*
 * Creates, fills and copies the parts of a rich text. The longer init() functions set the shared
 * fields through RichElement::init() and then the data of their own class, and every init() here
 * returns true. A clone() builds a new autoreleased element and then copies the shared fields as a
 * whole, which also carries over the touch flag and the link that no init() takes.
 */
#include "uikit/richtext/RichElement.h"

namespace cocos2d::ui {

// Leaves the touch flag and the link as they are, also when an element is initialized again.
bool RichElement::init(int tag, const Color3B &color, uint8_t opacity) {
    _common.tag = tag;
    _common.color = color;
    _common.opacity = opacity;
    return true;
}

// --- Text

RichElementText *RichElementText::create(int tag, const Color3B &color, uint8_t opacity, const std::string &text,
                                         const std::string &fontName, float fontSize) {
    RichElementText *element = create(text, fontName, fontSize);
    // The base class has to be named, because the init() functions of RichElementText hide this
    // one.
    element->RichElement::init(tag, color, opacity);
    return element;
}

RichElementText *RichElementText::create(const std::string &text, const std::string &fontFile, float fontSize) {
    // The rest of the style keeps its defaults: white text without outline, shadow or underline.
    return makeAutoreleased<RichElementText>(text, Style{fontFile, fontSize});
}

RichElementText::RichElementText(std::string text, Style style)
    : RichElement(Type::TEXT, Color3B::WHITE), _text(std::move(text)), _style(std::move(style)) {}

bool RichElementText::init(int tag, const Color3B &color, uint8_t opacity, const std::string &text,
                           const std::string &fontName, float fontSize) {
    return RichElement::init(tag, color, opacity) && init(text, fontName, fontSize);
}

bool RichElementText::init(const std::string &text, const std::string &fontFile, float fontSize) {
    // Only the text, the font and its size are replaced. Effects that were set earlier stay.
    _text = text;
    _style.fontName = fontFile;
    _style.fontSize = fontSize;
    return true;
}

RichElementText *RichElementText::clone() const {
    auto *copy = makeAutoreleased<RichElementText>(_text, _style);
    copy->_common = _common;
    return copy;
}

// --- Image

RichElementImage *RichElementImage::create(int tag, const Color3B &color, uint8_t opacity,
                                           const std::string &filePath) {
    auto *element = makeAutoreleased<RichElementImage>();
    element->init(tag, color, opacity, filePath);
    return element;
}

bool RichElementImage::init(int tag, const Color3B &color, uint8_t opacity, const std::string &filePath) {
    return RichElement::init(tag, color, opacity) && init(filePath);
}

bool RichElementImage::init(const std::string &filePath) {
    _filePath = filePath;
    return true;
}

RichElementImage *RichElementImage::clone() const {
    RichElementImage *copy = create(_filePath);
    copy->_common = _common;
    // The scale is not among the shared fields, so it needs its own copy.
    copy->_scale = _scale;
    return copy;
}

// --- Custom node

RichElementCustomNode *RichElementCustomNode::create(int tag, const Color3B &color, uint8_t opacity, Node *customNode) {
    auto *element = makeAutoreleased<RichElementCustomNode>();
    element->init(tag, color, opacity, customNode);
    return element;
}

bool RichElementCustomNode::init(int tag, const Color3B &color, uint8_t opacity, Node *customNode) {
    return RichElement::init(tag, color, opacity) && init(customNode);
}

bool RichElementCustomNode::init(Node *customNode) {
    _customNode = customNode;
    return true;
}

RichElementCustomNode *RichElementCustomNode::clone() const {
    // An element without a node gives a copy without one.
    RichElementCustomNode *copy = create(_customNode ? _customNode->clone() : nullptr);
    copy->_common = _common;
    // The cloned node must not lead back to the original element through its user object. Any
    // other user object is left as the node's clone() set it.
    if (_customNode && _customNode->getUserObject() == this) copy->_customNode->setUserObject(nullptr);
    return copy;
}

// --- Line break

RichElementBr *RichElementBr::create(int tag) {
    auto *element = makeAutoreleased<RichElementBr>();
    element->init(tag);
    return element;
}

bool RichElementBr::init(int tag) {
    setTag(tag);
    return true;
}

RichElementBr *RichElementBr::clone() const {
    RichElementBr *copy = create();
    // Replaces the default tag of -1 from create() by the original's tag.
    copy->_common = _common;
    return copy;
}

} // namespace cocos2d::ui
