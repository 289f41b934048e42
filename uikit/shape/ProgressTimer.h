#pragma once

#include "uikit/action/Action.h"
#include "uikit/shape/VertexStream.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d {

// Shows a part of a sprite: a sector or a bar. The sprite is not a child. The node takes over its size, and is anchored
// at its center. Its own color and opacity are multiplied by the sprite's.
class ProgressTimer : public Node {
public:
    // Scripts use these numbers.
    enum class Type { RADIAL, BAR };

    static ProgressTimer *create(Sprite *sprite) { return makeAutoreleased<ProgressTimer>(sprite); }
    explicit ProgressTimer(Sprite *sprite);

    // May be null.
    void setSprite(Sprite *sprite);
    Sprite *getSprite() const { return _sprite; }
    void setType(Type type) { _type = type; }
    Type getType() const { return _type; }
    // Clamped to the range from 0 to 100.
    void setPercentage(float percentage);
    float getPercentage() const { return _percentage; }

    // A fraction of the picture: the center of the sector, or the point from which the bar grows.
    void setMidpoint(const Vec2 &midpoint);
    const Vec2 &getMidpoint() const { return _midpoint; }
    // For each axis, 1 grows from nothing, and 0 always has the full length. Both are 1 by default.
    void setBarChangeRate(const Vec2 &rate) { _barChangeRate = rate; }
    const Vec2 &getBarChangeRate() const { return _barChangeRate; }
    // A sector grows clockwise from the top, or counterclockwise if reversed. A reversed bar shows everything around
    // the bar.
    void setReverseDirection(bool reverse) { _reverseDirection = reverse; }
    bool isReverseDirection() const { return _reverseDirection; }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;
    bool drawsAt(const Vec2 &nodePoint) const override;

protected:
    Node *createCloneInstance() const override;
    void copyProperties(const Node &source) override;

private:
    // Fractions of the picture. At most five triangles, or a triangle strip.
    struct Outline {
        std::array<Vec2, 15> points;
        int count = 0;
    };

    Outline getOutline() const { return _type == Type::RADIAL ? getSector() : getBar(); }
    Outline getSector() const;
    Outline getBar() const;
    Color4B getVertexColor() const;
    void onDraw();

    RefPtr<Sprite> _sprite;
    Type _type = Type::RADIAL;
    float _percentage = 0;
    Vec2 _midpoint = Vec2::ANCHOR_MIDDLE;
    Vec2 _barChangeRate{1, 1};
    bool _reverseDirection = false;
    Mat4 _drawnTransform;
    VertexStream _stream;
    CustomCommand _customCommand;
};

// Changes the percentage of a progress timer from its current value to this one. Does nothing on other nodes.
class ProgressTo : public ActionInterval {
public:
    static ProgressTo *create(float seconds, float percentage) {
        return makeAutoreleased<ProgressTo>(seconds, percentage);
    }
    ProgressTo(double seconds, float percentage) : ActionInterval(seconds), _to(percentage) {}

    void startWithTarget(Node *target) override;
    void update(double progress) override;

private:
    Action *createCloneInstance() const override { return makeAutoreleased<ProgressTo>(getDuration(), _to); }

    const float _to;
    float _from = 0;
};

} // namespace cocos2d
