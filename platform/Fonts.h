#pragma once

#include <optional>
#include <string>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

// The fonts installed for the user. Only outline fonts, which can be drawn in any size.

namespace platform {

struct FontFile {
    std::string path;
    int index = 0; // of the face in the file
    // True if the face lacks the requested style, so that the code that draws it has to imitate the style.
    bool embolden = false;
    bool slant = false;
};

// Returns all names of all families, sorted and without duplicates.
std::vector<std::string> ListFontFamilies();
// Accepts any name of the family, which may have one per language. Ignores letter case.
bool HasFontFamily(const std::string &name);

// Finds the file with the family's face in this style. If the family is not installed, returns the most similar font,
// and for a Chinese name one with Chinese characters. Empty if the system has no fonts.
std::optional<FontFile> FindFont(const std::string &family, bool bold, bool italic);
// Returns the preferred font that contains the character; empty if there is none.
std::optional<FontFile> FindFontWithCharacter(char32_t code);

// Variable fonts contain all weights of a family, and open with the one that was drawn first, which is often the
// thinnest. Chooses the regular weight, as browsers do, unless the face was opened with another one. Does nothing for
// other fonts, or null.
void ChooseRegularWeight(FT_FaceRec_ *face);

// Returns the process's FreeType instance, which opens and draws fonts and is never released. Null if it cannot start.
// Main thread only.
FT_LibraryRec_ *GetFreeType();

} // namespace platform
