#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/BlendFunc.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// Only stores the settings of a ribbon behind a moving node. It collects no points, and never draws.
class MotionStreak : public Node {
public:
    // Null without a texture.
    static MotionStreak *create(float fade, float minSeg, float stroke, const Color3B &color, Texture2D *texture);
    static MotionStreak *create(float fade, float minSeg, float stroke, const Color3B &color, const std::string &file);
    MotionStreak();

    void tintWithColor(const Color3B &color) { setColor(color); }
    void reset() {}

    void setTexture(Texture2D *texture) { _texture = texture; }
    Texture2D *getTexture() const { return _texture; }
    void setBlendFunc(const BlendFunc &blend) { _look.blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _look.blendFunc; }
    void setStroke(float stroke) { _look.stroke = stroke; }
    float getStroke() const { return _look.stroke; }
    void setFastMode(bool fast) { _look.fastMode = fast; }
    bool isFastMode() const { return _look.fastMode; }
    void setStartingPositionInitialized(bool initialized) { _startingPositionInitialized = initialized; }
    bool isStartingPositionInitialized() const { return _startingPositionInitialized; }

    using Node::setPosition;
    void setPosition(const Vec2 &position) override;

protected:
    Node *createCloneInstance() const override { return makeAutoreleased<MotionStreak>(); }
    void copyProperties(const Node &source) override;

private:
    struct Look {
        BlendFunc blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
        float stroke = 0;
        bool fastMode = true;
    };

    RefPtr<Texture2D> _texture;
    Look _look;
    bool _startingPositionInitialized = false;
};

} // namespace cocos2d
