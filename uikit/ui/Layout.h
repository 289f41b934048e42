#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/ui/PictureSlot.h"

namespace cocos2d {
class LayerColor;
}

namespace cocos2d::ui {

// A panel of the size that it is given, anchored at its bottom left. It can have a background, clip its children to its
// area, and position those children that are widgets.
class Layout : public Widget, public TouchClip {
public:
    // Scripts use these numbers.
    enum class ClippingType {
        STENCIL, // if the stencil buffer has no free layer, SCISSOR is used
        SCISSOR, // cheaper, but a rotated layout clips to the upright box around it
    };
    enum class BackGroundColorType { NONE, SOLID };
    enum class Type { ABSOLUTE, VERTICAL, HORIZONTAL, RELATIVE }; // see LayoutManagers.h

    // For a list, which keeps track of its container's children.
    class Observer {
    public:
        // A child was added or removed, or has another size or layout parameter.
        virtual void onChildChanged() = 0;
        virtual void onChildLeaving(Node *child) = 0;

    protected:
        ~Observer() = default;
    };

    static Layout *create() { return makeAutoreleased<Layout>(); }
    Layout();
    ~Layout() override;

    // --- Positioning the children. This is done before the next drawing if a child was added or removed, if the size
    // or layout parameter of a child has changed, or if the size or type of the layout has

    virtual void setLayoutType(Type type);
    virtual Type getLayoutType() const { return _layoutType; }
    // For all other changes.
    virtual void requestDoLayout() { _layoutDirty = true; }
    // Positions the children immediately.
    void forceDoLayout();
    // Positions the children immediately if anything has changed. Hot path.
    virtual void doLayout();

    // Called by a widget in this layout.
    void onChildChanged();
    void setObserver(Observer *observer) { _observer = observer; }

    using Node::addChild;
    void addChild(Node *child, int localZOrder, int tag) override;
    void removeChild(Node *child, bool cleanup = true) override;
    void removeAllChildren(bool cleanup = true) override;

    // --- Clipping

    virtual void setClippingEnabled(bool enabled) { _clippingEnabled = enabled; }
    bool isClippingEnabled() const { return _clippingEnabled; }
    void setClippingType(ClippingType type) { _clippingType = type; }
    ClippingType getClippingType() const { return _clippingType; }
    bool isClipped(const Vec2 &worldPoint) const override;

    // --- The background: a color, and a picture over it

    void setBackGroundColorType(BackGroundColorType type);
    BackGroundColorType getBackGroundColorType() const;
    void setBackGroundColor(const Color3B &color);
    const Color3B &getBackGroundColor() const { return _backGround.color; }
    void setBackGroundColorOpacity(uint8_t opacity);
    uint8_t getBackGroundColorOpacity() const { return _backGround.opacity; }

    void setBackGroundImage(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(0, name, kind);
    }
    void setBackGroundImageDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(0, name, kind);
    }
    bool supportsDeferredTexture() const override { return true; }
    void removeBackGroundImage();
    // If enabled, the picture fills the layout. Otherwise it is centered, in its own size.
    void setBackGroundImageScale9Enabled(bool enabled);
    bool isBackGroundImageScale9Enabled() const { return _backGround.scale9Enabled; }
    void setBackGroundImageCapInsets(const Rect &insets);
    const Rect &getBackGroundImageCapInsets() const { return _backGround.capInsets; }
    Size getBackGroundImageTextureSize() const { return _picture.getSize(); }

    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    // If the background were raised together with the panel, it would hide the children.
    bool appliesZOrderToParts() const override { return false; }
    void onSizeChanged() override;
    std::span<PictureSlot> getPictures() override { return {&_picture, 1}; }
    void onPicturesChanged() override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    struct BackGround {
        Color3B color = Color3B::WHITE;
        uint8_t opacity = 255;
        bool scale9Enabled = false;
        Rect capInsets;
    };
    struct Stencil;

    void updateBackGround();
    void stencilClippingVisit(IRenderer &renderer, uint32_t flags);
    void scissorClippingVisit(IRenderer &renderer, uint32_t flags);

    bool _layoutDirty = false;
    bool _clippingEnabled = false;
    ClippingType _clippingType = ClippingType::STENCIL;
    Type _layoutType = Type::ABSOLUTE;
    Observer *_observer = nullptr;
    BackGround _backGround;
    RefPtr<LayerColor> _colorRender;
    PictureSlot _picture;
    RefPtr<Scale9Sprite> _backGroundImage; // sprite of the slot that was added as a child
    // Null at first, because most layouts never clip.
    std::unique_ptr<Stencil> _stencil;
    std::unique_ptr<ScissorCommands> _scissor;
};

// Layouts that start with a given type.
template <Layout::Type kType>
class Box : public Layout {
public:
    static Box *create() { return makeAutoreleased<Box>(); }
    Box() { Layout::setLayoutType(kType); }

protected:
    Node *createCloneInstance() const override { return create(); }
};
using VBox = Box<Layout::Type::VERTICAL>;
using HBox = Box<Layout::Type::HORIZONTAL>;
using RelativeBox = Box<Layout::Type::RELATIVE>;

} // namespace cocos2d::ui
