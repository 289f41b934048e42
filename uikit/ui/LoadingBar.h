#pragma once

#include "uikit/ui/PictureWidget.h"

namespace cocos2d::ui {

// Shows a part of a picture. The rest is cut off. With nine slices, the picture is squeezed instead, and keeps both its
// ends.
class LoadingBar : public PictureWidget {
public:
    // The side from which the bar fills. Scripts use these numbers.
    enum class Direction { LEFT, RIGHT };

    static LoadingBar *create(const std::string &name = "", float percent = 100);

    void loadTexture(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(0, name, kind);
    }
    void loadTextureDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(0, name, kind);
    }
    bool supportsDeferredTexture() const override { return true; }

    // Clamped to the range from 0 to 100.
    void setPercent(float percent);
    float getPercent() const { return _percent; }
    void setDirection(Direction direction);
    Direction getDirection() const { return _direction; }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t) override {
        drawPicture(_picture, renderer, transform);
    }

protected:
    std::span<PictureSlot> getPictures() override { return {&_picture, 1}; }
    void onSizeChanged() override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    PictureSlot _picture;
    float _percent = 100;
    Direction _direction = Direction::LEFT;
};

} // namespace cocos2d::ui
