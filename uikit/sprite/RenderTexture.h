#pragma once

#include "uikit/sprite/Sprite.h"
#include "uikit/texture/Image.h"

namespace cocos2d {

namespace hal {
class OffscreenRenderTarget;
}

// A texture that nodes are drawn to, and a sprite that shows it, centered on this node's position. The texture shows
// the world from its origin to the given size. It is clear at first, and nothing clears it again.
//
//     texture->begin();
//     node->visit();
//     texture->end();
//
// This only queues the drawing, which happens in the next frame. Such pairs can be nested.
class RenderTexture : public Node {
public:
    using SaveCallback = std::function<void(RenderTexture *, const std::string &fullPath)>;

    // The size is in points. Null if the device refuses it. The texture always has 32 bits per pixel, and no depth or
    // stencil buffer.
    static RenderTexture *create(int width, int height, Texture2D::PixelFormat = Texture2D::PixelFormat::RGBA8888,
                                 unsigned depthStencilFormat = 0);
    RenderTexture();
    ~RenderTexture() override;
    bool initWithWidthAndHeight(int width, int height);
    // The clone has the same size, and is clear.
    Node *clone() const override;

    Sprite *getSprite() const { return _sprite; }

    // --- Drawing to the texture

    virtual void begin();
    // Also ends the pairs that were begun inside this one. Does nothing without a begin(). A begin() without an end()
    // lasts until the end of its frame.
    virtual void end();
    // If true, the texture shows the whole window, as the director projects it.
    void setKeepMatrix(bool keep) { _keepMatrix = keep; }
    // Makes the texture show a part of a larger picture, whose size in pixels is that of `fullViewport`. The part
    // begins at `corner`, which is a point of `fullRect`. The larger picture is the window if the matrix is kept, and
    // otherwise what the texture would normally show.
    void setVirtualViewport(const Vec2 &corner, const Rect &fullRect, const Rect &fullViewport);
    // If enabled, the other children are drawn to the texture in every frame. They are not visible themselves.
    void setAutoDraw(bool autoDraw) { _autoDraw = autoDraw; }
    bool isAutoDraw() const { return _autoDraw; }

    // --- Values that scripts pass to `beginWithClear` and similar functions. They are only stored

    struct ClearValues {
        Color4F color;
        float depth = 0;
        int stencil = 0;
        unsigned flags = 0;
    };
    ClearValues &getClearValues() { return _clearValues; }

    // --- Reading the texture

    // Returns what has been drawn so far, top row first unless `flip` is false. The colors are not premultiplied. Null
    // if the texture cannot be read. Waits for the device.
    RefPtr<Image> newImage(bool flip = true) const;
    // The same, as it looks on black. Its alpha has no meaning.
    RefPtr<Image> newOpaqueImage() const { return readImage(false); }
    // Writes the file below the writable path when the commands queued before it have run, and calls back after that
    // frame. If the file cannot be written, this is logged, and the callback is called anyway. The first overload saves
    // a PNG if the name contains ".png", otherwise a JPEG.
    bool saveToFile(const std::string &filename, bool isRGBA = true, SaveCallback callback = nullptr);
    bool saveToFile(const std::string &filename, Image::Format format, bool isRGBA = true,
                    SaveCallback callback = nullptr);

    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

private:
    RefPtr<Image> readImage(bool straight) const;

    Size _size;
    Rect _shownPart{0, 0, 1, 1}; // part of the projected area, as fractions
    std::shared_ptr<hal::Texture2D> _halTexture;
    std::shared_ptr<hal::OffscreenRenderTarget> _renderTarget;
    RefPtr<Sprite> _sprite;
    ClearValues _clearValues;
    bool _keepMatrix = false;
    bool _autoDraw = false;
};

} // namespace cocos2d
