/*
 * Maps the three states of a button to picture slots, which the button hands to its base class
 * through getPictures(). The public load functions only choose the slot, for a load at once or a
 * deferred one. The title has its own font and color, which can be set before there is a text,
 * because they are stored here and not only in the label.
 */
#pragma once

#include "uikit/ui/LabelFont.h"
#include "uikit/ui/PictureWidget.h"

#include <array>

namespace cocos2d::ui {

// A picture for each state, and a centered title. A state without a picture shows the normal one. Without a normal
// picture, the button has the size of its title.
class Button : public PictureWidget {
public:
    // The values are indices into `_pictures`, so a new state also needs a larger array.
    enum Picture : size_t { kNormal, kPressed, kDisabled };

    static Button *create(const std::string &normal = "", const std::string &pressed = "",
                          const std::string &disabled = "", TextureResType kind = TextureResType::LOCAL);
    Button();
    ~Button() override;

    void loadTextureNormal(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(kNormal, name, kind);
    }
    void loadTexturePressed(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(kPressed, name, kind);
    }
    void loadTextureDisabled(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPicture(kDisabled, name, kind);
    }
    void loadTextureNormalDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(kNormal, name, kind);
    }
    void loadTexturePressedDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(kPressed, name, kind);
    }
    void loadTextureDisabledDeferred(const std::string &name, TextureResType kind = TextureResType::LOCAL) {
        loadPictureDeferred(kDisabled, name, kind);
    }
    bool supportsDeferredTexture() const override { return true; }

    // White, in the default font at 14 points, unless set otherwise.
    void setTitleText(const std::string &text);
    // Empty as long as no text has been set.
    std::string getTitleText() const;
    void setTitleFontName(const std::string &name);
    // Answers from the button's own font, so it works without a title.
    const std::string &getTitleFontName() const { return _titleFont.getName(); }
    void setTitleFontSize(float size);
    float getTitleFontSize() const { return _titleFont.getSize(); }
    void setTitleColor(const Color3B &color);
    const Color3B &getTitleColor() const { return _titleColor; }

    Size getVirtualRendererSize() const override;
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    // The span points into this object, so it must not outlive the button.
    std::span<PictureSlot> getPictures() override { return _pictures; }
    void onSizeChanged() override;
    // Starts with empty picture names; copyProperties() brings over the contents of the source.
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    void updateTitleFont();

    std::array<PictureSlot, 3> _pictures;
    LabelFont _titleFont{14};
    Color3B _titleColor = Color3B::WHITE;
    RefPtr<Label> _title; // null until there is a text
};

} // namespace cocos2d::ui
