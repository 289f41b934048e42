#include "uikit/label/Label.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"

#include <numbers>

// From the places of a label's letters to commands. Without an effect all colour is in the vertices, so that such
// labels have one material and are drawn together.

namespace cocos2d {

namespace {

constexpr float kGlowReach = 3; // points, for fonts whose letters have no glow of their own

Color4B modulate(const Color4B &a, const Color4B &b) {
    return {uint8_t(a.r * b.r / 255), uint8_t(a.g * b.g / 255), uint8_t(a.b * b.b / 255), uint8_t(a.a * b.a / 255)};
}

Color4B withoutAlpha(const Color4B &color) { return Color4B(color.toColor3B(), 0); }

// The state that there is, when it is of that program.
RefPtr<GLProgramState> getStateFor(GLProgram *program, GLProgramState *state) {
    return state && state->getGLProgram() == program ? state : GLProgramState::create(program);
}

// Not every program has both, and a game may bring its own.
void setColors(GLProgramState *state, const Color4B &text, const Color4B &effect) {
    for (const auto &[name, color] : {std::pair("u_textColor", Color4F(text)), {"u_effectColor", Color4F(effect)}})
        if (const int location = state ? state->getUniformLocation(name) : 0)
            state->setUniformVec4(location, {color.r, color.g, color.b, color.a});
}

void addRing(std::vector<LetterBatches::Copy> &copies, float radius, const Color4B &color) {
    const int count = radius > 1.5f ? 16 : 8;
    for (int i = 0; i < count; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(count);
        copies.push_back({Vec2{std::cos(angle), std::sin(angle)} * radius, color});
    }
}

} // namespace

// --- Programs

void Label::setGLProgramState(GLProgramState *state) {
    if (state && state == getGLProgramState()) return;
    _settings.customState = state;
    Node::setGLProgramState(nullptr);
    updateStates();
}

void Label::updateStates() {
    const bool isTrueType = _settings.fontKind == FontKind::TrueType;
    const Effect effect = isTrueType ? _settings.effect : Effect::None;
    const std::string key = !isTrueType                 ? GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP
                            : effect == Effect::Outline ? GLProgram::SHADER_NAME_LABEL_OUTLINE
                            : effect == Effect::Glow    ? GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_GLOW
                            : usesDistanceField()       ? GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_NORMAL
                                                        : GLProgram::SHADER_NAME_LABEL_NORMAL;
    GLProgram *program = GLProgramCache::getInstance()->getGLProgram(isTrueType ? key + GLProgram::SUFFIX_NO_MV : key);
    const RefPtr own = _settings.customState ? _settings.customState : getStateFor(program, getGLProgramState());
    Node::setGLProgramState(own);
    _copiesState = effect == Effect::None ? own : getStateFor(program, _effectState ? _copiesState.get() : nullptr);
    _effectState = effect == Effect::None ? nullptr : getStateFor(program, _effectState);
    _statesDirty = true;
}

void Label::updateUniforms() {
    const Color4B &text = _settings.textColor, &effect = _settings.effectColor;
    // Through a face that is not opaque the effect would show; there both are drawn at once.
    _drawsEffectApart = _effectState && !_settings.customState && text.a == 255 && getDisplayedOpacity() == 255;
    if (!_effectState) {
        GLProgramState *state = getGLProgramState();
        setColors(state, Color4B::WHITE, Color4B::WHITE);
        if (const int location = state && usesDistanceField() ? state->getUniformLocation("u_pageSize") : 0)
            state->setUniformFloat(location, float(_fontAtlas->getTexture(0)->getPixelsWide()));
        return;
    }
    setColors(_copiesState, Color4B::WHITE, Color4B(Color3B::WHITE, _settings.effect == Effect::Outline ? 255 : 0));
    setColors(_effectState, effect, effect);
    setColors(getGLProgramState(), text, _drawsEffectApart ? withoutAlpha(text) : effect);
}

// --- Quads

// Pictures fade with the text; a cascade sees to that by itself.
void Label::updateColor() {
    _quadsDirty = _statesDirty = true;
    for (Sprite *sprite : _images.getSprites())
        if (sprite && sprite->getParent() == this)
            sprite->setOpacity(isCascadeOpacityEnabled() ? 255 : getDisplayedOpacity());
}

// Markup took the node's colour when it was read, and a program with an effect has the text colour as a uniform.
Color4B Label::getLetterColor(const Letter &letter) const {
    if (!_markup.atoms.empty()) return Color4B(letter.color, getDisplayedOpacity());
    const Color4B displayed(getDisplayedColor(), getDisplayedOpacity());
    return _effectState ? displayed : modulate(displayed, _settings.textColor);
}

// Pictures of letters cannot be stroked or blurred: they get their effect from copies all round.
std::vector<LetterBatches::Copy> Label::listCopies() const {
    std::vector<LetterBatches::Copy> copies;
    if (_settings.shadow) copies.push_back(*_settings.shadow);
    if (_settings.fontKind == FontKind::TrueType) return copies;
    const Color4B &color = _settings.effectColor;
    if (_settings.effect == Effect::Outline) addRing(copies, float(_settings.outlineSize), color);
    if (_settings.effect == Effect::Glow)
        for (const float radius : {kGlowReach, kGlowReach / 2})
            addRing(copies, radius, Color4B(color.toColor3B(), uint8_t(color.a / 7)));
    return copies;
}

void Label::updateQuads() {
    const float scale = getFontScale();
    auto sprite = _letterSprites.begin();
    _batches.begin();
    for (int index = 0; index < int(_letters.size()); ++index) {
        const Letter &letter = _letters[size_t(index)];
        if (!letter.texture) continue;
        const Size whole = letter.texture->getContentSizeInPixels();
        V3F_C4B_T2F_Quad quad;
        quad.setTexCoords(letter.source, whole);
        quad.setCorners({(letter.position - Vec2{0, letter.size.height}) * scale, letter.size * scale});
        quad.setColor(getLetterColor(letter));
        if (sprite != _letterSprites.end() && sprite->first == index) {
            const Sprite &steering = *sprite++->second;
            if (steering.getParent() != this || !steering.isVisible()) continue;
            const Mat4 placement = steering.getNodeToParentTransform();
            quad.setCorners({Vec2::ZERO, letter.size * scale});
            for (V3F_C4B_T2F *vertex : {&quad.tl, &quad.bl, &quad.tr, &quad.br})
                vertex->vertices = placement.transformPoint(vertex->vertices);
            quad.setColor(modulate(quad.tl.colors, Color4B(steering.getColor(), steering.getOpacity())));
        }
        _batches.add(*letter.texture, quad);
    }
    _batches.end(listCopies());
}

// --- The frame

void Label::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible() || _settings.text.empty() || (!_settings.forceDraw && !isVisitableByVisitingCamera())) {
        _missedVisit = true;
        return;
    }
    if (_contentDirty) updateContent();
    const uint32_t flags =
        processParentFlags(parentTransform, std::exchange(_missedVisit, false) ? FLAGS_DIRTY_MASK : parentFlags);
    draw(renderer, _modelViewTransform, flags);
    if (_images.getSprites().empty()) return;
    const RichDetail::RichImages images = _images; // a child of theirs may run a script
    for (Sprite *sprite : images.getSprites())
        if (sprite && sprite->getParent() == this) sprite->visit(renderer, _modelViewTransform, flags);
}

void Label::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    if (_contentDirty) return; // the letters may be those of an atlas that is gone
    if (std::exchange(_statesDirty, false)) updateUniforms();
    if (std::exchange(_quadsDirty, false) || !_letterSprites.empty()) updateQuads();
    _batches.draw(*renderer, getGlobalZOrder(),
                  {_copiesState, _drawsEffectApart ? _effectState.get() : nullptr, getGLProgramState()}, transform,
                  flags);
}

} // namespace cocos2d
