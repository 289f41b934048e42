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

// Fonts from files that a game brings along, and behind them those of the system. A family's styles are faces of their
// own; none is imitated. Main thread only.
class FontManager {
public:
    static FontManager &Instance();

    // Off at the start; files can be added while it is on. Off again, it forgets them, and only the system's fonts are
    // left.
    void Enable(bool on);

    // Registers every face of a file of the machine or of the game's resources. The first face of a family's style
    // stays. Returns how many came.
    int AddFontFile(const char *path);
    // The system's families, then those from files.
    std::vector<std::string> GetFontNames() const;

    // Where the nearest style of a family from files lies; nothing for any other family.
    std::optional<FreeTypeStub> FindFile(const FontParam &param) const;
    // The nearest style of a family from files, else a font of the system. Null when there is none.
    std::shared_ptr<KivoFont> CreateFont(const FontParam &param);
    std::shared_ptr<KivoFont> CreateFontLike(const std::shared_ptr<KivoFont> &font, float size);

    // The font of GetGlyph; null for none. False for a font from a file while those are off.
    bool SetCurrentFont(const std::shared_ptr<KivoFont> &font);
    // A character that the font lacks comes in its full width, or as '*'. The levels are for fonts of the system. Null
    // when there is nothing to draw.
    std::shared_ptr<FontGlyph> GetGlyph(uint32_t codePoint, int levels);

private:
    // The ids of a family's faces, by Style; 0 for a style that it lacks.
    using Family = std::array<int, 4>;

    FontManager() = default;

    bool AddFace(const std::string &path, int index, int &faceCount);
    int FindFace(const FontParam &param) const; // 0 for none

    std::shared_ptr<FreeTypeFaces> faces_; // null while it is off
    std::map<std::string, Family> families_;
    int nextFaceId_ = 1; // never given twice
    std::shared_ptr<KivoFont> current_;
};

} // namespace kivo::toolkit
