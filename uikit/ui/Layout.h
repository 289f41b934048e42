#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/ui/Widget.h"

namespace cocos2d {
class LayerColor;
}

namespace cocos2d::ui {

class Scale9Sprite;

// A panel: a widget of the size that it is given, anchored at its bottom left, which may have a background and cut its
// children to its area.
class Layout : public Widget, public TouchClip {
public:
    // Scripts know these numbers.
    enum class ClippingType {
        STENCIL, // where no layer of the stencil buffer is to be had, the other
        SCISSOR, // cheaper, but a turned layout cuts to the upright box round it
    };
    enum class BackGroundColorType { NONE, SOLID };

    static Layout *create() { return makeAutoreleased<Layout>(); }
    Layout();
    ~Layout() override;

    // --- Clipping

    virtual void setClippingEnabled(bool enabled) { _clippingEnabled = enabled; }
    bool isClippingEnabled() const { return _clippingEnabled; }
    void setClippingType(ClippingType type) { _clippingType = type; }
    ClippingType getClippingType() const { return _clippingType; }
    bool clipsAway(const Vec2 &worldPoint) const override;

    // --- The background: a colour, and a picture over it

    void setBackGroundColorType(BackGroundColorType type);
    BackGroundColorType getBackGroundColorType() const;
    void setBackGroundColor(const Color3B &color);
    const Color3B &getBackGroundColor() const { return _backGround.color; }
    void setBackGroundColorOpacity(uint8_t opacity);
    uint8_t getBackGroundColorOpacity() const { return _backGround.opacity; }

    // An empty name is ignored. One that does not load is logged, and leaves no picture.
    void setBackGroundImage(const std::string &name, TextureResType type = TextureResType::LOCAL);
    void removeBackGroundImage();
    // The picture then fills the layout; otherwise it has its own size, in the middle.
    void setBackGroundImageScale9Enabled(bool enabled);
    bool isBackGroundImageScale9Enabled() const { return _backGround.scale9Enabled; }
    void setBackGroundImageCapInsets(const Rect &insets);
    const Rect &getBackGroundImageCapInsets() const { return _backGround.capInsets; }
    Size getBackGroundImageTextureSize() const;

    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    void onSizeChanged() override { updateBackGround(); }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    struct BackGround {
        Color3B color = Color3B::WHITE;
        uint8_t opacity = 255;
        std::string imageName;
        TextureResType imageType = TextureResType::LOCAL;
        bool scale9Enabled = false;
        Rect capInsets;
    };
    struct Stencil;

    void updateBackGround();
    void stencilClippingVisit(IRenderer &renderer, uint32_t flags);
    void scissorClippingVisit(IRenderer &renderer, uint32_t flags);

    bool _clippingEnabled = false;
    ClippingType _clippingType = ClippingType::STENCIL;
    BackGround _backGround;
    RefPtr<LayerColor> _colorRender;
    RefPtr<Scale9Sprite> _backGroundImage;
    // Most layouts never clip.
    std::unique_ptr<Stencil> _stencil;
    std::unique_ptr<ScissorCommands> _scissor;
};

} // namespace cocos2d::ui
