#pragma once

#include "uikit/label/LabelNew.h"
#include "uikit/label/RichImages.h"

namespace cocos2d {

class FontFreeType;
struct TextPicture;

// A LabelNew whose text is markup (docs/ui-text.md). It draws the letters itself, each as wide as its ink and from the
// font colour on; pictures and emotes are its children. Its font is a file or a family, else the system's default.
// Alignments have no effect.
class LabelRich : public LabelNew {
public:
    static LabelRich *create();

    bool init() override { return initWithString("", "", 12); }
    // The definition is not applied.
    bool initWithStringAndTextDefinition(const std::string &text, const FontDefinition &) override {
        return showFirst(text);
    }
    Node *clone() const override;

    // The name of the run at a point of the label's space; empty when there is none.
    std::string getClickEvent(const Vec2 &point) const;
    // y counts down from the top to the baseline, unless the text ends with a picture.
    Vec2 getLastCharPosition() const;
    // Also makes its text entry the font colour.
    void setRichColorDef(const std::string &name);
    int removeLast() { return 1; } // and nothing is removed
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

    float _scale = 1; // pixels a point; the markup is laid out in pixels
    RichDetail::Pen _pen;
    RichDetail::Pen _penBeforeParse; // with which a clone gets the same colours
    RichDetail::Markup _markup;
    RichDetail::RichImages _images;
};

} // namespace cocos2d
