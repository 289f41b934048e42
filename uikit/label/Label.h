#pragma once

#include "uikit/base/LayoutTurn.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/TextLayout.h"
#include "uikit/label/LabelEffects.h"
#include "uikit/label/LetterLayout.h"
#include "uikit/label/RichImages.h"
#include "uikit/label/SharpPlace.h"

namespace cocos2d {

// A UTF-8 text in a TrueType, bitmap, character-map or system font (docs/ui-text.md). The first three are drawn as
// quads from their atlas, and can read the text as markup; a system font gets a texture of its own.
//
// Changes wait for the next layout: before the label is drawn, and when its size or a letter is asked for. A layout
// removes all children, which are the sprites of letters and pictures; others cannot be added.
class Label : public Node {
public:
    // Pictures in markup, and the fonts of layout files, are shown at this multiple of their size.
    static constexpr int kTextScaleFactor = 2;

    // In the default font, at 12 points.
    static Label *create() { return makeAutoreleased<Label>(); }
    static Label *createWithSystemFont(const std::string &text, const std::string &family, float fontSize);
    // These are null, with a line in the log, for a font that is missing or broken.
    static Label *createWithTTF(const std::string &text, const std::string &fontFile, float fontSize);
    static Label *createWithBMFont(const std::string &fontFile, const std::string &text);
    static Label *createWithCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap);

    Label();
    ~Label() override;

    // --- For all labels

    static void setDefaultFont(const std::string &name) { s_defaultFont = name; }
    static const std::string &getDefaultFont() { return s_defaultFont; }
    // A flag that is kept for the game's scripts.
    static void enableDistanceField(bool enabled) { s_distanceFieldWanted = enabled; }
    static bool isEnableDistanceField() { return s_distanceFieldWanted; }
    // Of the changed labels in the running scene, so that their new letters go up with this frame's glyph pages.
    static void updateWaitingContents();

    // --- The font. One that cannot be had changes nothing, and answers false

    bool setTTFConfig(const TTFConfig &config);
    const TTFConfig &getTTFConfig() const { return _settings.ttfConfig; }
    bool setBMFontFilePath(const std::string &fontFile);
    bool setCharMap(const std::string &picture, int itemWidth, int itemHeight, int startCharMap);
    // A change by either of the first two makes it a system-font label, as the third does.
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
    // A side of 0 follows the text.
    void setDimensions(float width, float height) { change(_settings.dimensions, Size{width, height}); }
    const Size &getDimensions() const { return _settings.dimensions; }
    // Breaks the lines of a label whose box has no width.
    void setMaxLineWidth(float width) { change(_settings.maxLineWidth, width); }
    float getMaxLineWidth() const { return _settings.maxLineWidth; }
    void setHorizontalAlignment(TextHAlignment alignment) { change(_settings.hAlignment, alignment); }
    void setVerticalAlignment(TextVAlignment alignment) { change(_settings.vAlignment, alignment); }
    TextHAlignment getHorizontalAlignment() const { return _settings.hAlignment; }
    TextVAlignment getVerticalAlignment() const { return _settings.vAlignment; }
    // A system font takes neither, and has a line height of 0.
    void setLineHeight(float height);
    float getLineHeight() const;
    void setAdditionalKerning(float space) { change(_settings.additionalKerning, space); }
    float getAdditionalKerning() const { return _settings.additionalKerning; }

    // --- Looks

    // The node's colour tints it.
    virtual void setTextColor(const Color4B &color);
    virtual const Color4B &getTextColor() const { return _settings.textColor; }
    // Outline and glow replace each other. Without a width the outline keeps its own, and a new one has 1.
    void enableOutline(const Color4B &color, int width = -1);
    int getOutlineSize() const { return _settings.effects.outlineSize; }
    void enableGlow(const Color4B &color);
    void enableShadow(const Color4B &color = Color4B::BLACK, const Size &offset = {2, -2});
    void disableEffect();
    // Whatever camera is being drawn.
    void enableForceDraw(bool enabled) { _settings.forceDraw = enabled; }

    // --- Markup

    void setRichMode(bool enabled);
    bool isRichMode() const { return _settings.richMode; }
    // For the next layout; its text entry becomes the node's colour.
    void setRichColorDef(const std::string &name);
    void setRichtextHeightKerning(float spacing) { change(_settings.richtextHeightKerning, spacing); }
    float getRichtextHeightKerning() const { return _settings.richtextHeightKerning; }
    void setExtraLineHeight(float height) { _settings.extraLineHeight = height; }
    float getExtraLineHeight() const { return _settings.extraLineHeight; }

    // --- The layout, in the label's space

    void updateContent();
    const Size &getContentSize() const override;
    const Size &getRealSize() const { return getContentSize(); }
    // The sprite by which the letter of that code unit is moved, tinted or hidden until the next layout. Null for a
    // blank, and for a system font.
    Sprite *getLetter(int index);
    // One for each code unit; none for markup. It makes no sprites, and of a system font no texture.
    std::vector<LetterPlace> getLetterPlaces();
    // Both answer for the last layout. The first is the name of the run at the point, or empty.
    std::string getClickEvent(const Vec2 &point) const;
    Vec2 getLastCharPosition() const;

    // --- As a node

    using Node::addChild;
    using Node::visit;
    void addChild(Node *, int, int) override {}
    void setVisible(bool visible) override;
    // A program of the game's own gets the letters, whose alpha is what they cover. One of the kit's for pictures, and
    // any that a widget hands on, gets the finished text as a picture. One that a label has had by itself brings back
    // what its text and effects need.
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

    // What a clone takes over.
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
        std::optional<float> lineHeight; // in place of the font's
        float additionalKerning = 0;
        Color4B textColor = Color4B::WHITE;
        LabelEffects::Settings effects;
        bool forceDraw = false;
        bool richMode = false;
        float richtextHeightKerning = 0;
        float extraLineHeight = 0;
        RichDetail::Pen pen;
        std::string layoutFolder; // of the layout file that it was made for: pictures are looked for there, too
        LabelEffects::CustomProgram program;
    };

    template <class T>
    void change(T &setting, const T &value) {
        if (setting == value) return;
        setting = value;
        invalidateContent();
    }
    void invalidateContent();
    void joinWaiting();

    bool setFontAtlas(FontAtlas *atlas, FontKind kind);
    void setEffect(LabelEffects::Kind kind, const Color4B &color, int outlineSize);
    void giveBackLetters();
    bool usesDistanceField() const;
    // From the layout's units to the label's space: 1 unless the font is a distance field, which has one size for all.
    float getFontScale() const;

    // Into _letters, without their places.
    void borrowLetters(const std::u16string &text);
    Size layOutPlain(const std::u16string &text);
    Size layOutRich(const std::u16string &text);
    Size layOutSystemText();
    FontDefinition describeSystemText() const;

    void setProgram(const LabelEffects::CustomProgram &program);
    LabelEffects::Letters getLetterKind() const;
    void updateStates();
    void updateUniforms();
    // When more than the node's own colour has changed.
    void updateLooks();
    void updateQuads();
    bool isDrawnAsPicture() const;
    Color4B getLetterColor(const LabelLetter &letter) const;

    static inline std::string s_defaultFont;
    static inline bool s_distanceFieldWanted = false;

    Settings _settings;
    RefPtr<FontAtlas> _fontAtlas;
    std::u16string _preparedString; // whose letters the atlas has lent

    bool _contentDirty = true;
    bool _quadsDirty = true;
    bool _statesDirty = true;
    LayoutTurn<Label> _turn{*this};
    bool _missedVisit = false;
    std::vector<LabelLetter> _letters; // see getFontScale
    float _rise = 0;                   // see putOnPixels
    RefPtr<Texture2D> _systemText;
    std::map<int, RefPtr<Sprite>> _letterSprites;
    RichDetail::Markup _markup;
    RichDetail::RichImages _images;

    LabelEffects _effects;
    LetterBatches _batches;
    Color4B _quadsTint; // the node's colour that the quads have
    SharpPlace _sharpPlace;
};

} // namespace cocos2d
