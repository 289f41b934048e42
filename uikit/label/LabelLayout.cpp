#include "uikit/base/Director.h"
#include "uikit/base/KitSettings.h"
#include "uikit/base/StringUtils.h"
#include "uikit/file/NodeRelativePath.h"
#include "uikit/font/Device.h"
#include "uikit/label/Label.h"

// The layout of a label's text, and functions that use its result.

namespace cocos2d {

using namespace RichDetail;

void Label::updateContent() {
    // Scripts may run when the old sprites are destroyed, so keep the sprites until the label is consistent again.
    const RefPtr self(this);
    const std::vector<RefPtr<Node>> oldChildren(getChildren().begin(), getChildren().end());
    const auto oldLetters = std::exchange(_letterSprites, {});
    const RichImages oldImages = std::exchange(_images, {});

    _contentDirty = false;
    _quadsDirty = true;
    _pixelSnap.invalidate();
    _letters.clear();
    _markup = {};
    _systemText = nullptr;
    releaseGlyphs();

    std::u16string text;
    StringUtils::UTF8ToUTF16(_settings.text, text);
    Size size;
    if (!text.empty() && getFontScale() > 0 && std::isfinite(getFontScale()))
        size = (!_fontAtlas          ? layOutSystemText()
                : _settings.richMode ? layOutRich(text)
                                     : layOutPlain(text)) *
               getFontScale();
    _rise = _fontAtlas && !usesDistanceField() ? snapToPixels(_letters, _fontAtlas->getScaleFactor()) : 0;
    setContentSize(size);
    for (Node *child : oldChildren) removeChild(child);
}

void Label::acquireGlyphs(const std::u16string &text) {
    _fontAtlas->prepareLetterDefinitions(text);
    if (g_kitSettings.labelUndoPrepare) _preparedString = text;
    listLetters(*_fontAtlas, text, _letters);
}

Size Label::layOutPlain(const std::u16string &text) {
    const float fontScale = getFontScale();
    std::u16string shown = text;
    std::ranges::transform(shown, shown.begin(), getShownCode);
    acquireGlyphs(shown);
    return placeLetters(_letters, text, *_fontAtlas, _settings.additionalKerning / fontScale,
                        {getLineHeight() / fontScale, _settings.dimensions / fontScale,
                         _settings.maxLineWidth / fontScale, _settings.hAlignment, _settings.vAlignment});
}

Size Label::layOutRich(const std::u16string &text) {
    const float fontScale = getFontScale();
    _markup = parseMarkup(text, Dialect::Atlas, getDisplayedColor(), _settings.pen);
    {
        std::optional<NodeRelativePath> beside;
        if (!_settings.layoutFolder.empty()) beside.emplace(_settings.layoutFolder);
        _images.load(_markup, kTextScaleFactor / fontScale);
    }
    std::u16string shown;
    for (const Atom &atom : _markup.atoms)
        if (atom.kind == AtomKind::Char) shown += atom.code;
    acquireGlyphs(shown);
    const Size size = placeLetters(_letters, _markup.atoms,
                                   {_fontAtlas->getCommonLineHeight() / _fontAtlas->getScaleFactor(),
                                    _settings.dimensions / fontScale, _settings.additionalKerning,
                                    _settings.richtextHeightKerning, _settings.extraLineHeight});
    _images.show(_markup, *this, getLocalZOrder(), kTextScaleFactor, fontScale);
    updateColor();
    return size;
}

FontDefinition Label::describeSystemText() const {
    const float scale = Director::getInstance()->getContentScaleFactor();
    return {_settings.systemFont,         truncateLength(_settings.systemFontSize * scale),
            _settings.hAlignment,         _settings.vAlignment,
            _settings.dimensions * scale, _settings.maxLineWidth * scale};
}

// The whole text is one letter, which may extend beyond the label.
Size Label::layOutSystemText() {
    _systemText = makeRef<Texture2D>();
    TextPicture picture = Device::getTextureDataForText(_settings.text, describeSystemText());
    const float scale = Director::getInstance()->getContentScaleFactor();
    const float above = float(picture.above) / scale, below = float(picture.below) / scale;
    if (!std::move(picture).moveInto(*_systemText)) return {};
    const Size whole = _systemText->getContentSize(), size{whole.width, whole.height - above - below};
    _letters.push_back(
        {_systemText, {Vec2::ZERO, _systemText->getContentSizeInPixels()}, {0, size.height + above}, whole});
    return size;
}

// --- Queries

const Size &Label::getContentSize() const {
    if (_contentDirty) const_cast<Label *>(this)->updateContent();
    return Node::getContentSize();
}

Sprite *Label::getLetter(int index) {
    if (_contentDirty) updateContent();
    if (_contentDirty || !_fontAtlas || size_t(index) >= _letters.size()) return nullptr;
    const LabelLetter &letter = _letters[size_t(index)];
    if (!letter.texture) return nullptr;
    RefPtr<Sprite> &sprite = _letterSprites[index];
    if (sprite) return sprite;

    const float scale = Director::getInstance()->getContentScaleFactor();
    sprite = Sprite::createWithTexture(letter.texture, {letter.source.origin / scale, letter.source.size / scale});
    sprite->setContentSize(letter.size * getFontScale());
    sprite->setPosition((letter.position + Vec2{letter.size.width, -letter.size.height} / 2) * getFontScale());
    Node::addChild(sprite, 0, index);
    return sprite;
}

std::vector<LetterPosition> Label::getLetterPositions() {
    std::vector<LetterPosition> places;
    if (!_fontAtlas) {
        places = Device::measureText(_settings.text, describeSystemText());
    } else if (!_settings.richMode) {
        if (_contentDirty) updateContent();
        const float lineHeight = getLineHeight() / getFontScale();
        places.reserve(_letters.size());
        for (const LabelLetter &letter : _letters)
            places.push_back({{letter.pen.x, letter.pen.y - lineHeight, letter.advance, lineHeight},
                              letter.texture ? std::optional(letter.position.x + letter.size.width) : std::nullopt});
    }
    const float scale = _fontAtlas ? getFontScale() : 1 / Director::getInstance()->getContentScaleFactor();
    for (auto &[cell, inkRight] : places) {
        cell = {cell.origin * scale, cell.size * scale};
        if (inkRight) *inkRight *= scale;
    }
    return places;
}

std::string Label::getClickEvent(const Vec2 &point) const {
    const Atom *atom = hitInAtlas(_markup.atoms, point / getFontScale());
    return atom ? _markup.getEventName(*atom) : "";
}

Vec2 Label::getLastCharPosition() const {
    if (!_markup.atoms.empty()) return getEndOf(_markup.atoms.back()) * getFontScale();
    if (_settings.richMode || _letters.empty() || _systemText)
        return {0, usesDistanceField() ? 25 : _settings.systemFontSize * 2.2f};
    const LabelLetter &last =
        *std::find_if(_letters.rbegin(), _letters.rend() - 1, [](const LabelLetter &l) { return l.valid; });
    return (last.position + Vec2{last.size.width, last.offset.y + (usesDistanceField() ? 5 : 0)}) * getFontScale();
}

} // namespace cocos2d
