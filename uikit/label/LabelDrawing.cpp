#include "uikit/label/Label.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"

// Turns the letters of a label into draw commands.

namespace cocos2d {

namespace {

bool isOf(GLProgramState *state, const char *key) {
    return state && state->getGLProgram() == GLProgramCache::getInstance()->getGLProgram(key);
}

// Adds half of the clear texels around a letter, as far as the page reaches. The other half is left out, because
// filtering mixes it with the neighbors. Without this margin, a dash that is scaled down to less than a pixel in height
// could lie between the centers of two pixels, and vanish.
void addMargin(Rect &source, Rect &area, const Size &page) {
    constexpr float kMargin = 0.5f;
    const Rect inner = source;
    const Vec2 texel{area.size.width / inner.size.width, area.size.height / inner.size.height};
    source = Rect::fromEdges(std::max(inner.getMinX() - kMargin, 0.f), std::max(inner.getMinY() - kMargin, 0.f),
                             std::min(inner.getMaxX() + kMargin, page.width),
                             std::min(inner.getMaxY() + kMargin, page.height));
    area = Rect::fromEdges(area.getMinX() - (inner.getMinX() - source.getMinX()) * texel.x,
                           area.getMinY() - (source.getMaxY() - inner.getMaxY()) * texel.y,
                           area.getMaxX() + (source.getMaxX() - inner.getMaxX()) * texel.x,
                           area.getMaxY() + (inner.getMinY() - source.getMinY()) * texel.y);
}

} // namespace

// --- Programs

void Label::setGLProgramState(GLProgramState *state) {
    const bool isForPictures = isOf(state, GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP) ||
                               isOf(state, GLProgram::SHADER_NAME_POSITION_GRAYSCALE);
    if (isForPictures) return setProgramStateAsPart(state);
    setProgram({state && !LabelEffects::isOwnProgram(state->getGLProgram()) ? state : nullptr});
}

// The plain program for pictures shows a text as it is. A program that uses the text color is for letters.
void Label::setProgramStateAsPart(GLProgramState *state) {
    if (isOf(state, GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP)) state = nullptr;
    setProgram({state, state && !state->getUniformLocation("u_textColor")});
}

void Label::setProgram(const LabelEffects::CustomProgram &program) {
    if (program == _settings.program) return;
    _settings.program = program;
    updateStates();
    propagateProgramState();
}

// Pictures in the text cannot be drawn with a program for letters.
GLProgramState *Label::getProgramStateForParts() const {
    return _settings.program.takesPicture ? _settings.program.state.get() : nullptr;
}

LabelEffects::Letters Label::getLetterKind() const {
    using enum LabelEffects::Letters;
    return _settings.fontKind != FontKind::TrueType ? Pictures : usesDistanceField() ? ScaledCoverage : Coverage;
}

void Label::updateStates() {
    drawWith(_effects.choosePrograms(_settings.effects, getLetterKind(), _settings.program));
    _statesDirty = true;
}

void Label::updateUniforms() {
    _effects.setColors(_settings.effects, _settings.textColor, getDisplayedOpacity());
    GLProgramState *state = _effects.getTextState();
    if (const int location = state && usesDistanceField() ? state->getUniformLocation("u_pageSize") : 0)
        state->setUniformFloat(location, float(_fontAtlas->getTexture(0)->getPixelsWide()));
}

// --- Quads

// Pictures fade with the text. If the label cascades its opacity, this happens by itself.
void Label::updateColor() {
    _statesDirty = true;
    for (Sprite *sprite : _images.getSprites())
        if (sprite && sprite->getParent() == this)
            sprite->setOpacity(isCascadeOpacityEnabled() ? 255 : getDisplayedOpacity());
}

void Label::updateAppearance() {
    _quadsDirty = true;
    updateColor();
}

bool Label::isDrawnAsPicture() const {
    return _effects.isDrawnAsPicture(_settings.effects, getLetterKind(), getDisplayedOpacity());
}

// The colors of markup already contain the node's color. A program with an effect gets the text color as a uniform.
Color4B Label::getLetterColor(const LabelLetter &letter) const {
    if (!_markup.atoms.empty()) return Color4B(letter.color, _quadsTint.a);
    return _effects.hasTextColor() ? _quadsTint : _quadsTint.tinted(_settings.textColor);
}

void Label::updateQuads() {
    const float scale = getFontScale();
    auto sprite = _letterSprites.begin();
    _batches.begin();
    for (int index = 0; index < int(_letters.size()); ++index) {
        const LabelLetter &letter = _letters[size_t(index)];
        if (!letter.texture) continue;
        const Size whole = letter.texture->getContentSizeInPixels();
        Rect source = letter.source, area(Vec2::ZERO, letter.size);
        if (_settings.fontKind == FontKind::TrueType) addMargin(source, area, whole);
        V3F_C4B_T2F_Quad quad;
        quad.setTexCoords(source, whole);
        quad.setCorners({(letter.position - Vec2{0, letter.size.height} + area.origin) * scale, area.size * scale});
        quad.setColor(getLetterColor(letter));
        if (sprite != _letterSprites.end() && sprite->first == index) {
            const Sprite &steering = *sprite++->second;
            if (steering.getParent() != this || !steering.isVisible()) continue;
            const Mat4 placement = steering.getNodeToParentTransform();
            quad.setCorners({area.origin * scale, area.size * scale});
            for (V3F_C4B_T2F *vertex : {&quad.tl, &quad.bl, &quad.tr, &quad.br})
                vertex->vertices = placement.transformPoint(vertex->vertices);
            quad.setColor(quad.tl.colors.tinted(Color4B(steering.getColor(), steering.getOpacity())));
        }
        _batches.add(*letter.texture, quad);
    }
    _batches.end(LabelEffects::listCopies(_settings.effects, getLetterKind(), _quadsTint.toColor3B(),
                                          !_batches.areAntiAliased()));
}

// --- Every frame

void Label::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible() || _settings.text.empty() || (!_settings.forceDraw && !isVisitableByVisitingCamera())) {
        _missedVisit = true;
        return;
    }
    const bool isLate = _contentDirty; // its new letters are uploaded in the next frame
    if (isLate) updateContent();
    const uint32_t flags =
        processParentFlags(parentTransform, std::exchange(_missedVisit, false) ? FLAGS_DIRTY_MASK : parentFlags);
    const Mat4 transform = _pixelSnap.snap(_modelViewTransform * Mat4::createTranslation(0, _rise, 0));
    draw(renderer, transform, flags);
    _quadsDirty |= isLate;
    if (_images.getSprites().empty()) return;
    const RichDetail::RichImages images = _images; // visiting their children may run scripts
    for (Sprite *sprite : images.getSprites())
        if (sprite && sprite->getParent() == this) sprite->visit(renderer, transform, flags | FLAGS_TRANSFORM_DIRTY);
}

void Label::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    if (_contentDirty) return; // the letters may belong to an atlas that was destroyed
    if (std::exchange(_statesDirty, false)) updateUniforms();
    const bool isPicture = isDrawnAsPicture();
    const Color4B tint(getDisplayedColor(), isPicture ? 255 : getDisplayedOpacity());
    _quadsDirty |= std::exchange(_quadsTint, tint) != tint || !_letterSprites.empty();
    const bool haveChanged = std::exchange(_quadsDirty, false);
    if (haveChanged) updateQuads();
    isPicture ? _effects.drawAsPicture(_batches, haveChanged, *this, *renderer, transform, flags)
              : _effects.draw(_batches, *this, *renderer, transform, flags);
}

} // namespace cocos2d
