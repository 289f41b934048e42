#include "uikit/shape/DrawNode.h"

#include "uikit/render/GLStateCache.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/shape/TriangleSampling.h"

#include <numbers>

// The program for shapes draws only where the length of the texture coordinates is at most 1. This makes dots and line
// ends round, and softens their edges. A program for pictures gets the texture of a disc, which has the same effect.

namespace cocos2d {

namespace {

constexpr float kMaxMiterLength = 4; // in multiples of the border width

constexpr float kMaxReach = 2;

// How far the triangles of a dot or a line extend, in multiples of the radius. This is one point more than the radius,
// for the soft pixels at the edge, but at most kMaxReach.
float getReach(float radius) { return std::min(1 + 1 / std::abs(radius), kMaxReach); }

template <class PointAt>
std::vector<Vec2> trace(unsigned segments, PointAt pointAt) {
    segments = std::min(segments, DrawNode::kMaxSegments);
    std::vector<Vec2> points;
    for (unsigned i = 0; segments && i <= segments; ++i) points.push_back(pointAt(float(i) / float(segments)));
    return points;
}

// The last point is the same as the first.
std::vector<Vec2> traceCircle(const Vec2 &center, float radius, float angle, unsigned segments, const Vec2 &scale) {
    return trace(segments, [&](float t) {
        const float turn = angle + (t < 1 ? t : 0) * 2 * std::numbers::pi_v<float>;
        return center + Vec2{std::cos(turn) * scale.x, std::sin(turn) * scale.y} * radius;
    });
}

// A quarter of a white disc, from the center to the right and up, with space for the reach. The other quarters are
// mirrored.
RefPtr<Texture2D> makeDisc() {
    constexpr int kRadius = 128, kSide = int(kRadius * kMaxReach);
    std::vector<Color4B> texels;
    for (int i = 0; i < kSide * kSide; ++i) {
        const Vec2 position{float(i % kSide) + 0.5f, float(i / kSide) + 0.5f};
        const auto coverage = uint8_t(255 * std::clamp(float(kRadius) - position.length() + 0.5f, 0.0f, 1.0f));
        texels.emplace_back(coverage, coverage, coverage, coverage);
    }
    RefPtr disc = makeRef<Texture2D>();
    disc->initWithData(texels.data(), texels.size() * sizeof texels[0], Texture2D::PixelFormat::RGBA8888, kSide, kSide);
    disc->setTexParameters(
        {hal::TextureFilter::BILINEAR, hal::TextureWrap::MIRRORED_REPEAT, hal::TextureWrap::MIRRORED_REPEAT});
    return disc;
}

std::array<Vec2, 4> getCorners(const Vec2 &a, const Vec2 &b) { return {a, {b.x, a.y}, b, {a.x, b.y}}; }

} // namespace

DrawNode::DrawNode() {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR);
    auto begin = [this](Batch &batch, hal::PrimitiveType type, size_t capacity) {
        batch.type = type;
        batch.vertices.resize(capacity);
        batch.command.func = [this, &batch] { onDraw(batch); };
    };
    begin(_batches[kTriangles], hal::PrimitiveType::TRIANGLES, 512);
    begin(_batches[kPoints], hal::PrimitiveType::POINTS, 64);
    begin(_batches[kLines], hal::PrimitiveType::LINES, 256);
}

void DrawNode::copyProperties(const Node &source) {
    Node::copyProperties(source);
    const auto &node = static_cast<const DrawNode &>(source);
    _blendFunc = node._blendFunc;
    for (size_t kind = 0; kind < _batches.size(); ++kind) {
        _batches[kind].vertices = node._batches[kind].vertices;
        _batches[kind].count = node._batches[kind].count;
    }
}

void DrawNode::add(int kind, std::initializer_list<V2F_C4B_T2F> vertices) {
    Batch &batch = _batches[size_t(kind)];
    if (batch.count + vertices.size() > kMaxVertices) return;
    if (batch.count + vertices.size() > batch.vertices.size()) batch.vertices.resize(2 * batch.vertices.size());
    std::ranges::copy(vertices, &batch.vertices[batch.count]);
    batch.count += vertices.size();
}

void DrawNode::clear() {
    for (Batch &batch : _batches) batch.count = 0;
}

// --- Filled

// Skips triangles without area. If a draw ends with one, Mesa's software renderer may show nothing of it.
void DrawNode::addTriangle(const V2F_C4B_T2F &a, const V2F_C4B_T2F &b, const V2F_C4B_T2F &c) {
    if ((b.vertices - a.vertices).cross(c.vertices - a.vertices) != 0) add(kTriangles, {a, b, c});
}

// The corners are in the order of a triangle strip.
void DrawNode::addQuad(const V2F_C4B_T2F &a, const V2F_C4B_T2F &b, const V2F_C4B_T2F &c, const V2F_C4B_T2F &d) {
    addTriangle(a, b, c);
    addTriangle(d, c, b);
}

void DrawNode::drawDot(const Vec2 &center, float radius, const Color4F &color) {
    auto corner = [&](float x, float y) {
        return V2F_C4B_T2F{center + Vec2{x, y} * radius, color.toColor4B(), {x, y}};
    };
    const float reach = getReach(radius);
    addQuad(corner(-reach, -reach), corner(-reach, reach), corner(reach, -reach), corner(reach, reach));
}

void DrawNode::drawSegment(const Vec2 &from, const Vec2 &to, float radius, const Color4F &color) {
    if (from == to) return drawDot(from, radius, color);
    const Vec2 along = (to - from).getNormalized() * radius, across = along.getPerp();
    auto corner = [&](const Vec2 &end, float u, float v) {
        return V2F_C4B_T2F{end + along * u + across * v, color.toColor4B(), {u, v}};
    };
    const float reach = getReach(radius);
    auto addPart = [&](const Vec2 &begin, float u, const Vec2 &end, float v) {
        addQuad(corner(begin, u, -reach), corner(begin, u, reach), corner(end, v, -reach), corner(end, v, reach));
    };
    addPart(from, -reach, from, 0);
    addPart(from, 0, to, 0);
    addPart(to, 0, to, reach);
}

void DrawNode::drawTriangle(const Vec2 &a, const Vec2 &b, const Vec2 &c, const Color4F &color) {
    const Color4B bytes = color.toColor4B();
    addTriangle({a, bytes}, {b, bytes}, {c, bytes});
}

void DrawNode::drawPolygon(std::span<const Vec2> corners, const Color4F &fill, float borderWidth,
                           const Color4F &border) {
    for (size_t i = 2; i < corners.size(); ++i) drawTriangle(corners[0], corners[i - 1], corners[i], fill);
    if (borderWidth > 0 && border.a > 0) addBorder(corners, borderWidth, border.toColor4B());
}

// The corners are mitered, so that no pixel of a translucent border is drawn twice.
void DrawNode::addBorder(std::span<const Vec2> corners, float width, const Color4B &color) {
    const size_t count = corners.size();
    auto getSide = [&](size_t i, float side) {
        const Vec2 &corner = corners[i % count];
        const Vec2 before = (corner - corners[(i + count - 1) % count]).getNormalized().getPerp();
        const Vec2 after = (corners[(i + 1) % count] - corner).getNormalized().getPerp();
        const float sharpness = std::max(1 + before.dot(after), 2 / (kMaxMiterLength * kMaxMiterLength));
        return V2F_C4B_T2F{corner + (before + after) * (side * width / sharpness), color};
    };
    for (size_t i = 0; i < count; ++i) addQuad(getSide(i, -1), getSide(i, 1), getSide(i + 1, -1), getSide(i + 1, 1));
}

void DrawNode::drawSolidRect(const Vec2 &origin, const Vec2 &destination, const Color4F &color) {
    drawSolidPoly(getCorners(origin, destination), color);
}

void DrawNode::drawSolidCircle(const Vec2 &center, float radius, float angle, unsigned segments, const Vec2 &scale,
                               const Color4F &color) {
    const std::vector<Vec2> points = traceCircle(center, radius, angle, segments, scale);
    if (!points.empty()) drawSolidPoly(std::span(points).subspan(1), color);
}

// --- Points and lines

// The program for points does not premultiply, unlike the others.
void DrawNode::drawPoint(const Vec2 &point, float size, const Color4F &color) {
    if (size > 0) add(kPoints, {{point, color.toColor4B().premultiplied(), {size, 0}}});
}

void DrawNode::drawLine(const Vec2 &from, const Vec2 &to, const Color4F &color) {
    add(kLines, {{from, color.toColor4B()}, {to, color.toColor4B()}});
}

void DrawNode::drawPoly(std::span<const Vec2> corners, bool closed, const Color4F &color) {
    for (size_t i = 1; i < corners.size(); ++i) drawLine(corners[i - 1], corners[i], color);
    if (closed && corners.size() > 2) drawLine(corners.back(), corners.front(), color);
}

void DrawNode::drawRect(const Vec2 &origin, const Vec2 &destination, const Color4F &color) {
    drawPoly(getCorners(origin, destination), true, color);
}

void DrawNode::drawCircle(const Vec2 &center, float radius, float angle, unsigned segments, bool lineToCenter,
                          const Vec2 &scale, const Color4F &color) {
    std::vector<Vec2> points = traceCircle(center, radius, angle, segments, scale);
    if (lineToCenter) points.push_back(center);
    drawPoly(points, false, color);
}

void DrawNode::drawQuadBezier(const Vec2 &origin, const Vec2 &control, const Vec2 &destination, unsigned segments,
                              const Color4F &color) {
    auto pointAt = [&](float t) {
        const float s = 1 - t;
        return origin * (s * s) + control * (2 * s * t) + destination * (t * t);
    };
    drawPoly(trace(segments, pointAt), false, color);
}

void DrawNode::drawCubicBezier(const Vec2 &origin, const Vec2 &control1, const Vec2 &control2, const Vec2 &destination,
                               unsigned segments, const Color4F &color) {
    auto pointAt = [&](float t) {
        const float s = 1 - t;
        return origin * (s * s * s) + control1 * (3 * s * s * t) + control2 * (3 * s * t * t) +
               destination * (t * t * t);
    };
    drawPoly(trace(segments, pointAt), false, color);
}

// --- Drawing

void DrawNode::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    _drawnTransform = transform;
    for (Batch &batch : _batches) {
        if (!batch.count) continue;
        batch.command.init(getGlobalZOrder());
        renderer->addCommand(&batch.command);
    }
}

bool DrawNode::drawsAt(const Vec2 &nodePoint) const {
    const Batch &filled = _batches[kTriangles];
    for (size_t first = 0; first < filled.count; first += 3)
        if (const auto found = sampleTriangle(&filled.vertices[first], nodePoint); found && found->length() <= 1)
            return true;
    return false;
}

// Points need a program that knows their size.
bool DrawNode::drawsAsPicture(const Batch &batch) const {
    GLProgram &program = *getGLProgram();
    program.updateUniformsIfStale();
    return batch.count && batch.type != hal::PrimitiveType::POINTS && !program.usesModelViewMatrix();
}

// The program for shapes multiplies the colors by the alpha. The programs for points and pictures use them as they are.
std::span<const V2F_C4B_T2F> DrawNode::fade(const Batch &batch) const {
    const uint8_t opacity = getDisplayedOpacity();
    const bool isPicture = drawsAsPicture(batch);
    if (opacity == 255 && !isPicture) return batch.vertices;
    static std::vector<V2F_C4B_T2F> faded;
    faded.assign(batch.vertices.begin(), batch.vertices.begin() + ptrdiff_t(batch.count));
    const uint8_t ofColor = batch.type == hal::PrimitiveType::POINTS ? opacity : 255;
    for (auto &vertex : faded) {
        vertex.colors = vertex.colors.tinted({ofColor, ofColor, ofColor, opacity});
        if (!isPicture) continue;
        vertex.colors = vertex.colors.premultiplied();
        vertex.texCoords.u /= kMaxReach;
        vertex.texCoords.v /= kMaxReach;
    }
    return faded;
}

// The game's own program draws the filled shapes. If it is one for pictures, it draws the lines, too.
void DrawNode::onDraw(Batch &batch) {
    static const std::string kPointProgram = GLProgram::SHADER_NAME_POSITION_COLOR_TEXASPOINTSIZE;
    static const std::string kLineProgram = GLProgram::SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR;
    if (!batch.count || !batch.stream.upload(fade(batch))) return;
    GLProgramState *state = getGLProgramState();
    if (drawsAsPicture(batch)) {
        if (!_disc) _disc = makeDisc(); // created here, because the program may have changed since the visit
        _disc->getHalTexture()->bind(0);
    } else if (batch.type != hal::PrimitiveType::TRIANGLES) {
        state = GLProgramState::getOrCreateWithGLProgramName(batch.type == hal::PrimitiveType::POINTS ? kPointProgram
                                                                                                      : kLineProgram);
    }
    VertexStream::useProgram(*state, _drawnTransform);
    GL::blendFunc(_blendFunc);
    batch.stream.draw(batch.type, 0, int(batch.count));
}

} // namespace cocos2d
