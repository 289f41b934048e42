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
    // A file of the game or of the machine, or an installed family by any of its names; the empty name is the system's
    // default.
    // Null, with a line in the log, when it is missing, broken or cannot be scaled.
    static std::shared_ptr<FontFace> open(const std::string &name);
    // The same, but the nearest installed font stands in for one that cannot be had.
    static std::shared_ptr<FontFace> openOrSubstitute(const std::string &name);
    // An installed one that has the character; null when there is none.
    static std::shared_ptr<FontFace> findWithCharacter(char16_t code);
    // Faces stay open until this, and then for as long as they are used.
    static void purgeCachedData();

    ~FontFace();

    FT_FaceRec_ *get() const { return _face; }
    // The number of its glyph; 0 when there is none.
    unsigned getGlyph(char16_t code) const;
    bool hasCharacter(char16_t code) const { return getGlyph(code) != 0; }
    // What two letters stand farther apart than by their advances, in the font's own units.
    int getKerning(char16_t first, char16_t second);

private:
    // Older fonts of symbols know no Unicode. They have a symbol for each letter, at its own code or from U+F000 on.
    bool hasOnlySymbols() const;
    static std::shared_ptr<FontFace> load(const std::string &path, int index, bool isOfMachine);

    Data _bytes; // of a game's file; FreeType reads them as it goes
    FT_FaceRec_ *_face = nullptr;
    hb_font_t *_shaper = nullptr; // once it is asked for
};

} // namespace cocos2d
