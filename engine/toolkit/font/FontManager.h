#pragma once

#include "engine/toolkit/font/FreeTypeFaces.h"
#include "engine/toolkit/font/KivoFont.h"

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace kivo::toolkit {

// Fonts from files of the game. For families that these do not have, uses fonts of the system. Each style of a family
// from files needs its own face: styles are not synthesized. Main thread only.
class FontManager {
public:
    static FontManager &Instance();

    // Off by default. Files can only be added while it is on. Turning it off removes them, so that only the fonts of
    // the system are left.
    void Enable(bool on);

    // Registers all faces of a font file, which is on disk or in the game's resources. If a family already has a style,
    // the old face is kept. Returns the number of new faces.
    int AddFontFile(const char *path);
    // The system's families, then those from files.
    std::vector<std::string> GetFontNames() const;

    // Returns where the closest style of a family from files is stored. Empty for other families.
    std::optional<FreeTypeStub> FindFile(const FontParam &param) const;
    // Creates a font in the closest style of a family from files. If there is no such family, creates a font of the
    // system. Null if there is none.
    std::shared_ptr<KivoFont> CreateFont(const FontParam &param);
    std::shared_ptr<KivoFont> CreateFontLike(const std::shared_ptr<KivoFont> &font, float size);

    // Sets the font for GetGlyph, or none if `font` is null. False for a font from a file while those are off.
    bool SetCurrentFont(const std::shared_ptr<KivoFont> &font);
    // If the font lacks a character, returns its full-width form or '*'. `levels` only applies to fonts of the system.
    // Null if there is nothing to draw.
    std::shared_ptr<FontGlyph> GetGlyph(uint32_t codePoint, int levels);

private:
    // The ids of a family's faces, by Style; 0 for a style that it lacks.
    using Family = std::array<int, 4>;

    FontManager() = default;

    bool AddFace(const std::string &path, int index, int &faceCount);
    int FindFace(const FontParam &param) const; // 0 for none

    std::shared_ptr<FreeTypeFaces> faces_; // null while it is off
    std::map<std::string, Family> families_;
    int nextFaceId_ = 1; // never used twice
    std::shared_ptr<KivoFont> current_;
};

} // namespace kivo::toolkit
