#pragma once

#include <optional>
#include <string>
#include <vector>

struct FT_LibraryRec_;

// The fonts that are installed for the user. Only those with outlines, which can be drawn in any size.

namespace platform {

struct FontFile {
    std::string path;
    int index = 0; // of the face in the file
    // The face lacks the style that was asked for: whoever draws it imitates that.
    bool embolden = false;
    bool slant = false;
};

// Sorted, each of their names once.
std::vector<std::string> ListFontFamilies();
// By any of its names, as a family has one for each language; letter case does not matter.
bool HasFontFamily(const std::string &name);

// The file of the family's face in that style; the nearest font when the system lacks it, and for a Chinese name one
// that has Chinese characters. Nothing on a system without fonts.
std::optional<FontFile> FindFont(const std::string &family, bool bold, bool italic);
// The most usual font that has the character; nothing when none has.
std::optional<FontFile> FindFontWithCharacter(char32_t code);

// FreeType, which opens the files and draws. One for the process, until it ends; null when it does not start. Main
// thread only.
FT_LibraryRec_ *GetFreeType();

} // namespace platform
