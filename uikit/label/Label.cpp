#include "uikit/label/Label.h"

#include "uikit/base/Director.h"
#include "uikit/base/KitSettings.h"
#include "uikit/file/FileUtils.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/texture/TextureCache.h"

// A label's font and settings. Its layout is in LabelLayout.cpp, its drawing in LabelDrawing.cpp.

namespace cocos2d {

using Kind = LabelEffects::Kind;

// --- Creation

Label *Label::createWithSystemFont(const std::string &text, const std::string &family, float fontSize) {
    Label *label = create();
    label->setSystemFontName(family);
    label->setSystemFontSize(fontSize);
    label->setString(text);
    return label;
}

Label *Label::createWithTTF(const std::string &text, const std::string &fontFile, float fontSize) {
    Label *label = create();
    label->setString(text);
    return label->setTTFConfig({fontFile, fontSize}) ? label : nullptr;
}

Label *Label::createWithBMFont(const std::string &fontFile, const std::string &text) {
    Label *label = create();
    label->setString(text);
    return label->setBMFontFilePath(fontFile) ? label : nullptr;
}

Label *Label::createWithCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap) {
    Label *label = create();
    return label->setCharMap(picture, itemWidth, itemHeight, startCharMap) ? label : nullptr;
}

Label::Label() {
    _settings.layoutFolder = FileUtils::getInstance()->getNodeRelativePath();
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    updateStates();
}

Label::~Label() { releaseGlyphs(); }

void Label::copyProperties(const Node &source) {
    const auto &label = static_cast<const Label &>(source);
    const RichDetail::Pen pen = label._settings.pen; // read it first: copying the size lays out the source
    Node::copyProperties(source);
    _settings = label._settings;
    _settings.pen = pen;
    setFontAtlas(label._fontAtlas, label._settings.fontKind);
}

// --- Waiting for the layout

void Label::invalidateContent() {
    _contentDirty = true;
    scheduleLayout();
}

void Label::scheduleLayout() {
    if (_contentDirty && isRunning() && isVisible()) _deferredLayout.schedule();
}

void Label::setVisible(bool visible) {
    Node::setVisible(visible);
    scheduleLayout();
}

void Label::onEnter() {
    const RefPtr self(this);
    Node::onEnter();
    scheduleLayout();
}

void Label::updateDirtyContents() {
    DeferredLayout<Label>::runAll([](Label &label) {
        if (label._contentDirty && label.isRunning() && label.isVisible()) label.updateContent();
    });
}

// --- The font

bool Label::setTTFConfig(const TTFConfig &config) {
    LabelEffects::Settings &effects = _settings.effects;
    const bool hasOutline = config.outlineSize > 0, glows = effects.kind == Kind::Glow && !hasOutline;
    const RefPtr atlas = FontAtlasCache::getFontAtlasTTF(config, glows);
    if (!atlas) return false;
    _settings.ttfConfig = config;
    _settings.ttfConfig.distanceFieldEnabled &= !hasOutline;
    effects.kind = hasOutline ? Kind::Outline : glows ? Kind::Glow : Kind::None;
    effects.outlineSize = config.outlineSize;
    return setFontAtlas(atlas, FontKind::TrueType);
}

bool Label::setBMFontFilePath(const std::string &fontFile) {
    return setFontAtlas(FontAtlasCache::getFontAtlasFNT(fontFile), FontKind::Bitmap);
}

bool Label::setCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap) {
    Texture2D *texture = Director::getInstance()->getTextureCache()->addImage(picture);
    return setFontAtlas(FontAtlasCache::getFontAtlasCharMap(texture, itemWidth, itemHeight, startCharMap),
                        FontKind::Bitmap);
}

void Label::setSystemFontName(const std::string &family) {
    if (family == _settings.systemFont) return;
    _settings.systemFont = family;
    requestSystemFontRefresh();
}

void Label::setSystemFontSize(float fontSize) {
    if (std::exchange(_settings.systemFontSize, fontSize) != fontSize) requestSystemFontRefresh();
}

bool Label::setFontAtlas(FontAtlas *atlas, FontKind kind) {
    if (!atlas && kind != FontKind::System) return false;
    if (atlas != _fontAtlas) {
        releaseGlyphs();
        _preparedString.clear(); // also if they were kept: they belong to the old atlas
        _fontAtlas = atlas;
    }
    _settings.fontKind = kind;
    updateStates();
    invalidateContent();
    return true;
}

void Label::releaseGlyphs() {
    if (!g_kitSettings.labelUndoPrepare || _preparedString.empty()) return;
    _fontAtlas->undoPrepareLetterDefinitions(_preparedString);
    _preparedString.clear();
}

bool Label::usesDistanceField() const {
    return _settings.fontKind == FontKind::TrueType && _settings.ttfConfig.distanceFieldEnabled;
}

float Label::getFontScale() const {
    return usesDistanceField() ? _settings.ttfConfig.fontSize / FontAtlasCache::kDistanceFieldFontSize : 1;
}

void Label::setLineHeight(float height) { change(_settings.lineHeight, std::optional(height)); }

float Label::getLineHeight() const {
    if (!_fontAtlas) return 0;
    return _settings.lineHeight.value_or(_fontAtlas->getCommonLineHeight() / _fontAtlas->getScaleFactor() *
                                         getFontScale());
}

// --- Appearance

void Label::setTextColor(const Color4B &color) {
    _settings.textColor = color;
    updateAppearance();
}

void Label::enableOutline(const Color4B &color, int width) {
    if (width <= 0) width = std::max(getOutlineSize(), int(width < 0));
    if (width > 0) setEffect(Kind::Outline, color, width);
}

void Label::enableGlow(const Color4B &color) { setEffect(Kind::Glow, color, 0); }

void Label::enableShadow(const Color4B &color, const Size &offset) {
    _settings.effects.shadow = {{offset.width, offset.height}, color};
    updateAppearance();
}

void Label::disableEffect() {
    _settings.effects.shadow.reset();
    setEffect(Kind::None, _settings.effects.color, 0);
}

// The letters of a TrueType font contain the effect, so another effect needs another font.
void Label::setEffect(Kind kind, const Color4B &color, int outlineSize) {
    LabelEffects::Settings &effects = _settings.effects;
    const Kind oldKind = std::exchange(effects.kind, kind);
    const int oldSize = std::exchange(effects.outlineSize, outlineSize);
    effects.color = color;
    if (_settings.fontKind == FontKind::TrueType && (kind != oldKind || outlineSize != oldSize)) {
        TTFConfig config = _settings.ttfConfig;
        config.outlineSize = outlineSize;
        if (!setTTFConfig(config)) std::tie(effects.kind, effects.outlineSize) = std::pair(oldKind, oldSize);
    }
    updateAppearance();
}

// --- Markup

void Label::setRichMode(bool enabled) {
    if (enabled == _settings.richMode) return;
    change(_settings.richMode, enabled);
    _markup = {};
    const RefPtr self(this);
    _images.clear(*this);
}

void Label::setRichColorDef(const std::string &name) {
    _settings.pen.palette = &RichColorDef::getInstance()->getColorDef(name);
    setColor(unpackColor((*_settings.pen.palette)[RichColorDef::kTextEntry]));
}

} // namespace cocos2d
