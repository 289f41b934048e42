#pragma once

#include "uikit/label/LabelNew.h"
#include "uikit/label/RichImages.h"

namespace cocos2d {

class FontFreeType;
struct TextPicture;

// A LabelNew whose text is markup (docs/ui-text.md). It draws the letters itself, each as wide as its visible part. The
// text starts in the font color. Pictures and emotes are children of the label. The font is a file or a family; if it
// is missing, the system's default is used. Alignment has no effect.
class LabelRich : public LabelNew {
public:
    static LabelRich *create();

    bool init() override { return initWithString("", "", 12); }
    // Ignores the definition.
    bool initWithStringAndTextDefinition(const std::string &text, const FontDefinition &) override {
        return showFirst(text);
    }
    Node *clone() const override;

    // Name of the run at a point in the label's space, or an empty string.
    std::string getClickEvent(const Vec2 &point) const;
    // y counts down from the top to the baseline, unless the text ends with a picture.
    Vec2 getLastCharPosition() const;
    // Also sets the font color to the palette's text entry.
    void setRichColorDef(const std::string &name);
    int removeLast() { return 1; } // removes nothing
    std::string getDescription() const override { return describe("LabelRich"); }

protected:
    bool updateTexture() override;
    bool isPart(const Node &child) const override { return _images.has(child); }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    RefPtr<Texture2D> buildTexture();
    void parseString(FontFreeType &font);
    void drawGlyphs(FontFreeType &font, TextPicture &picture);

    float _scale = 1; // pixels per point; the markup is laid out in pixels
    RichDetail::Pen _pen;
    RichDetail::Pen _penBeforeParse; // gives a clone the same colors
    RichDetail::Markup _markup;
    RichDetail::RichImages _images;
};

} // namespace cocos2d
