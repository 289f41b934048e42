#pragma once

#include "uikit/base/Data.h"

#include <memory>
#include <string>

struct FT_FaceRec_;
struct hb_font_t;

namespace cocos2d {

// An open font file, which the fonts of all its sizes share. Main thread only.
class FontFace {
public:
    // Opens a file of the game or the machine, or an installed family by any of its names. An empty name stands for the
    // system's default font. Logs an error and returns null if the font is missing, is broken or cannot be scaled.
    static std::shared_ptr<FontFace> open(const std::string &name);
    // Like open(), but uses the nearest installed font if the font is not available.
    static std::shared_ptr<FontFace> openOrSubstitute(const std::string &name);
    // Returns an installed font that has the character, or null.
    static std::shared_ptr<FontFace> findWithCharacter(char16_t code);
    // Fonts stay open until this is called. Those in use then stay open until they are no longer needed.
    static void purgeCachedData();

    ~FontFace();

    FT_FaceRec_ *get() const { return _face; }
    // Index of the character's glyph, or 0 if there is none.
    unsigned getGlyph(char16_t code) const;
    bool hasCharacter(char16_t code) const { return getGlyph(code) != 0; }
    // How much the distance of two letters differs from the first one's advance, in font units.
    int getKerning(char16_t first, char16_t second);

private:
    // Older symbol fonts do not support Unicode. They have a symbol for each letter, at the letter's own code or from
    // U+F000 on.
    bool hasOnlySymbols() const;
    static std::shared_ptr<FontFace> load(const std::string &path, int index, bool isOfMachine);

    Data _bytes; // content of a file of the game; FreeType reads from it when needed
    FT_FaceRec_ *_face = nullptr;
    hb_font_t *_shaper = nullptr; // created when first needed
};

} // namespace cocos2d
