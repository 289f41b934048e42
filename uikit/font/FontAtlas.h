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
    // The letter's rectangle in the texture, in points from the top left. A blank has no size.
    float U = 0, V = 0, width = 0, height = 0;
    // This and the following lengths are in pixels. The offset counts from the pen to the right, and from the top of
    // the line down.
    float offsetX = 0, offsetY = 0;
    int textureID = 0;
    bool validDefinition = false;
    int xAdvance = 0;
    int clipBottom = 0; // from the rectangle down to the bottom of the line
};

// The letters of one font. Letters of a TrueType font are rendered onto the shared glyph pages when a text first needs
// them. The atlas counts the texts that show each letter. Unused letters stay until a trim or a purge evicts them.
// Other fonts come with their letters and textures. Main thread only.
class FontAtlas : public Ref {
public:
    struct LetterEntry {
        FontLetterDefinition definition;
        int refCount = 0;
        int useCount = 0;      // how often the letter came into use; the least used are evicted first
        bool managed = false;  // rendered by this atlas
        bool resident = false; // not evicted
        std::optional<GlyphPlacement> placement;
    };

    explicit FontAtlas(Font &font);
    // Releases all its space on the glyph pages.
    ~FontAtlas() override;

    // --- For a TrueType font

    // Adds a reference for each code unit, and renders letters that are missing. Never evicts any. Returns false if
    // this is not a TrueType font. Hot path.
    bool prepareLetterDefinitions(std::u16string_view text);
    void undoPrepareLetterDefinitions(std::u16string_view text);
    // Evicts unused letters until they are at most this share of all letters that the atlas has ever had.
    void trimLetterCache(float ratio);
    void purgeTexturesAtlas();

    // --- For other fonts

    // Returns the texture's slot.
    int addTexture(Texture2D &texture);
    void addLetterDefinition(const FontLetterDefinition &definition);
    // These two do not affect the shared glyph pages.
    void setAliasTexParameters();
    void setAntiAliasTexParameters();

    // --- Reading

    // Returns false and an invalid definition if the atlas has never had the letter. Hot path.
    bool getLetterDefinitionForChar(char16_t code, FontLetterDefinition &definition) const;
    const LetterEntry *findLetter(char16_t code) const;
    int getTextureCount() const;
    // Null if there is no such slot.
    Texture2D *getTexture(int slot) const;

    Font *getFont() const { return _font; }
    float getCommonLineHeight() const { return float(_lineHeight); } // pixels
    // Width of the clear margins on the left and right of a letter together, in pixels.
    int getLetterPadding() const { return _letterPadding; }
    // Pixels per point when the atlas was created.
    float getScaleFactor() const { return _scaleFactor; }

private:
    void renderLetter(char16_t code, LetterEntry &letter);
    std::optional<GlyphPlacement> place(const GlyphBitmap &glyph);
    void evict(LetterEntry &letter);

    const RefPtr<Font> _font;
    FontFreeType *const _trueType; // same as _font; null if it is not a TrueType font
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
