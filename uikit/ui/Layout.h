#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/ui/PictureSlot.h"

namespace cocos2d {
class LayerColor;
}

namespace cocos2d::ui {

// A panel: a widget of the size that it is given, anchored at its bottom left, which may have a background, cut its
// children to its area, and place those of them that are widgets.
class Layout : public Widget, public TouchClip {
public:
    // Scripts know these numbers.
    enum class ClippingType {
        STENCIL, // where no layer of the stencil buffer is to be had, the other
        SCISSOR, // cheaper, but a turned layout cuts to the upright box round it
    };
    enum class BackGroundColorType { NONE, SOLID };
    enum class Type { ABSOLUTE, VERTICAL, HORIZONTAL, RELATIVE }; // see LayoutManagers.h

    // For a list, which keeps books on the children of its container.
    class Observer {
    public:
        // One has come, or has another size or parameter.
        virtual void onChildChanged() = 0;
        virtual void onChildLeaving(Node *child) = 0;

    protected:
        ~Observer() = default;
    };

    static Layout *create() { return makeAutoreleased<Layout>(); }
    Layout();
    ~Layout() override;

    // --- Placing the children. It is done before the next drawing when one has come or gone, or has another size or
    // parameter, and when the layout has another size or type

    virtual void setLayoutType(Type type);
    virtual Type getLayoutType() const { return _layoutType; }
    // For any other change.
    virtual void requestDoLayout() { _layoutDirty = true; }
    // At once.
    void forceDoLayout();
    // At once, if anything has changed. Hot.
    virtual void doLayout();

    // From a widget below it.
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
    bool clipsAway(const Vec2 &worldPoint) const override;

    // --- The background: a colour, and a picture over it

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
    // The picture then fills the layout; otherwise it has its own size, in the middle.
    void setBackGroundImageScale9Enabled(bool enabled);
    bool isBackGroundImageScale9Enabled() const { return _backGround.scale9Enabled; }
    void setBackGroundImageCapInsets(const Rect &insets);
    const Rect &getBackGroundImageCapInsets() const { return _backGround.capInsets; }
    Size getBackGroundImageTextureSize() const { return _picture.getSize(); }

    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    // A raised panel's background would hide the children.
    bool raisesParts() const override { return false; }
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
    RefPtr<Scale9Sprite> _backGroundImage; // the slot's, as it stands in the tree
    // Most layouts never clip.
    std::unique_ptr<Stencil> _stencil;
    std::unique_ptr<ScissorCommands> _scissor;
};

// Layouts that begin with a type.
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
