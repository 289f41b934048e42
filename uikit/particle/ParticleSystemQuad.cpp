/*
 * Turns particles into textured squares and queues them for the renderer. For each frame, draw()
 * lets updateQuads() write the corners and colors into _quads and submits them as one command.
 * Texture coordinates are not written per frame: they come from _blank, so a change of the picture
 * must update both _blank and the quads that exist already. A system without a picture shows a
 * soft dot, which is generated on first use and shared through the texture cache.
 */
#include "uikit/particle/ParticleSystemQuad.h"

#include "uikit/base/Director.h"
#include "uikit/particle/ParticleBatchNode.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/TextureCache.h"

#include <emmintrin.h>
#include <numbers>

namespace cocos2d {

namespace {

// White, with an alpha that falls smoothly to 0 at the edge.
Texture2D *getSoftDot() {
    constexpr int kSide = 32;
    const std::string key = "/cc_soft_dot_image";
    TextureCache &cache = *Director::getInstance()->getTextureCache();
    if (Texture2D *texture = cache.getTextureForExactKey(key)) return texture;
    std::vector<uint8_t> pixels(kSide * kSide * 4, 255);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            // Maps the pixels 0 to 31 to the range -1 to 1, so the dot touches the edges of the
            // picture.
            const Vec2 offset = Vec2{float(x), float(y)} * (2.f / (kSide - 1)) - Vec2{1, 1};
            const float rest = std::max(0.f, 1 - offset.dot(offset));
            // Only alpha is written; the other channels stay 255. At half the radius, the rest is
            // 1 - 0.25 = 0.75, and its cube gives an alpha of 108. Beyond the radius it is 0.
            pixels[size_t(4 * (y * kSide + x) + 3)] = roundToByte(255 * rest * rest * rest);
        }
    Image image;
    image.initWithRawData(pixels, kSide, kSide);
    return cache.addImage(&image, key);
}

// Rounds and clamps to bytes. NaN becomes 0. Hot path.
Color4B toBytes(Mat4::Column channels) {
    // Both packing steps saturate, which does the clamping: 300 ends as 255 and -5 as 0. NaN
    // converts to the lowest integer and therefore ends as 0.
    const __m128i whole = _mm_cvtps_epi32(channels), shorts = _mm_packs_epi32(whole, whole);
    return std::bit_cast<Color4B>(_mm_cvtsi128_si32(_mm_packus_epi16(shorts, shorts)));
}

} // namespace

ParticleSystemQuad *ParticleSystemQuad::create(const std::string &file) {
    ParticleSystemQuad *system = create();
    return system->initWithFile(file) ? system : nullptr;
}

ParticleSystemQuad *ParticleSystemQuad::createWithTotalParticles(int count) {
    ParticleSystemQuad *system = create();
    return system->setTotalParticles(count) ? system : nullptr;
}

ParticleSystemQuad::ParticleSystemQuad() {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
    // Gives _texture a value from the start, because drawing and setBlendAdditive() use it without
    // a check.
    ParticleSystemQuad::setTexture(nullptr);
}

void ParticleSystemQuad::copyProperties(const Node &source) {
    ParticleSystem::copyProperties(source);
    _texture = static_cast<const ParticleSystemQuad &>(source)._texture;
    // The rectangle may have been chosen freely and cannot be derived from the texture, so the
    // finished coordinates are copied. The quads are not, as updateQuads() creates them from this
    // template.
    _blank = static_cast<const ParticleSystemQuad &>(source)._blank;
}

// --- The picture

void ParticleSystemQuad::setTexture(Texture2D *texture) {
    if (!texture) texture = getSoftDot();
    // setTextureWithRect() expects points: at a scale of 2, a picture of 64 pixels is 32 points
    // wide.
    const float scale = Director::getInstance()->getContentScaleFactor();
    const Rect pixels = texture->getPictureRect();
    setTextureWithRect(texture, {pixels.origin / scale, pixels.size / scale});
}

void ParticleSystemQuad::setTextureWithRect(Texture2D *texture, const Rect &rect) {
    if (!texture) return setTexture(nullptr);
    // Another Texture2D for the same underlying texture does not replace the present one, but the
    // coordinates are updated in either case.
    if (!shows(*texture)) _texture = texture;
    const Size whole = texture->getContentSize();
    _blank.setTexCoords(rect, whole);
    // This also wipes positions and colors, which updateQuads() writes again before the next
    // drawing.
    for (V3F_C4B_T2F_Quad &quad : _quads) quad = _blank;
}

// A shared texture would also show other pictures, so the picture of a merged frame is loaded again.
void ParticleSystemQuad::setDisplayFrame(SpriteFrame *frame) {
    if (const auto *merged = dynamic_cast<MergedSpriteFrame *>(frame))
        return setTexture(Director::getInstance()->getTextureCache()->addImage(merged->fullPath));
    // If the texture is already shown, a rectangle set by setTextureWithRect() is kept.
    if (frame && !shows(*frame->getTexture())) setTexture(frame->getTexture());
}

ParticleBatchNode *ParticleSystemQuad::getBatchNode() const { return dynamic_cast<ParticleBatchNode *>(getParent()); }

// --- Drawing

void ParticleSystemQuad::updateQuads() {
    const std::span<const Particle> particles = getParticles();
    // The array only grows. Surplus quads stay for later use, and draw() passes on the number of
    // living particles.
    if (_quads.size() < particles.size()) _quads.resize(particles.size(), _blank);

    // toX and toY are the inverse of the anchorage's two axes. They convert the way that the emitter has moved since a
    // particle's birth to the emitter's own space.
    const Mat4 anchorage = getParticleTransform();
    const Vec2 here{anchorage.m[12], anchorage.m[13]};
    const Vec2 xAxis{anchorage.m[0], anchorage.m[1]}, yAxis{anchorage.m[4], anchorage.m[5]};
    // The area is 0 if the node is scaled to nothing along an axis. The offset is then ignored
    // instead of becoming infinite.
    const float area = xAxis.cross(yAxis), scale = area == 0 ? 0 : 1 / area;
    const Vec2 toX = -yAxis.getPerp() * scale, toY = xAxis.getPerp() * scale;

    const Color4F own(Color4B(getDisplayedColor(), getDisplayedOpacity()));
    const Channels tint{own.r, own.g, own.b, own.a};
    const bool premultiplies = _texture->hasPremultipliedAlpha();

    V3F_C4B_T2F_Quad *quad = _quads.data();
    for (const Particle &particle : particles) {
        // If a node with a scale of 2 has moved 10 to the right since the birth, this is -10 and
        // the offset below is -5, which the node's transform doubles to -10 again.
        const Vec2 behind = particle.emitterPosition - here;
        const Vec2 center = particle.position + Vec2{behind.dot(toX), behind.dot(toY)};
        Vec2 right{particle.size / 2, 0};
        if (particle.spin != 0) {
            // Spin is in degrees clockwise, whereas the sine and cosine expect radians
            // counterclockwise.
            const float turn = particle.spin * (-std::numbers::pi_v<float> / 180);
            right = Vec2{std::cos(turn), std::sin(turn)} * right.x;
        }
        const Vec2 up = right.getPerp();
        Color4B color = toBytes(particle.color * tint);
        // The vertex color must match the texture's premultiplied form: a red of 200 at alpha 128
        // becomes about 100. Otherwise, a fading particle would stay bright under a source factor
        // of ONE.
        if (premultiplies) color = color.premultiplied();
        auto place = [color](V3F_C4B_T2F &vertex, const Vec2 &point) {
            vertex.vertices.x = point.x, vertex.vertices.y = point.y;
            vertex.colors = color;
        };
        place(quad->tl, center - right + up);
        place(quad->bl, center - right - up);
        place(quad->tr, center + right + up);
        place(quad->br, center + right - up);
        ++quad;
    }
}

void ParticleSystemQuad::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    if (getParticleCount() == 0 || !_texture->getHalTexture()) return;
    updateQuads();
    const ParticleBatchNode *batch = getBatchNode();
    // The command receives a pointer into _quads, so updateQuads() has to run before this, as it
    // may reallocate them. Under a batch node, the batch's shader and blending replace the
    // system's own.
    _quadCommand.init(getGlobalZOrder(), _texture, batch ? batch->getGLProgramState() : getGLProgramState(),
                      batch ? batch->getBlendFunc() : getBlendFunc(), _quads.data(), getParticleCount(), transform,
                      flags);
    renderer->addCommand(&_quadCommand);
}

} // namespace cocos2d
