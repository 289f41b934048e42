#include "uikit/label/TextFieldTTF.h"

#include "uikit/base/StringUtils.h"
#include "uikit/file/FileUtils.h"

namespace cocos2d {

static const std::string kWatchKey = "watch";

TextFieldTTF *TextFieldTTF::create(const std::string &placeholder, const std::string &fontName, float fontSize) {
    auto *field = makeAutoreleased<TextFieldTTF>();
    return field->initWithPlaceHolder(placeholder, fontName, fontSize) ? field : nullptr;
}

bool TextFieldTTF::initWithPlaceHolder(const std::string &placeholder, const std::string &fontName, float fontSize) {
    setPlaceHolder(placeholder);
    setSystemFontName(fontName);
    setSystemFontSize(fontSize);
    std::string path;
    const bool isFile = fontName.find('.') != fontName.npos;
    if (!isFile && !FileUtils::getInstance()->getFontPathByName(fontName, path)) return true;
    return setTTFConfig({fontName, fontSize});
}

void TextFieldTTF::copyProperties(const Node &source) {
    Label::copyProperties(source);
    _field = static_cast<const TextFieldTTF &>(source)._field;
}

int TextFieldTTF::getCharCount() const { return int(StringUtils::getCharacterCountInUTF8String(_field.text)); }

void TextFieldTTF::show() {
    const std::string text = _field.text + _composition;
    std::string dots;
    for (size_t count = _field.secure ? StringUtils::getCharacterCountInUTF8String(text) : 0; count > 0; --count)
        dots += "•";
    Label::setString(!hasText() ? _field.placeholder : _field.secure ? dots : text);
    Label::setTextColor(hasText() ? _field.textColor : _field.placeholderColor);
}

// --- Typing

void TextFieldTTF::insertText(std::string_view text) {
    const RefPtr self(this);
    const size_t end = text.find_first_of("\r\n");
    std::u16string units;
    StringUtils::UTF8ToUTF16(text.substr(0, end), units);
    std::erase_if(units, [](char16_t unit) { return unit < 0x20 || (unit >= 0x7F && unit < 0xA0); });
    if (std::string characters; StringUtils::UTF16ToUTF8(units, characters) && !characters.empty())
        appendTyped(characters);
    if (end != text.npos) detachWithIME();
}

void TextFieldTTF::deleteBackward() {
    std::string text = _field.text;
    StringUtils::eraseLastUTF8Character(text);
    setString(text);
}

void TextFieldTTF::showComposition(std::string_view text) {
    if (_composition == text) return;
    change(_composition, std::string(text));
    didShowComposition();
}

std::optional<Rect> TextFieldTTF::findCaretInside() {
    const std::vector<LetterPosition> places = getLetterPositions();
    if (places.empty()) return {};
    const Rect &cell = hasText() ? places.back().cell : places.front().cell;
    return Rect(hasText() ? cell.getMaxX() : cell.getMinX() - 1, cell.getMinY(), 0, cell.size.height);
}

Rect TextFieldTTF::findCaret() {
    const Rect caret = findCaretInside().value_or(Rect(Vec2::ZERO, getContentSize()));
    const Vec2 bottom = convertToWorldSpace(caret.origin);
    const Vec2 top = convertToWorldSpace({caret.getMinX(), caret.getMaxY()});
    return {bottom, Size(0, top.y - bottom.y)};
}

bool TextFieldTTF::acceptsText() const {
    const Node *node = this;
    while (node && node->isVisible()) node = node->getParent();
    return !node;
}

// There is no notification if an ancestor is hidden or disabled, so check in every tick.
void TextFieldTTF::didAttachWithIME() {
    schedule(
        [this](float) {
            const RefPtr self(this);
            if (!acceptsText()) detachWithIME();
        },
        0, kWatchKey);
}

void TextFieldTTF::didDetachWithIME() {
    unschedule(kWatchKey);
    showComposition("");
}

void TextFieldTTF::onExit() {
    const RefPtr self(this);
    Label::onExit();
    detachWithIME();
}

} // namespace cocos2d
