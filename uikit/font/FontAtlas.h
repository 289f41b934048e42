#pragma once

#include "uikit/font/Font.h"
#include "uikit/font/GlyphPageSet.h"

#include <set>
#include <string_view>

namespace cocos2d {

class FontFreeType;
struct GlyphBitmap;

struct FontLetterDefinition {
    char16_t letteCharUTF16 = 0;
    // Its rectangle of the texture, in points from the top left; without size for a blank.
    float U = 0, V = 0, width = 0, height = 0;
    // In pixels, as are the rest: from the pen to the right, and from the line's top down.
    float offsetX = 0, offsetY = 0;
    int textureID = 0;
    bool validDefinition = false;
    int xAdvance = 0;
    int clipBottom = 0; // from the rectangle down to the line's bottom
};

// The letters of one font. Those of a TrueType font are rendered onto the shared glyph pages when a text first needs
// them, and counted by the texts that show them; one that none shows stays until a trim or a purge evicts it. Other
// fonts bring their letters and textures along. Main thread only.
class FontAtlas : public Ref {
public:
    struct LetterEntry {
        FontLetterDefinition definition;
        int refCount = 0;
        int useCount = 0;      // how often it got a first reference; the least used are evicted first
        bool managed = false;  // rendered here
        bool resident = false; // not evicted
        std::optional<GlyphPlacement> placement;
    };

    explicit FontAtlas(Font &font);
    // Gives all its places on the pages back.
    ~FontAtlas() override;

    // --- For a TrueType font

    // A reference for each code unit; it never evicts. False for any other font. Hot.
    bool prepareLetterDefinitions(std::u16string_view text);
    void undoPrepareLetterDefinitions(std::u16string_view text);
    // Leaves no more letters without references than this share of all that the atlas has ever had.
    void trimLetterCache(float ratio);
    void purgeTexturesAtlas();

    // --- For the others

    // Answers its slot.
    int addTexture(Texture2D &texture);
    void addLetterDefinition(const FontLetterDefinition &definition);
    // These two leave the shared pages alone.
    void setAliasTexParameters();
    void setAntiAliasTexParameters();

    // --- Reading

    // False, and not valid, for a letter that it has never had. Hot.
    bool getLetterDefinitionForChar(char16_t code, FontLetterDefinition &definition) const;
    const LetterEntry *findLetter(char16_t code) const;
    int getTextureCount() const;
    // Null when there is none.
    Texture2D *getTexture(int slot) const;

    Font *getFont() const { return _font; }
    float getCommonLineHeight() const { return float(_lineHeight); } // pixels
    // Of the clear margins on both sides of a letter together, in pixels.
    int getLetterPadding() const { return _letterPadding; }
    // Pixels a point, as it was when the atlas was made.
    float getScaleFactor() const { return _scaleFactor; }

private:
    void renderLetter(char16_t code, LetterEntry &letter);
    std::optional<GlyphPlacement> place(const GlyphBitmap &glyph);
    void evict(LetterEntry &letter);

    const RefPtr<Font> _font;
    FontFreeType *const _trueType; // the same, or null
    const float _scaleFactor;
    int _lineHeight;
    int _letterPadding = 0;
    size_t _texelSize = 1;
    std::shared_ptr<GlyphPageSet> _pageSet;
    std::vector<RefPtr<Texture2D>> _textures;
    std::unordered_map<char16_t, LetterEntry> _letters;
    std::set<char16_t> _freeLetters; // resident, and without references
};

} // namespace cocos2d
