#pragma once

#include "uikit/sprite/Sprite.h"
#include "uikit/texture/Image.h"

namespace cocos2d {

namespace hal {
class OffscreenRenderTarget;
}

// A texture that nodes are drawn into, and a sprite that shows it centred on this node's position. The texture holds
// the world from its origin to the given size. It is clear at first, and nothing ever clears it again.
//
//     texture->begin();
//     node->visit();
//     texture->end();
//
// only queues: the drawing comes with the next frame. Such pairs nest.
class RenderTexture : public Node {
public:
    using SaveCallback = std::function<void(RenderTexture *, const std::string &fullPath)>;

    // In points. Null for a size that the device refuses. It has 32 bits whatever the format, and no depth or stencil.
    static RenderTexture *create(int width, int height, Texture2D::PixelFormat = Texture2D::PixelFormat::RGBA8888,
                                 unsigned depthStencilFormat = 0);
    RenderTexture();
    ~RenderTexture() override;
    bool initWithWidthAndHeight(int width, int height);
    // Of the same size, and clear.
    Node *clone() const override;

    Sprite *getSprite() const { return _sprite; }

    // --- Drawing into it

    virtual void begin();
    // Also ends those that were begun since. Nothing without a `begin`; one without an `end` lasts for its frame.
    virtual void end();
    // It then holds the whole window, as the director projects it.
    void setKeepMatrix(bool keep) { _keepMatrix = keep; }
    // Of a picture that is as large as `fullViewport`, in pixels, the texture then holds the part whose corner is the
    // given point of `fullRect`. That is the window with a kept matrix, and else what it would hold anyway.
    void setVirtualViewport(const Vec2 &corner, const Rect &fullRect, const Rect &fullViewport);
    // Its other children, which are not seen themselves, are drawn into it every frame.
    void setAutoDraw(bool autoDraw) { _autoDraw = autoDraw; }
    bool isAutoDraw() const { return _autoDraw; }

    // --- What scripts give `beginWithClear` and its likes; it is only kept

    struct ClearValues {
        Color4F color;
        float depth = 0;
        int stencil = 0;
        unsigned flags = 0;
    };
    ClearValues &getClearValues() { return _clearValues; }

    // --- Reading it

    // What has been drawn so far, top row first unless `flip` is false; its colours do not have their alpha in them.
    // Null when it cannot be read. Waits for the device.
    RefPtr<Image> newImage(bool flip = true) const;
    // The same as it looks over black. Its alpha means nothing.
    RefPtr<Image> newOpaqueImage() const { return readImage(false); }
    // Writes below the writable path when the commands queued before it have run, and calls back after that frame. A
    // file that cannot be written is logged, and the callback comes all the same. The first goes by the name: JPEG
    // unless it has ".png".
    bool saveToFile(const std::string &filename, bool isRGBA = true, SaveCallback callback = nullptr);
    bool saveToFile(const std::string &filename, Image::Format format, bool isRGBA = true,
                    SaveCallback callback = nullptr);

    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

private:
    RefPtr<Image> readImage(bool straight) const;

    Size _size;
    Rect _shownPart{0, 0, 1, 1}; // of what is projected, as fractions
    std::shared_ptr<hal::Texture2D> _halTexture;
    std::shared_ptr<hal::OffscreenRenderTarget> _renderTarget;
    RefPtr<Sprite> _sprite;
    ClearValues _clearValues;
    bool _keepMatrix = false;
    bool _autoDraw = false;
};

} // namespace cocos2d
