#pragma once

#include "uikit/ui/PictureWidget.h"

namespace cocos2d::ui {

// A widget that shows one picture.
class ImageView : public PictureWidget {
public:
    static ImageView *create(const std::string &name = "", TextureResType kind = TextureResType::LOCAL);

    void loadTexture(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(0, name, kind);
    }
    void loadTextureDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(0, name, kind);
    }
    bool supportsDeferredTexture() const override { return true; }
    void loadDeferredTexture() override;
    // Called when the turn of a picture that had to wait has come, even if it cannot be loaded. Not called for other
    // loads.
    void setLoadCallback(std::function<void(ImageView *)> callback) { _loadCallback.swap(callback); }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    std::span<PictureSlot> getPictures() override { return {&_picture, 1}; }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    PictureSlot _picture;
    std::function<void(ImageView *)> _loadCallback;
};

} // namespace cocos2d::ui
