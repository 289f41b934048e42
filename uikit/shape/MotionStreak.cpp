#include "uikit/shape/MotionStreak.h"

#include "uikit/base/Director.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

MotionStreak *MotionStreak::create(float, float, float stroke, const Color3B &color, Texture2D *texture) {
    if (!texture) return nullptr;
    auto *streak = makeAutoreleased<MotionStreak>();
    streak->setStroke(stroke);
    streak->setColor(color);
    streak->setTexture(texture);
    return streak;
}

MotionStreak *MotionStreak::create(float fade, float minSeg, float stroke, const Color3B &color,
                                   const std::string &file) {
    return create(fade, minSeg, stroke, color, Director::getInstance()->getTextureCache()->addImage(file));
}

MotionStreak::MotionStreak() {
    ignoreAnchorPointForPosition(true);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR);
}

void MotionStreak::setPosition(const Vec2 &position) {
    _startingPositionInitialized = true;
    Node::setPosition(position);
}

void MotionStreak::copyProperties(const Node &source) {
    Node::copyProperties(source);
    _texture = static_cast<const MotionStreak &>(source)._texture;
    _look = static_cast<const MotionStreak &>(source)._look;
}

} // namespace cocos2d
