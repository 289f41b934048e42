#pragma once

#include "uikit/font/FontDefinition.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d {

// A sprite whose texture is its text, in white and in a system font. The sprite's color tints it. Every change draws a
// new texture immediately. Setting an unchanged value does nothing.
class LabelNew : public Sprite {
public:
    static LabelNew *create();
    static LabelNew *create(const std::string &text, const std::string &fontName, float fontSize,
                            const Size &dimensions = {}, TextHAlignment hAlignment = TextHAlignment::CENTER,
                            TextVAlignment vAlignment = TextVAlignment::TOP);
    static LabelNew *createWithFontDefinition(const std::string &text, const FontDefinition &definition);

    virtual bool init() { return initWithString("", "Helvetica", 12); }
    bool initWithString(const std::string &text, const std::string &fontName, float fontSize,
                        const Size &dimensions = {}, TextHAlignment hAlignment = TextHAlignment::LEFT,
                        TextVAlignment vAlignment = TextVAlignment::TOP);
    virtual bool initWithStringAndTextDefinition(const std::string &text, const FontDefinition &definition);

    void setString(const std::string &text);
    void setFontName(const std::string &name) { change(_fontName, name); }
    void setFontSize(float size) { change(_fontSize, size); }
    void setDimensions(const Size &dimensions) { change(_dimensions, dimensions); }
    void setHorizontalAlignment(TextHAlignment alignment) { change(_alignment, alignment); }
    void setVerticalAlignment(TextVAlignment alignment) { change(_vAlignment, alignment); }
    void setTextDefinition(const FontDefinition &definition);
    // Only LabelRich uses this color. Returns true if a new texture was created.
    bool setFontColor(const Color3B &color);
    bool setFontColor(const Color4B &color) { return setFontColor(color.toColor3B()); }

    const std::string &getString() const { return _string; }
    const std::string &getFontName() const { return _fontName; }
    float getFontSize() const { return _fontSize; }
    const Size &getDimensions() const { return _dimensions; }
    TextHAlignment getHorizontalAlignment() const { return _alignment; }
    TextVAlignment getVerticalAlignment() const { return _vAlignment; }
    FontDefinition getTextDefinition() const;
    const Color3B &getFontColor() const { return _fontColor; }
    virtual std::string getDescription() const { return describe("LabelNew"); }

    // Not supported: these only log an error.
    void enableShadow(const Size & /*offset*/, float /*opacity*/, float /*blur*/, bool /*update*/ = true) { refuse(); }
    void disableShadow(bool /*update*/ = true) { refuse(); }
    void enableStroke(const Color3B &, float /*size*/, bool /*update*/ = true) { refuse(); }
    void disableStroke(bool /*update*/ = true) { refuse(); }
    void setFontFillColor(const Color3B &, bool /*update*/ = true) { refuse(); }

protected:
    bool showFirst(const std::string &text);
    virtual bool updateTexture();
    std::string describe(const char *className) const;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

    Color3B _textFillColor = Color3B::WHITE;

private:
    static void refuse();
    void applyDefinition(const FontDefinition &definition);
    template <class T>
    void change(T &setting, const T &value) {
        if (setting == value) return;
        setting = value;
        if (!_string.empty()) updateTexture();
    }

    Size _dimensions;
    TextHAlignment _alignment = TextHAlignment::CENTER;
    TextVAlignment _vAlignment = TextVAlignment::TOP;
    std::string _fontName;
    float _fontSize = 0;
    std::string _string;
    Color3B _fontColor = Color3B::BLACK;
};

} // namespace cocos2d
