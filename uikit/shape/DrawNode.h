#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/RenderCommand.h"
#include "uikit/shape/VertexStream.h"
#include "uikit/texture/Texture2D.h"

#include <array>

namespace cocos2d {

// Draws shapes, which stay until clear(). Whatever the order of the calls, filled shapes are drawn first, then points,
// then lines. Lines are one pixel wide. The node's color has no effect.
class DrawNode : public Node {
public:
    // Limit for one circle or curve. Higher numbers are reduced to it.
    static constexpr unsigned kMaxSegments = 10000;
    // Limit for each kind of shape. A shape that exceeds it is dropped.
    static constexpr size_t kMaxVertices = 1 << 22;

    static DrawNode *create() { return makeAutoreleased<DrawNode>(); }
    DrawNode();

    // --- Filled

    void drawDot(const Vec2 &center, float radius, const Color4F &color);
    // A line with round ends.
    void drawSegment(const Vec2 &from, const Vec2 &to, float radius, const Color4F &color);
    void drawTriangle(const Vec2 &a, const Vec2 &b, const Vec2 &c, const Color4F &color);
    // The polygon must be convex. The border extends by `borderWidth` to both sides of the edge.
    void drawPolygon(std::span<const Vec2> corners, const Color4F &fill, float borderWidth, const Color4F &border);
    void drawSolidPoly(std::span<const Vec2> corners, const Color4F &color) { drawPolygon(corners, color, 0, {}); }
    void drawSolidRect(const Vec2 &origin, const Vec2 &destination, const Color4F &color);
    // The first corner is at `angle`, in radians counterclockwise from +x.
    void drawSolidCircle(const Vec2 &center, float radius, float angle, unsigned segments, const Vec2 &scale,
                         const Color4F &color);

    // --- Squares with sides in pixels

    void drawPoint(const Vec2 &point, float size, const Color4F &color);

    // --- Lines

    void drawLine(const Vec2 &from, const Vec2 &to, const Color4F &color);
    void drawPoly(std::span<const Vec2> corners, bool closed, const Color4F &color);
    void drawRect(const Vec2 &origin, const Vec2 &destination, const Color4F &color);
    void drawCircle(const Vec2 &center, float radius, float angle, unsigned segments, bool lineToCenter,
                    const Vec2 &scale, const Color4F &color);
    void drawQuadBezier(const Vec2 &origin, const Vec2 &control, const Vec2 &destination, unsigned segments,
                        const Color4F &color);
    void drawCubicBezier(const Vec2 &origin, const Vec2 &control1, const Vec2 &control2, const Vec2 &destination,
                         unsigned segments, const Color4F &color);

    // Keeps the memory for new shapes.
    void clear();
    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;
    // True only for filled shapes.
    bool drawsAt(const Vec2 &nodePoint) const override;

protected:
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    struct Batch {
        hal::PrimitiveType type;
        std::vector<V2F_C4B_T2F> vertices; // all of them are uploaded at every draw
        size_t count = 0;                  // vertices in use
        VertexStream stream;
        CustomCommand command;
    };
    enum { kTriangles, kPoints, kLines };

    void add(int kind, std::initializer_list<V2F_C4B_T2F> vertices);
    void addTriangle(const V2F_C4B_T2F &a, const V2F_C4B_T2F &b, const V2F_C4B_T2F &c);
    void addQuad(const V2F_C4B_T2F &a, const V2F_C4B_T2F &b, const V2F_C4B_T2F &c, const V2F_C4B_T2F &d);
    void addBorder(std::span<const Vec2> corners, float width, const Color4B &color);
    bool drawsAsPicture(const Batch &batch) const;
    std::span<const V2F_C4B_T2F> fade(const Batch &batch) const; // with the node's opacity applied
    void onDraw(Batch &batch);

    std::array<Batch, 3> _batches;
    BlendFunc _blendFunc = BlendFunc::ALPHA_PREMULTIPLIED;
    Mat4 _drawnTransform;
    RefPtr<Texture2D> _disc;
};

} // namespace cocos2d
