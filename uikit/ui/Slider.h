#pragma once

#include "uikit/ui/PictureWidget.h"

#include <array>

namespace cocos2d::ui {

// A bar with a ball, which moves to where the bar is touched, and follows the drag. If the ball is touched beside its
// center, it does not jump. The slider does not report its touches to the widgets above it, so that a list does not
// scroll at the same time.
class Slider : public PictureWidget {
public:
    enum Picture : size_t { kBar, kBall };
    enum class EventType { ON_PERCENTAGE_CHANGED };

    static Slider *create() { return makeAutoreleased<Slider>(); }
    Slider();

    void loadBarTexture(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(kBar, name, kind);
    }
    void loadSlidBallTextureNormal(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(kBall, name, kind);
    }
    // Clamped to the range from 0 to 100, where the ball's center is at the ends of the bar. The listener is only
    // called for touches.
    void setPercent(int percent);
    int getPercent() const { return _percent; }
    void addEventListener(EventCallback listener) { _listener.swap(listener); }

    bool hitTest(const Vec2 &worldPoint) const override;
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    bool onTouchBegan(Touch *touch, Event *event) override;
    void reportTouch(TouchEventType type) override;
    std::span<PictureSlot> getPictures() override { return _pictures; }
    void onSizeChanged() override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    void follow(const Vec2 &worldPoint);

    std::array<PictureSlot, 2> _pictures;
    int _percent = 0;
    float _grip = 0; // from the touch to the ball's center
    EventCallback _listener;
};

} // namespace cocos2d::ui
