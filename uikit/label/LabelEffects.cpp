#include "uikit/label/LabelEffects.h"

#include "uikit/base/Director.h"
#include "uikit/font/FontDefinition.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/sprite/RenderTexture.h"

#include <numbers>

namespace cocos2d {

namespace {

constexpr const char *kLetterPrograms[] = {GLProgram::SHADER_NAME_LABEL_NORMAL, GLProgram::SHADER_NAME_LABEL_OUTLINE,
                                           GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_NORMAL,
                                           GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_GLOW};
constexpr float kGlowReach = 3;  // points, for fonts whose letters have no glow of their own
constexpr int kWidestDisc = 4;   // points: it takes many copies ...
constexpr float kFinestDisc = 4; // ... the more, the more texels a point has

Color4B withoutAlpha(const Color4B &color) { return Color4B(color.toColor3B(), 0); }

// Returns `state` if it belongs to the program, otherwise a new one.
RefPtr<GLProgramState> getStateFor(GLProgram *program, GLProgramState *state) {
    return state && state->getGLProgram() == program ? state : GLProgramState::create(program);
}

// Not every program has both uniforms, and a game may use its own program.
void setUniforms(GLProgramState *state, const Color4B &text, const Color4B &effect) {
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

// Covers whole texels, for letters with hard edges.
void addDisc(std::vector<LetterBatches::Copy> &copies, float radius, const Color4B &color) {
    const float texels = Director::getInstance()->getContentScaleFactor(); // per point
    const float reach = std::max(findPixel(radius * texels), 1.f);
    for (float y = -reach; y <= reach; ++y)
        for (float x = -reach; x <= reach; ++x)
            if (const Vec2 offset{x, y}; offset.length() < reach + 0.5f) copies.push_back({offset / texels, color});
}

} // namespace

LabelEffects::LabelEffects() = default;
LabelEffects::~LabelEffects() = default;

// --- Programs

RefPtr<GLProgramState> LabelEffects::choosePrograms(const Settings &settings, Letters letters,
                                                    const CustomProgram &custom) {
    const bool arePictures = letters == Letters::Pictures;
    const Kind kind = arePictures ? Kind::None : settings.kind;
    const std::string key = arePictures                          ? GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP
                            : kind == Kind::Outline              ? GLProgram::SHADER_NAME_LABEL_OUTLINE
                            : kind == Kind::Glow                 ? GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_GLOW
                            : letters == Letters::ScaledCoverage ? GLProgram::SHADER_NAME_LABEL_DISTANCEFIELD_NORMAL
                                                                 : GLProgram::SHADER_NAME_LABEL_NORMAL;
    GLProgram *program = GLProgramCache::getInstance()->getGLProgram(arePictures ? key : key + GLProgram::SUFFIX_NO_MV);
    // Letters that are pictures themselves are drawn directly, unless an effect needs copies.
    const bool needsPicture = custom.takesPicture && !(arePictures && settings.kind == Kind::None);
    _pictureState = needsPicture ? custom.state : nullptr;
    _hasCustomState = custom.state && !needsPicture;
    _ownState = getStateFor(program, _ownState);
    _textState = _hasCustomState ? custom.state : _ownState;
    _copiesState = kind == Kind::None ? _textState : getStateFor(program, _effectState ? _copiesState.get() : nullptr);
    _effectState = kind == Kind::None ? nullptr : getStateFor(program, _effectState);
    return needsPicture ? _pictureState : _textState;
}

bool LabelEffects::isOwnProgram(const GLProgram *program) {
    return std::ranges::any_of(kLetterPrograms, [program](const char *key) {
        return program == GLProgramCache::getInstance()->getGLProgram(std::string(key) + GLProgram::SUFFIX_NO_MV);
    });
}

void LabelEffects::setColors(const Settings &settings, const Color4B &text, uint8_t opacity) {
    if (!_effectState) return setUniforms(_textState, Color4B::WHITE, Color4B::WHITE);
    // The effect would show through letters that are not opaque. Such letters are drawn together with the effect.
    _drawsEffectSeparately = !_hasCustomState && text.a == 255 && (opacity == 255 || _pictureState);
    setUniforms(_copiesState, Color4B::WHITE, Color4B(Color3B::WHITE, settings.kind == Kind::Outline ? 255 : 0));
    setUniforms(_effectState, settings.color, settings.color);
    setUniforms(_textState, text, _drawsEffectSeparately ? withoutAlpha(text) : settings.color);
}

// --- Letters

std::vector<LetterBatches::Copy> LabelEffects::listCopies(const Settings &settings, Letters letters,
                                                          const Color3B &tint, bool areHard) {
    std::vector<LetterBatches::Copy> copies;
    if (settings.shadow) copies.push_back(*settings.shadow);
    if (letters != Letters::Pictures) return copies;
    const Color4B color = settings.color.tinted(Color4B(tint));
    const bool isDisc = areHard && settings.outlineSize <= kWidestDisc &&
                        Director::getInstance()->getContentScaleFactor() <= kFinestDisc;
    if (settings.kind == Kind::Outline) (isDisc ? addDisc : addRing)(copies, float(settings.outlineSize), color);
    if (settings.kind == Kind::Glow)
        for (const float radius : {kGlowReach, kGlowReach / 2})
            addRing(copies, radius, Color4B(color.toColor3B(), uint8_t(color.a / 7)));
    return copies;
}

void LabelEffects::draw(LetterBatches &letters, const Node &label, IRenderer &renderer, const Mat4 &transform,
                        uint32_t flags) {
    _picture = nullptr;
    letters.draw(renderer, label.getGlobalZOrder(),
                 {_copiesState, _drawsEffectSeparately ? _effectState.get() : nullptr, _textState}, transform, flags);
}

void LabelEffects::drawAsPicture(LetterBatches &letters, bool haveChanged, const Node &label, IRenderer &renderer,
                                 const Mat4 &transform, uint32_t flags) {
    const Rect &bounds = letters.getBounds();
    if (haveChanged) _picture = nullptr;
    if (label.getDisplayedOpacity() == 0 || bounds.size.isEmpty()) return;
    // Aligned to whole pixels, so that the texels match those of the letters.
    const float scale = Director::getInstance()->getContentScaleFactor();
    const Vec2 corner{std::floor(bounds.getMinX() * scale) / scale, std::floor(bounds.getMinY() * scale) / scale};
    if (!_picture) {
        const Size size{std::ceil(bounds.getMaxX() - corner.x), std::ceil(bounds.getMaxY() - corner.y)};
        const RefPtr picture(RenderTexture::create(truncateLength(size.width), truncateLength(size.height)));
        if (!picture) return;
        picture->setGlobalZOrder(label.getGlobalZOrder());
        picture->setVirtualViewport(Vec2::ZERO, {Vec2::ZERO, size}, {Vec2::ZERO, size * scale});
        picture->begin();
        draw(letters, *picture, renderer, Mat4::createTranslation(-corner.x, -corner.y, 0), flags);
        picture->end();
        picture->getSprite()->setAnchorPoint(Vec2::ZERO);
        picture->getSprite()->setPosition(corner);
        _picture = picture;
    }
    Sprite &sprite = *_picture->getSprite();
    sprite.getTexture()->setAntiAliased(letters.areAntiAliased()); // letters with hard edges keep them
    sprite.setGLProgramState(_pictureState);
    sprite.setOpacity(label.getDisplayedOpacity());
    sprite.setGlobalZOrder(label.getGlobalZOrder());
    sprite.setCameraMask(label.getCameraMask());
    sprite.visit(&renderer, transform, Node::FLAGS_DIRTY_MASK);
}

} // namespace cocos2d
