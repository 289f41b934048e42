#pragma once

#include "uikit/base/DeferredLayout.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/TextLayout.h"
#include "uikit/label/LabelEffects.h"
#include "uikit/label/LetterLayout.h"
#include "uikit/label/PixelSnap.h"
#include "uikit/label/RichImages.h"

namespace cocos2d {

// A UTF-8 text in a TrueType, bitmap, character-map or system font (docs/ui-text.md). Labels with the first three fonts
// draw quads from an atlas, and can read the text as markup. With a system font, a label has its own texture.
//
// Changes wait for the next layout. It happens before the label is drawn, and when the size or a letter is requested. A
// layout removes all children, which are the sprites of letters and pictures. Other children cannot be added.
class Label : public Node {
public:
    // Pictures in markup, and the fonts of layout files, are enlarged by this factor.
    static constexpr int kTextScaleFactor = 2;

    // Uses the default font at 12 points.
    static Label *create() { return makeAutoreleased<Label>(); }
    static Label *createWithSystemFont(const std::string &text, const std::string &family, float fontSize);
    // These log an error and return null if the font is missing or broken.
    static Label *createWithTTF(const std::string &text, const std::string &fontFile, float fontSize);
    static Label *createWithBMFont(const std::string &fontFile, const std::string &text);
    static Label *createWithCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap);

    Label();
    ~Label() override;

    // --- For all labels

    static void setDefaultFont(const std::string &name) { s_defaultFont = name; }
    static const std::string &getDefaultFont() { return s_defaultFont; }
    // Only stored for the game's scripts.
    static void enableDistanceField(bool enabled) { s_distanceFieldWanted = enabled; }
    static bool isEnableDistanceField() { return s_distanceFieldWanted; }
    // Lays out the changed labels in the running scene, so that their new letters are uploaded with this frame's glyph
    // pages.
    static void updateDirtyContents();

    // --- Font. If a font is not available, these change nothing and return false

    bool setTTFConfig(const TTFConfig &config);
    const TTFConfig &getTTFConfig() const { return _settings.ttfConfig; }
    bool setBMFontFilePath(const std::string &fontFile);
    bool setCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap);
    // If one of the first two changes a value, the label becomes one with a system font. The third always does that.
    void setSystemFontName(const std::string &family);
    void setSystemFontSize(float fontSize);
    void requestSystemFontRefresh() { setFontAtlas(nullptr, FontKind::System); }
    const std::string &getSystemFontName() const { return _settings.systemFont; }
    float getSystemFontSize() const { return _settings.systemFontSize; }
    // Null for a system font.
    FontAtlas *getFontAtlas() const { return _fontAtlas; }

    // --- The text and its box

    virtual void setString(const std::string &text) { change(_settings.text, text); }
    virtual const std::string &getString() const { return _settings.text; }
    // A side of 0 adapts to the text.
    void setDimensions(float width, float height) { change(_settings.dimensions, Size{width, height}); }
    const Size &getDimensions() const { return _settings.dimensions; }
    // Limits the lines of a label whose box has no width.
    void setMaxLineWidth(float width) { change(_settings.maxLineWidth, width); }
    float getMaxLineWidth() const { return _settings.maxLineWidth; }
    void setHorizontalAlignment(TextHAlignment alignment) { change(_settings.hAlignment, alignment); }
    void setVerticalAlignment(TextVAlignment alignment) { change(_settings.vAlignment, alignment); }
    TextHAlignment getHorizontalAlignment() const { return _settings.hAlignment; }
    TextVAlignment getVerticalAlignment() const { return _settings.vAlignment; }
    // A system font ignores the line height and the kerning, and reports a line height of 0.
    void setLineHeight(float height);
    float getLineHeight() const;
    void setAdditionalKerning(float space) { change(_settings.additionalKerning, space); }
    float getAdditionalKerning() const { return _settings.additionalKerning; }

    // --- Appearance

    // Multiplied by the node's color.
    virtual void setTextColor(const Color4B &color);
    virtual const Color4B &getTextColor() const { return _settings.textColor; }
    // Outline and glow replace each other. If no width is given, the outline keeps its width; a new one has width 1.
    void enableOutline(const Color4B &color, int width = -1);
    int getOutlineSize() const { return _settings.effects.outlineSize; }
    void enableGlow(const Color4B &color);
    void enableShadow(const Color4B &color = Color4B::BLACK, const Size &offset = {2, -2});
    void disableEffect();
    // If enabled, every camera draws the label.
    void enableForceDraw(bool enabled) { _settings.forceDraw = enabled; }

    // --- Markup

    void setRichMode(bool enabled);
    bool isRichMode() const { return _settings.richMode; }
    // Takes effect at the next layout. The palette's text entry becomes the node's color.
    void setRichColorDef(const std::string &name);
    void setRichtextHeightKerning(float spacing) { change(_settings.richtextHeightKerning, spacing); }
    float getRichtextHeightKerning() const { return _settings.richtextHeightKerning; }
    void setExtraLineHeight(float height) { _settings.extraLineHeight = height; }
    float getExtraLineHeight() const { return _settings.extraLineHeight; }

    // --- The layout, in the label's space

    void updateContent();
    const Size &getContentSize() const override;
    const Size &getRealSize() const { return getContentSize(); }
    // Returns a sprite that moves, tints or hides the letter of this code unit until the next layout. Null for a blank,
    // and for a system font.
    Sprite *getLetter(int index);
    // One entry for each code unit; empty for markup. Creates no sprites, and for a system font no texture.
    std::vector<LetterPosition> getLetterPositions();
    // Both refer to the last layout. getClickEvent() returns the name of the run at `point`, or an empty string.
    std::string getClickEvent(const Vec2 &point) const;
    Vec2 getLastCharPosition() const;

    // --- Node functions

    using Node::addChild;
    using Node::visit;
    void addChild(Node *, int, int) override {}
    void setVisible(bool visible) override;
    // The game's own programs draw the letters, whose alpha is their coverage. The UI's programs for pictures get the
    // finished text as a picture. So does a program that a widget passes on, unless it has the uniform u_textColor. If
    // `state` uses one of the programs that labels choose by themselves, the label chooses its own program again.
    void setGLProgramState(GLProgramState *state) override;
    void onEnter() override;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;
    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    void updateColor() override;
    bool isPart(const Node &child) const override { return _images.has(child); }
    GLProgramState *getProgramStateForParts() const override;
    void setProgramStateAsPart(GLProgramState *state) override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    enum class FontKind { System, TrueType, Bitmap };

    // The settings that a clone copies.
    struct Settings {
        std::string text;
        FontKind fontKind = FontKind::System;
        TTFConfig ttfConfig;
        std::string systemFont = s_defaultFont;
        float systemFontSize = 12;
        Size dimensions;
        float maxLineWidth = 0;
        TextHAlignment hAlignment = TextHAlignment::LEFT;
        TextVAlignment vAlignment = TextVAlignment::TOP;
        std::optional<float> lineHeight; // replaces the font's line height
        float additionalKerning = 0;
        Color4B textColor = Color4B::WHITE;
        LabelEffects::Settings effects;
        bool forceDraw = false;
        bool richMode = false;
        float richtextHeightKerning = 0;
        float extraLineHeight = 0;
        RichDetail::Pen pen;
        std::string layoutFolder; // folder of the label's layout file; pictures are also searched there
        LabelEffects::CustomProgram program;
    };

    template <class T>
    void change(T &setting, const T &value) {
        if (setting == value) return;
        setting = value;
        invalidateContent();
    }
    void invalidateContent();
    void scheduleLayout();

    bool setFontAtlas(FontAtlas *atlas, FontKind kind);
    void setEffect(LabelEffects::Kind kind, const Color4B &color, int outlineSize);
    void releaseGlyphs();
    bool usesDistanceField() const;
    // Converts from layout units to the label's space. 1 unless the font is a distance field, which is always rendered
    // at one size.
    float getFontScale() const;

    // Fills in _letters, except for their positions.
    void acquireGlyphs(const std::u16string &text);
    Size layOutPlain(const std::u16string &text);
    Size layOutRich(const std::u16string &text);
    Size layOutSystemText();
    FontDefinition describeSystemText() const;

    void setProgram(const LabelEffects::CustomProgram &program);
    LabelEffects::Letters getLetterKind() const;
    void updateStates();
    void updateUniforms();
    // Call if more than the node's color has changed.
    void updateAppearance();
    void updateQuads();
    bool isDrawnAsPicture() const;
    Color4B getLetterColor(const LabelLetter &letter) const;

    static inline std::string s_defaultFont;
    static inline bool s_distanceFieldWanted = false;

    Settings _settings;
    RefPtr<FontAtlas> _fontAtlas;
    std::u16string _preparedString; // text whose letters are referenced in the atlas

    bool _contentDirty = true;
    bool _quadsDirty = true;
    bool _statesDirty = true;
    DeferredLayout<Label> _deferredLayout{*this};
    bool _missedVisit = false;
    std::vector<LabelLetter> _letters; // see getFontScale
    float _rise = 0;                   // see snapToPixels
    RefPtr<Texture2D> _systemText;
    std::map<int, RefPtr<Sprite>> _letterSprites;
    RichDetail::Markup _markup;
    RichDetail::RichImages _images;

    LabelEffects _effects;
    LetterBatches _batches;
    Color4B _quadsTint; // node color that the quads were created with
    PixelSnap _pixelSnap;
};

} // namespace cocos2d
