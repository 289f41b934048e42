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

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    std::span<PictureSlot> getPictures() override { return {&_picture, 1}; }
    Node *createCloneInstance() const override { return create(); }

private:
    PictureSlot _picture;
};

} // namespace cocos2d::ui
